import type { DateTime } from '../../../core/date';
import { findConnectionSettings } from '../connectionSettings';
import { deriveBackendUrl } from '../derivedBackendUrl';
import type { WebService } from '../webservice';

/** Where the back-end is, who the device is to it, and whether it may be asked. */
export const connection = {
  /** Runs again when the settings or the network change. */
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
   * What the back-end's clock showed at a time by `elapsedTime`: what has changed there since then is asked for by its
   * own times.
   */
  getBackendTime(time: number): DateTime {
    return this.client.backendClock.at(time);
  },

  /** The number that the device is registered with. */
  setDeviceId(deviceNo?: string | number | null): void {
    this.client.setDeviceNo(String(deviceNo || ''));
  },

  setUniqueDeviceId(uniqueDeviceNo?: string | null): void {
    this.client.setUniqueDeviceNo(uniqueDeviceNo ?? '');
  },

  /** Locks the device for all but forced requests. Nobody is told. */
  setDataLock(locked: boolean): void {
    this.client.setLocked(locked);
  },

  getDataLock(): boolean {
    return this.client.isLocked();
  },
} satisfies ThisType<WebService>;
