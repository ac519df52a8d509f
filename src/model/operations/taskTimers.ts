import { ignoreError } from '../../core/ignoreError';
import type { Model } from '../model';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** A timer that a workflow has set. It does not outlive the app. */
export interface GroupageTaskTimer {
  name: string;
  /** It runs once. */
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

/** Timers that open a workflow. A delay that is over opens none. */
export const taskTimers = {
  startMaintenanceTasksTimer(): void {
    const minutes = this.mdSettings.getSettings('maintenanceTasks.performMaintenanceTasksPeriod');
    if (minutes > 0)
      this._timers.repeat('maintenanceTasks', minutes * MINUTE, () =>
        this.router.routeTo('maintenanceTasks'),
      );
    else this._timers.stop('maintenanceTasks');
  },

  startAlarmInfoTextTimer(delay: number): void {
    if (delay > 0)
      this._timers.start('alarmInfoText', delay, () =>
        this.router.routeTo('alarmInfoText', { alertList: this._alertList }),
      );
  },

  stopAlarmInfoTextTimer(): void {
    this._timers.stop('alarmInfoText');
  },

  /** A far appointment is reached in several waits. */
  startDrvLicenseCheckAppTimer(delay: number): void {
    if (!(delay > 0)) return;
    this._timers.start('licenseAppointment', delay, () => {
      const rest = this.calcIntervalForDriverLicenseCheck();
      if (rest === null) return;
      if (rest > 0) this.getNextDueDateForDriverLicenseCheck();
      else this.router.routeTo('driverLicenseCheck', { callReason: 'appointmentTimerExpired' });
    });
  },

  stopDrvLicenseCheckAppTimer(): void {
    this._timers.stop('licenseAppointment');
  },

  /** A driver who stands for long has time to show the licence. */
  startDrvLicenseCheckHaltDetectTimer(): void {
    this.stopDrvLicenseCheckHaltDetectTimer();
    const delay = this.mdSettings.getSettings('driverLicenseCheck.haltDetectionTime') * SECOND;
    if (delay > 0)
      this._timers.start('licenseHalt', delay, () =>
        this.router.routeTo('driverLicenseCheck', { callReason: 'haltDetectionTimerExpired' }),
      );
  },

  stopDrvLicenseCheckHaltDetectTimer(): void {
    this._timers.stop('licenseHalt');
  },

  /** Opens what the driver put off: another group of devices, vehicle or branch for this device. */
  startReassignDeviceRemindTimer(delay: number): void {
    this.stopReassignDeviceRemindTimer();
    const remind = async () => {
      const stored = await this.loadPersistantData('reassignDevice');
      if (stored) this.router.routeTo('reassignDevice', JSON.parse(stored));
    };
    if (delay > 0) this._timers.start('reassignDevice', delay, () => remind().catch(ignoreError));
  },

  stopReassignDeviceRemindTimer(): void {
    this._timers.stop('reassignDevice');
  },

  /** @param timeout it runs once instead of again and again */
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
    this._setGroupageTaskTimer({
      name,
      timeout,
      time,
      forceExecuteAfterRestart,
      workflow,
      condition,
      callParams,
      timeForCall,
    });
  },

  _setGroupageTaskTimer(timer: GroupageTaskTimer): void {
    const { name, timeout, time, workflow, callParams, condition } = timer;
    this.stopGroupageTaskTimer(name);
    if (!timeout && !(time > 0)) return;
    const route = () => this.router.routeTo('groupageTaskTimer', { workflow, callParams, condition });
    if (timeout)
      this._timers.start(keyOf(name), time, () => {
        // Before the workflow, which may set it again.
        this.stopGroupageTaskTimer(name);
        route();
      });
    else this._timers.repeat(keyOf(name), time, route);
    this._groupageTaskTimer.push(timer);
    this._storeGroupageTaskTimers().catch(ignoreError);
  },

  stopGroupageTaskTimer(name: string): void {
    this._timers.stop(keyOf(name));
    const others = this._groupageTaskTimer.filter((timer) => timer.name !== name);
    if (others.length === this._groupageTaskTimer.length) return;
    this._groupageTaskTimer = others;
    this._storeGroupageTaskTimers().catch(ignoreError);
  },

  _keepRealTaskTimers(): void {
    this._realTaskTimers = [...this._groupageTaskTimer];
  },

  /** Those of before training mode, if the app has not ended since. What was stopped or has run for practice begins anew. */
  _restoreGroupageTaskTimers(): void {
    const real = this._realTaskTimers;
    for (const timer of this._groupageTaskTimer)
      if (!real.includes(timer)) this.stopGroupageTaskTimer(timer.name);
    for (const timer of real) if (!this._groupageTaskTimer.includes(timer)) this._setGroupageTaskTimer(timer);
  },

  async _storeGroupageTaskTimers(): Promise<void> {
    await this.savePersistantData('groupageTaskTimer', JSON.stringify(this._groupageTaskTimer));
  },
} satisfies ThisType<Model>;
