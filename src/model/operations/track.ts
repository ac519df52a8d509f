import { WebServiceError } from '../../core/errors';
import { elapsedTime } from '../../core/time';
import { whileBusy } from '../../core/whileBusy';
import type { GeoPosition } from '../data/geoPosition';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import { failsForAll } from '../sending/requestFailure';

/** In milliseconds. A back-end that is ill can refuse for a while what it will take again. */
const LONGEST_REFUSAL = 60 * 60_000;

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
      const failures: unknown[] = [];
      // Each belongs to another registration. A refused one, as with a mistyped vehicle, says nothing of the others.
      for (const { track, registration } of tracks)
        try {
          await this.webService.setGeoTrack(track, registration);
          await this._repository.deleteGeoTrack(track);
        } catch (error) {
          if (failsForAll(error)) throw error;
          if (!(await this._giveUpTrack(track, error))) failures.push(error);
        }
      if (failures.length > 0) throw failures[0];
    };
    await this._tryUntilDone(OnlineTaskCategory.CATEGORY_GEOTRACK, undefined, send, { replace: true });
  },

  /** What has been refused for long goes where the back-end keeps failed calls. Gives whether it has. */
  async _giveUpTrack(track: readonly GeoPosition[], error: unknown): Promise<boolean> {
    if (!(error instanceof WebServiceError)) return false;
    const { dbId } = track[0]!;
    const firstTime = this._refusedTracks.get(dbId) ?? elapsedTime();
    this._refusedTracks.set(dbId, firstTime);
    if (elapsedTime() - firstTime < LONGEST_REFUSAL) return false;
    const { serviceName, methodName } = error.request;
    const deletion = this._repository.deletionOfGeoTrack(track);
    await this.saveFailedWebserviceCall(serviceName, methodName, error.params, deletion);
    this._refusedTracks.delete(dbId);
    return true;
  },
} satisfies ThisType<Model>;
