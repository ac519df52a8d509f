import { ignoreError } from '../../core/ignoreError';
import { evaluateSetting } from '../../core/settingsExpression';
import { elapsedTime } from '../../core/time';
import type { Model } from '../model';

const PERIOD = 30_000;
const MINUTE = 60_000;

/** A receiver that finds no position for long is reset, and at last the device. */
export const locationWatchdog = {
  _planLocationWatchdog(): void {
    if (this.mdSettings.getSettings('core.geo.watchdog.enabled')) this.startLocationWatchdog();
    else this.stopLocationWatchdog();
  },

  startLocationWatchdog(): void {
    this.locationWatchdogInterval ??= setInterval(() => this._checkLocation(elapsedTime()), PERIOD);
  },

  stopLocationWatchdog(): void {
    clearInterval(this.locationWatchdogInterval);
    this.locationWatchdogInterval = undefined;
    this._locationOutage = undefined;
  },

  _checkLocation(now: number): void {
    const watchdog = this.mdSettings.getSettings('core.geo.watchdog');
    const reader = {
      tags: 'application',
      module: 'model/model',
      functionName: 'startLocationWatchdog',
      setting: 'condition',
    };
    const isOn = watchdog.enabled && evaluateSetting(watchdog.condition, { self: this }, reader, false);
    if (!isOn || this.geoModule.currentPosition(true)) {
      this._locationOutage = undefined;
      return;
    }
    this._locationOutage ??= { start: now };
    const outage = this._locationOutage;
    const { gpsResetTime, gpsResetInterval, rebootTime } = watchdog;
    const hasLasted = (minutes: number, since: number) => minutes > 0 && now - since > minutes * MINUTE;
    const isResetDue =
      outage.lastReset === undefined || (gpsResetInterval && hasLasted(gpsResetInterval, outage.lastReset));
    if (hasLasted(gpsResetTime, outage.start) && isResetDue) {
      outage.lastReset = now;
      this.mdm.resetGps().catch(ignoreError);
    }
    if (hasLasted(rebootTime, outage.start)) {
      this.router.routeTo('locationWatchdog');
      this._locationOutage = { start: now };
    }
  },
} satisfies ThisType<Model>;
