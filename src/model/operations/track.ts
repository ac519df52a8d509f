import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../onlineTaskRules';

/** The way that the vehicle has driven reaches the back-end. */
export const track = {
  /** Sends what is stored. While that runs, nobody starts it anew: later points wait for the next time. */
  transmitGeoTrack(): Promise<void> {
    if (!this._geoTrackTransmissionPromise) {
      const free = () => {
        this._geoTrackTransmissionPromise = undefined;
      };
      this._geoTrackTransmissionPromise = whileBusy(false, () => this._transmitGeoTrack());
      this._geoTrackTransmissionPromise.then(free, free);
    }
    return this._geoTrackTransmissionPromise;
  },

  async _transmitGeoTrack(): Promise<void> {
    const tracks = await this._repository.loadGeoTrackByRegistration();
    if (tracks.length === 0) return;
    const send = async () => {
      for (const { track, registration } of tracks) {
        await this.webService.setGeoTrack(track, registration);
        await this._repository.deleteGeoTrack(track);
      }
    };
    await this._tryUntilDone(OnlineTaskCategory.CATEGORY_GEOTRACK, undefined, send, { replace: true });
  },
} satisfies ThisType<Model>;
