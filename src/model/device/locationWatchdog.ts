/*
 * Checks every 30 seconds whether there is a position and measures how long it has been missing.
 * One outage record is carried from check to check. It is dropped when a position returns, the
 * condition no longer holds or the timer is stopped. Its age decides first about resets and later
 * about opening the route, after which a new record begins. The settings are read at each check,
 * so changed times apply without restarting the timer.
 */
import { Model } from '../../contracts/model';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Router } from '../../core/router';
import { evaluateSetting } from '../../core/settingsExpression';
import { elapsedTime } from '../../core/time';
import { Mdm } from '../../device/mdm';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoModule } from '../positions/geoModule';

const PERIOD = 30_000;
const MINUTE = 60_000;

/**
 * Resets the GPS receiver if the device has had no position for a long time. If that does not help, opens the route
 * "locationWatchdog", which is meant for restarting the device.
 */
@Service()
export class LocationWatchdog {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => Router) private readonly router!: Router;

  locationWatchdogInterval?: ReturnType<typeof setInterval>;
  /** Since when there is no position, by `elapsedTime`, and when the receiver was last reset. */
  private locationOutage?: { start: number; lastReset?: number };

  constructor() {
    Container.fillInjectionsOf(this);
  }

  planLocationWatchdog(): void {
    if (this.mdSettings.getSettings('core.geo.watchdog.enabled')) this.startLocationWatchdog();
    else this.stopLocationWatchdog();
  }

  startLocationWatchdog(): void {
    // A second call keeps the running timer, so there are never two that check in parallel.
    this.locationWatchdogInterval ??= setInterval(() => this.checkLocation(elapsedTime()), PERIOD);
  }

  stopLocationWatchdog(): void {
    clearInterval(this.locationWatchdogInterval);
    this.locationWatchdogInterval = undefined;
    // Without this, the time during which the watchdog was stopped would count as part of the
    // outage.
    this.locationOutage = undefined;
  }

  private checkLocation(now: number): void {
    const watchdog = this.mdSettings.getSettings('core.geo.watchdog');
    const reader = {
      tags: 'application',
      module: 'model/model',
      functionName: 'startLocationWatchdog',
      setting: 'condition',
      withStack: true,
    };
    const isOn =
      watchdog.enabled && evaluateSetting(watchdog.condition, { self: Container.get(Model) }, reader, false);
    if (!isOn || this.geoModule.currentPosition(true)) {
      this.locationOutage = undefined;
      return;
    }
    this.locationOutage ??= { start: now };
    const outage = this.locationOutage;
    const { gpsResetTime, gpsResetInterval, rebootTime } = watchdog;
    // A time of 0 turns the step off. The comparison is strict: with 15 minutes, a check at
    // exactly 15 minutes does nothing, and the one 30 seconds later acts.
    const hasLasted = (minutes: number, since: number) => minutes > 0 && now - since > minutes * MINUTE;
    // The first reset needs no interval. If gpsResetInterval is 0, it remains the only one for
    // this record.
    const isResetDue =
      outage.lastReset === undefined || (gpsResetInterval && hasLasted(gpsResetInterval, outage.lastReset));
    if (hasLasted(gpsResetTime, outage.start) && isResetDue) {
      // The time is noted without waiting for the result, so a failed reset is also followed by
      // the full interval.
      outage.lastReset = now;
      this.mdm.resetGps().catch(ignoreError);
    }
    if (hasLasted(rebootTime, outage.start)) {
      this.router.routeTo('locationWatchdog');
      // The new record has no lastReset. Both gpsResetTime and rebootTime must pass again in full,
      // which keeps the route from being opened at each check.
      this.locationOutage = { start: now };
    }
  }
}
