/*
 * Gives the position module a position for the Wi-Fi access point that the device is connected to.
 * Each change of the connection is compared with the last one. A new access point gets its
 * position from those already known, or else from the back-end after a short delay. That answer
 * takes effect only if the device is still connected to the same access point.
 */
import type { WifiConnection } from '../../../platform/plugins';
import { WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import type { GeoPosition } from '../data/geoPosition';
import type { Model } from '../model';

const LOOKUP_DELAY = 1000;

/** Access points do not move: indoors the device takes its position from the one that it is connected to. */
export const wifiPositions = {
  _onWifiConnectionChanged({ state, bssid }: Pick<WifiConnection, 'state' | 'bssid'>): void {
    if (!this.mdSettings.getSettings('core.geo.enableWifiAccessPointPositions')) return;
    const last = this._lastWifi;
    const isConnected = state === 'connected' && !!bssid;
    if (state !== 'connected' && last.state === 'connected') {
      this._logWifiPosition('putWifiPosition(null) wifi disconnect');
      this.geoModule.putWifiPosition(null);
    }
    if (isConnected && (last.state !== 'connected' || last.bssid !== bssid)) {
      const known = this._accessPoints.get(bssid);
      // Asks for a real fix only (`true`), because the position of the former access point must
      // not be stored for this one.
      const ownPosition = known ? null : this.geoModule.currentPosition(true);
      if (known) this.geoModule.putWifiPosition(known);
      else if (!ownPosition && this._accessPoints.has(bssid)) return;
      else {
        if (ownPosition) this._accessPoints.set(bssid, ownPosition);
        setTimeout(() => this._lookUpAccessPoint(bssid, ownPosition).catch(ignoreError), LOOKUP_DELAY);
      }
    }
    // The delayed lookup compares its access point with this value.
    this._lastWifi = { state, bssid };
  },

  /** Tells the back-end where the access point is, when the device knows, and asks where it is. */
  async _lookUpAccessPoint(bssid: string, ownPosition: GeoPosition | null): Promise<void> {
    // Only one lookup runs at a time. A call during another one is dropped, not queued.
    if (this._accessPointPositionLocked) return;
    this._accessPointPositionLocked = true;
    const isStillConnected = () => this._lastWifi.state === 'connected' && this._lastWifi.bssid === bssid;
    try {
      if (ownPosition) {
        this._logWifiPosition('setAccessPointGeoPosition', ['curGeoPos', ownPosition]);
        // A failed upload must not prevent the question that follows.
        await this.webService.setAccessPointGeoPosition(bssid, ownPosition).catch(() => undefined);
      }
      const position = await this.webService.getGeoPositionByAccessPoint(bssid);
      this._logWifiPosition('putWifiPosition', ['result', position]);
      // A position that the device has measured itself is kept. The answer only fills a gap.
      if (!this._accessPoints.get(bssid)) this._accessPoints.set(bssid, position);
      if (isStillConnected()) this.geoModule.putWifiPosition(position);
    } catch (error) {
      // Other errors go on to the caller, after `finally` has released the lock.
      if (!(error instanceof WebServiceError)) throw error;
      this._logWifiPosition('putWifiPosition(null), webreq failed');
      if (isStillConnected()) this.geoModule.putWifiPosition(null);
    } finally {
      this._accessPointPositionLocked = false;
    }
  },

  _logWifiPosition(text: string, values: [string, unknown] | [] = []): void {
    this._log('_onWifiConnectionChanged', text, 'geo', values, ReportingLevel.BELOW_NORMAL);
  },
} satisfies ThisType<Model>;
