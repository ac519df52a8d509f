import type { DateTime } from '../../../core/date';
import { findConnectionSettings } from '../connectionSettings';
import { deriveBackendUrl } from '../derivedBackendUrl';
import type { WebService } from '../webservice';

/** Operations for the back-end's address, the numbers of the device and the data lock. */
export const connection = {
  /** Applies the settings of the connection. Called again when the settings or the network change. */
  _initSettings(): void {
    const isWifi = this.network.getConnectionType() === this.network.CONNECTION_TYPE_WIFI;
    const ssid = this.wifi.getConnectionState() === 'connected' ? this.wifi.getConnectionSsid() : '';
    const settings = findConnectionSettings(this.mdSettings, isWifi ? { ssid } : undefined);
    const derivedUrl =
      !settings.backendUrl || this.app.type === 'LIVECONFIG'
        ? deriveBackendUrl(this.app.type, globalThis.location)
        : undefined;
    this.client.setBackendUrl(derivedUrl ?? settings.backendUrl);
    this.client.setDataLockParams(settings.dataLockParams);
    this.client.setTimeout(settings.requestTimeout, settings.requestTimeoutOffset);
  },

  getBackendUrl(): string {
    return this.client.getBackendUrl();
  },

  /**
   * Converts a time of `elapsedTime` to the back-end's time, which is needed to request the changes since that time.
   */
  getBackendTime(time: number): DateTime {
    return this.client.backendClock.at(time);
  },

  /** Sets the number with which the device is registered. */
  setDeviceId(deviceNo?: string | number | null): void {
    this.client.setDeviceNo(String(deviceNo || ''));
  },

  setUniqueDeviceId(uniqueDeviceNo?: string | null): void {
    this.client.setUniqueDeviceNo(uniqueDeviceNo ?? '');
  },

  /**
   * Switches the data lock on or off. While it is on, only requests with the option `force` are sent. Listeners are not
   * called.
   */
  setDataLock(locked: boolean): void {
    this.client.setLocked(locked);
  },

  getDataLock(): boolean {
    return this.client.isLocked();
  },
} satisfies ThisType<WebService>;
