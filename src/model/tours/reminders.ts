import { compileExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { isTruthy } from '../../core/fields';
import { FirstPage } from '../../core/firstPage';
import { NamedTimers } from '../../core/namedTimers';
import { Router } from '../../core/router';
import { whileBusy } from '../../core/whileBusy';
import type { LogValue } from '../../device/logRecord';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { EtaData, Transaction } from '../data/task/transaction';
import { TaskTimers } from '../driver/taskTimers';
import { TourGeofences } from '../geofences/tourGeofences';
import { logModel } from '../modelLog';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Repository } from '../repository/repository';
import { OnlineTasks } from '../sending/onlineTasks';
import { GroupageCache } from '../tourData/groupageCache';
import { UpdateLocks } from '../tourData/updateLocks';
import { WebService } from '../webservice/webservice';
import { findDueAppointments, findDueArrivals } from './dueReminders';

/** If no arrival is estimated, arrivals are checked again after this time. */
const ETA_WAIT = 300_000;

/** Reminds the driver of appointments, and of stops that the vehicle reaches soon. */
@Service()
export class Reminders {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => UpdateLocks) private readonly updateLocks!: UpdateLocks;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => TourGeofences) private readonly tourGeofences!: TourGeofences;
  @Inject(() => TaskTimers) private readonly taskTimers!: TaskTimers;

  private readonly timers = new NamedTimers();
  private lockAppointmentsAfterUpdate = false;
  private lockETAAfterUpdate = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Checks the appointments, and plans the next check. Returns whether reminders are switched on in the settings. */
  updateAppointmentTimer(): boolean {
    this.timers.stop('appointments');
    const { enabled } = this.mdSettings.getGroup('core.groupage.reminder');
    if (!['true', 'appointmentMonitoring'].includes(enabled)) return false;
    this.remindOf('reminder', () => this.checkAppointments());
    return true;
  }

  /**
   * Runs a check, but not before the first page of the app, because there is no screen yet that could show the
   * reminder.
   */
  private remindOf(key: string, func: () => void): void {
    Container.get(FirstPage).afterwards(() => this.updateLocks.executeWithinUpdateLock({ key, func }));
  }

  private checkAppointments(): void {
    const settings = this.mdSettings.getSettings('core.groupage');
    const { enabled, preTime, minOrderState, maxOrderState } = settings.reminder;
    const orderStates = { minOrderState: Number(minOrderState), maxOrderState: Number(maxOrderState) };
    const filter = { toTime: false, job: { appointmentShown: false, ...orderStates } };
    const jobs = this.groupageCache.getData(['tra', 'job'], 'job', filter).job();
    const isWatched = (job: (typeof jobs)[number]) =>
      enabled === 'true' || job.target.hasFlag('APPOINTMENT_MONITORING');
    const now = moment();
    const due = findDueAppointments(jobs.filter(isWatched), settings, now);
    // The timer is started before the screen is opened, because opening the screen can fail.
    this.timers.start('appointments', due.nextWakeUp, () => this.updateAppointmentTimer());
    if (due.jobs.length === 0) return;
    const values: LogValue[] = [
      ['latest', settings.appointments.appointmentSort === 'latest'],
      ['group', settings.reminder.groupByTransaction],
      ['preTime', preTime],
      ['now', now.toISOString()],
      ['updateTime', due.nextWakeUp],
      ...Object.entries(due.groups),
    ];
    logModel('_updateAppointmentTimer', 'Appointment reminder started', 'groupage', values);
    this.router.routeTo('reminder', { data: due.jobs, groups: due.groups });
  }

  /** From now on, updates of the tours do not check the appointments. */
  lockAppointments(): void {
    this.lockAppointmentsAfterUpdate = true;
  }

  triggerAppointmentTimer(): boolean {
    this.lockAppointmentsAfterUpdate = false;
    return this.updateAppointmentTimer();
  }

  /** Does the same as `updateAppointmentTimer` for the stops that the vehicle reaches soon. */
  updateETATimer(): boolean {
    this.timers.stop('eta');
    if (!this.mdSettings.getSettings('core.groupage.etaReminder.enabled')) return false;
    this.remindOf('etaReminder', () => this.checkArrivals());
    return true;
  }

  private checkArrivals(): void {
    const { preTime, minOrderState, maxOrderState, etaField, filter } =
      this.mdSettings.getSettings('core.groupage.etaReminder');
    const orderStates = { minOrderState: Number(minOrderState), maxOrderState: Number(maxOrderState) };
    const stops = this.groupageCache.getData(['tra', 'job'], 'tra', { toTime: false, tra: orderStates });
    const counting = this.filterArrivals(stops.transaction(), filter);
    const due = findDueArrivals(counting, preTime, etaField as keyof EtaData, moment());
    this.timers.start('eta', due.nextWakeupIn ?? ETA_WAIT, () => this.updateETATimer());
    if (due.currentTras.length > 0) this.router.routeTo('etaReminder', { transactionIds: due.currentTras });
  }

  /** Filters stops by an expression of the settings. If the expression fails, no stops are returned. */
  private filterArrivals(stops: readonly Transaction[], filter: string): Transaction[] {
    try {
      const passes = compileExpression(filter || 'true', ['tra']);
      return stops.filter((stop) => passes(stop));
    } catch (error) {
      const text = `filter Syntax: ${(error as Error).message}`;
      logModel('_updateETATimer', text, 'groupage', [], ReportingLevel.CRITICAL);
      return [];
    }
  }

  lockETA(): void {
    this.lockETAAfterUpdate = true;
  }

  triggerETATimer(): boolean {
    this.lockETAAfterUpdate = false;
    return this.updateETATimer();
  }

  /** Asks the back-end when the vehicle is expected at its stops. */
  requestEtaDataUpdate(): Promise<void> {
    const attempt = () => this.fetchEstimates();
    const options = { replace: true, hasNewData: true };
    return whileBusy(false, () =>
      this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_ETA_UPDATE, undefined, attempt, options),
    );
  }

  async fetchEstimates(): Promise<void> {
    const tours = this.groupageCache.getData(['pro'], 'pro', { toTime: false }).process();
    const refIds = tours.map(({ refId }) => refId).filter(isTruthy);
    if (refIds.length === 0) return;
    const estimates = new Map<string, EtaData>();
    for (const { traEtaData } of await this.webService.getEtaData(refIds))
      for (const { traRefId, currentPositionNo, ...etaData } of traEtaData) estimates.set(traRefId, etaData);
    const stops = this.groupageCache.getData(['tra'], 'tra', { toTime: false }).transaction();
    const expected = stops.filter(({ refId }) => estimates.has(refId));
    for (const stop of expected) stop.etaData = estimates.get(stop.refId)!;
    if (expected.length > 0) await this.updateEtaData(expected);
  }

  async updateEtaData(stops: readonly Transaction[]): Promise<void> {
    this.groupageCache.updateTaskTraEtaData(stops);
    await this.repository.updateTrasJSON(stops);
    this.updateETATimer();
  }

  /** Updates the geofences and the timers of the reminders. Must be called after the stored tours have changed. */
  onToursChanged(): void {
    this.tourGeofences.updateGeoFencing();
    this.taskTimers.getNextDueDateForInfotext();
    if (!this.lockAppointmentsAfterUpdate) this.updateAppointmentTimer();
    if (!this.lockETAAfterUpdate) this.updateETATimer();
  }
}
