import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { startLongInterval } from '../../core/longTimer';
import { elapsedTime } from '../../core/time';
import { ReportingLevel } from '../../device/reporting';
import type { Model } from '../model';

/** Records with these codes make the device send its log. */
const TRIGGER_CODES = ['MOXCNTRLSYNC', 'MOXOBSERVER'];
const MINUTE = 60_000;

/** What happens because time passes. */
export const clock = {
  /** Every second. */
  _onClock(): void {
    const now = moment();
    const hasMinuteChanged = !now.isSame(this.currentDateTime, 'minute');
    this.currentDateTime = now;
    if (!hasMinuteChanged) return;
    this.timeChangedEvent.dispatch();
    if (now.isBefore(this.app.buildTime)) this.router.routeTo('timeValidityCheck');
  },

  /** Every five seconds. */
  _onTimerTick(): void {
    if (this._lastUserActivity) this._logOffInactiveUser();
    this.trainingMode.settle().catch(ignoreError);
    // A preview logs each half-typed setting as an error. The back-end is not to hear of it.
    if (this.app.type === 'LIVECONFIG') return;
    const period = this.app.type === 'SMART' ? 10_000 : MINUTE;
    const now = elapsedTime();
    if (this._reportCheckInProgress || now - this._lastReportCheckTime <= period) return;
    this._lastReportCheckTime = now;
    this._reportCheckInProgress = true;
    this._uploadLogWhenDue(now)
      .catch(ignoreError)
      .then(() => {
        this._reportCheckInProgress = false;
      });
  },

  async _uploadLogWhenDue(now: number): Promise<void> {
    const log = (text: string, values: [string, string][] = []) =>
      this._log('_onTimerTick', text, ['monitoring', 'communication'], values, ReportingLevel.IMPORTANT);

    const interval = this.mdSettings.getSettings('core.reporting.automaticUploadInterval');
    if (interval > 0) {
      // The upload of the whole log brings serious errors, too.
      if (now - this._lastAutomaticReportUploadTime <= interval * MINUTE) return;
      this._lastAutomaticReportUploadTime = now;
      log('Automatic upload interval reached');
      await this.sendReportDB();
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
    await this.sendReportDB(startTime, endTime);
  },

  /** Reminds the driver that the device is not reachable. */
  _onAirplaneModeChanged(enabled: boolean | null): void {
    const minutes = this.mdSettings.getSettings('core.radio.intervalForAlertPopUp');
    const route = (state: boolean) => this.router.routeTo('onAirplaneModeChanged', { state });
    if (!enabled && this._airplaneModePopUpTimer) {
      this._airplaneModePopUpTimer.cancel();
      this._airplaneModePopUpTimer = undefined;
      route(false);
    } else if (enabled && !this._airplaneModePopUpTimer && minutes > 0) {
      this._airplaneModePopUpTimer = startLongInterval(() => route(true), minutes * MINUTE);
    }
  },
} satisfies ThisType<Model>;
