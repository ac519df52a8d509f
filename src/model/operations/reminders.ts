import { compileExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { isSet } from '../../core/fields';
import { FirstPage } from '../../core/firstPage';
import { whileBusy } from '../../core/whileBusy';
import type { LogValue } from '../../device/logRecord';
import { ReportingLevel } from '../../device/reporting';
import type { EtaData, Transaction } from '../data/task/transaction';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import { findDueAppointments, findDueArrivals } from '../tours/dueReminders';

/** Without any estimate it is looked for new ones from time to time. */
const ETA_WAIT = 300_000;

/** The driver hears of what comes next before it is late. */
export const reminders = {
  /** Plans the next look at the appointments. Gives whether anybody wants to be reminded. */
  _updateAppointmentTimer(): boolean {
    this._timers.stop('appointments');
    const { enabled } = this.mdSettings.getSettings('core.groupage.reminder');
    if (!['true', 'appointmentMonitoring'].includes(enabled)) return false;
    this._remindOf('reminder', () => this._checkAppointments());
    return true;
  },

  /** What is due when the app starts has no screen yet to be shown on. */
  _remindOf(key: string, func: () => void): void {
    Container.get(FirstPage).afterwards(() => this.executeWithinUpdateLock({ key, func }));
  },

  _checkAppointments(): void {
    const settings = this.mdSettings.getSettings('core.groupage');
    const { enabled, preTime, minOrderState, maxOrderState } = settings.reminder;
    const orderStates = { minOrderState: Number(minOrderState), maxOrderState: Number(maxOrderState) };
    const filter = { toTime: false, job: { appointmentShown: false, ...orderStates } };
    const jobs = this.groupageCache.getData(['tra', 'job'], 'job', filter).job();
    const isWatched = (job: (typeof jobs)[number]) =>
      enabled === 'true' || job.target.hasFlag('APPOINTMENT_MONITORING');
    const now = moment();
    const due = findDueAppointments(jobs.filter(isWatched), settings, now);
    // Before the screen, which could fail to open.
    this._timers.start('appointments', due.nextWakeUp, () => this._updateAppointmentTimer());
    if (due.jobs.length === 0) return;
    const values: LogValue[] = [
      ['latest', settings.appointments.appointmentSort === 'latest'],
      ['group', settings.reminder.groupByTransaction],
      ['preTime', preTime],
      ['now', now.toISOString()],
      ['updateTime', due.nextWakeUp],
      ...Object.entries(due.groups),
    ];
    this._log('_updateAppointmentTimer', 'Appointment reminder started', 'groupage', values);
    this.router.routeTo('reminder', { data: due.jobs, groups: due.groups });
  },

  /** Updates of the tours do not remind any more. */
  lockAppointments(): void {
    this._lockAppointmentsAfterUpdate = true;
  },

  triggerAppointmentTimer(): boolean {
    this._lockAppointmentsAfterUpdate = false;
    return this._updateAppointmentTimer();
  },

  /** The same for the times at which the vehicle is expected. */
  _updateETATimer(): boolean {
    this._timers.stop('eta');
    if (!this.mdSettings.getSettings('core.groupage.etaReminder.enabled')) return false;
    this._remindOf('etaReminder', () => this._checkArrivals());
    return true;
  },

  _checkArrivals(): void {
    const { preTime, minOrderState, maxOrderState, etaField, filter } =
      this.mdSettings.getSettings('core.groupage.etaReminder');
    const orderStates = { minOrderState: Number(minOrderState), maxOrderState: Number(maxOrderState) };
    const stops = this.groupageCache.getData(['tra', 'job'], 'tra', { toTime: false, tra: orderStates });
    const counting = this._filterArrivals(stops.transaction(), filter);
    const due = findDueArrivals(counting, preTime, etaField as keyof EtaData, moment());
    this._timers.start('eta', due.nextWakeupIn ?? ETA_WAIT, () => this._updateETATimer());
    if (due.currentTras.length > 0) this.router.routeTo('etaReminder', { transactionIds: due.currentTras });
  },

  /** By an expression of the settings; a failing one lets none pass. */
  _filterArrivals(stops: readonly Transaction[], filter: string): Transaction[] {
    try {
      const passes = compileExpression(filter || 'true', ['tra']);
      return stops.filter((stop) => passes(stop));
    } catch (error) {
      const text = `filter Syntax: ${(error as Error).message}`;
      this._log('_updateETATimer', text, 'groupage', [], ReportingLevel.CRITICAL);
      return [];
    }
  },

  lockETA(): void {
    this._lockETAAfterUpdate = true;
  },

  triggerETATimer(): boolean {
    this._lockETAAfterUpdate = false;
    return this._updateETATimer();
  },

  /** Asks when the vehicle is expected at its stops. */
  requestEtaDataUpdate(): Promise<void> {
    const attempt = () => this._requestEtaDataUpdate();
    const options = { replace: true, isNews: true };
    return whileBusy(false, () =>
      this._tryUntilDone(OnlineTaskCategory.CATEGORY_ETA_UPDATE, undefined, attempt, options),
    );
  },

  async _requestEtaDataUpdate(): Promise<void> {
    const tours = this.groupageCache.getData(['pro'], 'pro', { toTime: false }).process();
    const refIds = tours.map(({ refId }) => refId).filter(isSet);
    if (refIds.length === 0) return;
    const estimates = new Map<string, EtaData>();
    for (const { traEtaData } of await this.webService.getEtaData(refIds))
      for (const { traRefId, currentPositionNo, ...etaData } of traEtaData) estimates.set(traRefId, etaData);
    const stops = this.groupageCache.getData(['tra'], 'tra', { toTime: false }).transaction();
    const expected = stops.filter(({ refId }) => estimates.has(refId));
    for (const stop of expected) stop.etaData = estimates.get(stop.refId)!;
    if (expected.length > 0) await this.updateEtaData(expected);
  },

  async updateEtaData(stops: readonly Transaction[]): Promise<void> {
    this.groupageCache.updateTaskTraEtaData(stops);
    await this._repository.updateTrasJSON(stops);
    this._updateETATimer();
  },

  /** The stored tours have changed. */
  _followTours(): void {
    this._updateGeoFencing();
    this.getNextDueDateForInfotext();
    if (!this._lockAppointmentsAfterUpdate) this._updateAppointmentTimer();
    if (!this._lockETAAfterUpdate) this._updateETATimer();
  },
} satisfies ThisType<Model>;
