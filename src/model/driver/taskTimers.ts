import { moment, parseDateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { NamedTimers } from '../../core/namedTimers';
import { Router } from '../../core/router';
import { MdSettings } from '../../masterData/mdSettings';
import type { AdditionalText } from '../data/additionalText';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';
import { Registration } from '../registration/registration';
import { StoredTexts } from '../storedTexts';
import { GroupageCache } from '../tourData/groupageCache';
import { TrainingState } from '../trainingState';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** A timer that a workflow has set. It does not outlive the app. */
export interface GroupageTaskTimer {
  name: string;
  /** Whether the timer runs only once. */
  timeout: boolean;
  /** In milliseconds. */
  time: number;
  forceExecuteAfterRestart: unknown;
  workflow: unknown;
  condition: unknown;
  callParams: unknown;
  timeForCall: unknown;
}

const keyOf = (name: string) => `groupageTask ${name}`;

/** Milliseconds after which an overdue alarm or licence check comes. */
const OVERDUE_DELAY = 5 * SECOND;

/** The three alarms that a text can have. Each has one flag that shows that it is due, and one that it was shown. */
const alarms = [
  { at: 'alertDateTime', kind: 'alert', due: 'SHOW_FOR_ALERT_1', shown: 'ALERT_1_SHOWN' },
  { at: 'alertDateTime2', kind: 'alert2', due: 'SHOW_FOR_ALERT_2', shown: 'ALERT_2_SHOWN' },
  { at: 'alertDateTime3', kind: 'alert3', due: 'SHOW_FOR_ALERT_3', shown: 'ALERT_3_SHOWN' },
] as const;

/** Functions that return the stop or the consignment to which a text belongs, by the view type of the text. */
const parentOf: Record<string, ((job: Job) => Job | Transaction | undefined) | undefined> = {
  LAYER_TRANSACTION: (job) => job.transaction()[0],
  LAYER_JOB: (job) => job,
};

interface Alarm {
  /** In milliseconds. */
  time: number;
  flag: string;
  text: AdditionalText;
  parent: unknown;
}

/**
 * Timers that open workflows, for example for alarms and licence checks. A timer without a positive delay does not
 * start.
 */
@Service()
export class TaskTimers {
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Registration) private readonly registration!: Registration;

  private readonly timers = new NamedTimers();
  /** The texts of the next alarm. */
  private alertList: AdditionalText[] = [];
  private taskTimers: GroupageTaskTimer[] = [];
  /** The timers from before training mode. */
  private realTaskTimers: readonly GroupageTaskTimer[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
    this.trainingState.practiceEndedEvent.add(() => this.restoreGroupageTaskTimers());
  }

  startMaintenanceTasksTimer(): void {
    const minutes = this.mdSettings.getSettings('maintenanceTasks.performMaintenanceTasksPeriod');
    if (minutes > 0)
      this.timers.repeat('maintenanceTasks', minutes * MINUTE, () => this.router.routeTo('maintenanceTasks'));
    else this.stopMaintenanceTasksTimer();
  }

  stopMaintenanceTasksTimer(): void {
    this.timers.stop('maintenanceTasks');
  }

  startAlarmInfoTextTimer(delay: number): void {
    if (delay > 0)
      this.timers.start('alarmInfoText', delay, () =>
        this.router.routeTo('alarmInfoText', { alertList: this.alertList }),
      );
  }

  stopAlarmInfoTextTimer(): void {
    this.timers.stop('alarmInfoText');
  }

  /**
   * Waits for the time at which the driver has to show the licence. If that is far away, the timer runs several times.
   */
  startDrvLicenseCheckAppTimer(delay: number): void {
    if (!(delay > 0)) return;
    this.timers.start('licenseAppointment', delay, () => {
      const rest = this.calcIntervalForDriverLicenseCheck();
      if (rest === null) return;
      if (rest > 0) this.getNextDueDateForDriverLicenseCheck();
      else this.router.routeTo('driverLicenseCheck', { callReason: 'appointmentTimerExpired' });
    });
  }

  stopDrvLicenseCheckAppTimer(): void {
    this.timers.stop('licenseAppointment');
  }

  /** Asks for the licence during a long halt, when the driver has time to show it. */
  startDrvLicenseCheckHaltDetectTimer(): void {
    this.stopDrvLicenseCheckHaltDetectTimer();
    const delay = this.mdSettings.getSettings('driverLicenseCheck.haltDetectionTime') * SECOND;
    if (delay > 0)
      this.timers.start('licenseHalt', delay, () =>
        this.router.routeTo('driverLicenseCheck', { callReason: 'haltDetectionTimerExpired' }),
      );
  }

  stopDrvLicenseCheckHaltDetectTimer(): void {
    this.timers.stop('licenseHalt');
  }

  /** Reminds the driver of a change that they have put off: another group, vehicle or branch for this device. */
  startReassignDeviceRemindTimer(delay: number): void {
    this.stopReassignDeviceRemindTimer();
    const remind = async () => {
      const stored = await this.texts.load('reassignDevice');
      if (stored) this.router.routeTo('reassignDevice', JSON.parse(stored));
    };
    if (delay > 0) this.timers.start('reassignDevice', delay, () => remind().catch(ignoreError));
  }

  stopReassignDeviceRemindTimer(): void {
    this.timers.stop('reassignDevice');
  }

  /** @param timeout runs the timer once instead of repeatedly */
  startGroupageTaskTimer(
    name: string,
    time: number,
    timeout: boolean,
    workflow: unknown,
    callParams?: unknown,
    timeForCall?: unknown,
    condition?: unknown,
    forceExecuteAfterRestart?: unknown,
  ): void {
    this.setTaskTimer({
      name,
      timeout,
      time,
      forceExecuteAfterRestart,
      workflow,
      condition,
      callParams,
      timeForCall,
    });
  }

  private setTaskTimer(timer: GroupageTaskTimer): void {
    const { name, timeout, time, workflow, callParams, condition } = timer;
    this.stopGroupageTaskTimer(name);
    if (!timeout && !(time > 0)) return;
    const route = () => this.router.routeTo('groupageTaskTimer', { workflow, callParams, condition });
    if (timeout)
      this.timers.start(keyOf(name), time, () => {
        // Stopped before the workflow begins, because the workflow may start the timer again.
        this.stopGroupageTaskTimer(name);
        route();
      });
    else this.timers.repeat(keyOf(name), time, route);
    this.taskTimers.push(timer);
    this.storeGroupageTaskTimers().catch(ignoreError);
  }

  stopGroupageTaskTimer(name: string): void {
    this.timers.stop(keyOf(name));
    const others = this.taskTimers.filter((timer) => timer.name !== name);
    if (others.length === this.taskTimers.length) return;
    this.taskTimers = others;
    this.storeGroupageTaskTimers().catch(ignoreError);
  }

  keepRealTaskTimers(): void {
    this.realTaskTimers = [...this.taskTimers];
  }

  /**
   * Restores the timers from before training mode, unless the app has been restarted since. Timers that were stopped or
   * have run out meanwhile start again.
   */
  private restoreGroupageTaskTimers(): void {
    const real = this.realTaskTimers;
    for (const timer of this.taskTimers) if (!real.includes(timer)) this.stopGroupageTaskTimer(timer.name);
    for (const timer of real) if (!this.taskTimers.includes(timer)) this.setTaskTimer(timer);
  }

  private async storeGroupageTaskTimers(): Promise<void> {
    await this.texts.save('groupageTaskTimer', JSON.stringify(this.taskTimers));
  }

  /** Plans the next alarm of the texts that came with the tours. */
  getNextDueDateForInfotext(): void {
    this.stopAlarmInfoTextTimer();
    if (this.mdSettings.getSettings('alarmInfoText.enabled') !== true) return;
    const found = this.findAlarms();
    const next = Math.min(...found.map(({ time }) => time));
    const due = found.filter(({ time }) => time === next);
    for (const { text, flag, parent } of due) {
      text.flagList.push(flag);
      text.parent = parent;
    }
    this.alertList = Array.from(new Set(due.map(({ text }) => text)));
    if (due.length > 0) this.startAlarmInfoTextTimer(Math.max(next - Date.now(), 0) || OVERDUE_DELAY);
  }

  private findAlarms(): Alarm[] {
    const found: Alarm[] = [];
    for (const job of this.groupageCache.getData(['tra', 'job'], 'job', { toTime: false }).job())
      for (const text of job.target.additionalTextList) {
        const parent = parentOf[text.viewType]?.(job);
        for (const { at, kind, due, shown } of parent ? alarms : []) {
          const time = parseDateTime(text[at]);
          if (text[kind] === 'AT_DATETIME' && time.isValid() && !text.hasFlag(shown))
            found.push({ time: time.valueOf(), flag: due, text, parent });
        }
      }
    return found;
  }

  /** Plans the next check of the driver's licence. */
  getNextDueDateForDriverLicenseCheck(): void {
    this.stopDrvLicenseCheckAppTimer();
    const longest = this.mdSettings.getSettings('driverLicenseCheck.maxAppTimerInterval') * SECOND;
    const rest = this.calcIntervalForDriverLicenseCheck();
    if (longest > 0 && rest !== null)
      this.startDrvLicenseCheckAppTimer(rest > 0 ? Math.min(rest, longest) : OVERDUE_DELAY);
  }

  /** Returns the milliseconds until the driver has to show the licence, or null if nobody asks for it. */
  calcIntervalForDriverLicenseCheck(): number | null {
    const appointment = this.registration.getDriverLicenseCheckAppointment();
    return moment.isMoment(appointment) && appointment.isValid() ? appointment.diff(moment()) : null;
  }
}
