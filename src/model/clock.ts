import { AppInfo } from '../core/appInfo';
import { type DateTime, moment } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { type LongTimer, startLongInterval } from '../core/longTimer';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { elapsedTime } from '../core/time';
import { Reporting, ReportingLevel } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { Inactivity } from './device/inactivity';
import { Uploads } from './device/uploads';
import { logModel } from './modelLog';
import { TrainingMode } from './trainingMode';

/** Records with these codes make the device send its log. */
const TRIGGER_CODES = ['MOXCNTRLSYNC', 'MOXOBSERVER'];

const MINUTE = 60_000;

/** What happens because time passes. */
@Service()
export class Clock {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => Inactivity) private readonly inactivity!: Inactivity;
  @Inject(() => TrainingMode) private readonly trainingMode!: TrainingMode;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Uploads) private readonly uploads!: Uploads;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /** The minute has changed. */
  readonly timeChangedEvent = new Signal();
  currentDateTime: DateTime = moment();
  private lastReportCheckTime = Number.NEGATIVE_INFINITY;
  private lastAutomaticReportUploadTime = Number.NEGATIVE_INFINITY;
  private reportCheckInProgress = false;
  private airplaneModePopUpTimer?: LongTimer;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Every second. */
  onClock(): void {
    const now = moment();
    const hasMinuteChanged = !now.isSame(this.currentDateTime, 'minute');
    this.currentDateTime = now;
    if (!hasMinuteChanged) return;
    this.timeChangedEvent.dispatch();
    if (now.isBefore(this.app.buildTime)) this.router.routeTo('timeValidityCheck');
  }

  /** Every five seconds. */
  onTimerTick(): void {
    if (this.inactivity.lastUserActivity) this.inactivity.logOffInactiveUser();
    this.trainingMode.settle().catch(ignoreError);
    // A preview logs each half-typed setting as an error. The back-end is not to hear of it.
    if (this.app.type === 'LIVECONFIG') return;
    const period = this.app.type === 'SMART' ? 10_000 : MINUTE;
    const now = elapsedTime();
    if (this.reportCheckInProgress || now - this.lastReportCheckTime <= period) return;
    this.lastReportCheckTime = now;
    this.reportCheckInProgress = true;
    this.uploadLogWhenDue(now)
      .catch(ignoreError)
      .then(() => {
        this.reportCheckInProgress = false;
      });
  }

  private async uploadLogWhenDue(now: number): Promise<void> {
    const log = (text: string, values: [string, string][] = []) =>
      logModel('_onTimerTick', text, ['monitoring', 'communication'], values, ReportingLevel.IMPORTANT);

    const interval = this.mdSettings.getSettings('core.reporting.automaticUploadInterval');
    if (interval > 0) {
      // The upload of the whole log brings serious errors, too.
      if (now - this.lastAutomaticReportUploadTime <= interval * MINUTE) return;
      this.lastAutomaticReportUploadTime = now;
      log('Automatic upload interval reached');
      await this.uploads.sendReportDB();
      return;
    }
    const triggers = await this.reporting.searchReportEntries(TRIGGER_CODES);
    if (triggers.length === 0) return;
    const times = triggers.map(({ timestamp }) => timestamp);
    const startTime = moment(Math.min(...times) - MINUTE).toISOString();
    const endTime = moment(Math.max(...times) + MINUTE).toISOString();
    log('Found report trigger codes', [
      ['startTime', startTime],
      ['endTime', endTime],
    ]);
    await this.uploads.sendReportDB(startTime, endTime);
  }

  /** Reminds the driver that the device is not reachable. */
  onAirplaneModeChanged(enabled: boolean | null): void {
    const minutes = this.mdSettings.getSettings('core.radio.intervalForAlertPopUp');
    const route = (state: boolean) => this.router.routeTo('onAirplaneModeChanged', { state });
    if (!enabled && this.airplaneModePopUpTimer) {
      this.airplaneModePopUpTimer.cancel();
      this.airplaneModePopUpTimer = undefined;
      route(false);
    } else if (enabled && !this.airplaneModePopUpTimer && minutes > 0) {
      this.airplaneModePopUpTimer = startLongInterval(() => route(true), minutes * MINUTE);
    }
  }
}
