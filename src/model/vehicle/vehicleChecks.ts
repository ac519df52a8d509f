import { Model } from '../../contracts/model';
import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { parseOr } from '../../core/json';
import { type LongTimer, startLongTimer } from '../../core/longTimer';
import { Router } from '../../core/router';
import { evaluateSetting } from '../../core/settingsExpression';
import { Signal } from '../../core/signal';
import { startTimerAt, timeUntil } from '../../core/time';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { Address } from '../data/address';
import type { CheckListResult } from '../data/checkListResult';
import type { CoupleState } from '../data/coupleState';
import type { Registration as RegistrationRecord } from '../data/registrationRecord';
import type { VehicleCheckResult } from '../data/vehicleCheckResult';
import { logModel } from '../modelLog';
import { OpenCheck } from '../openCheck';
import { Registration } from '../registration/registration';
import { type GroupTexts, replacePersistantGroupSql } from '../repository/keyValueData';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { StoredTexts } from '../storedTexts';
import { TrainingState } from '../trainingState';
import type { VehicleStatus } from '../webservice/requests/vehicleStatus';
import { SendVehicleStatusTask } from '../webservice/task/wsqTaskSendVehicleStatus';
import { SetCoupleStateTask } from '../webservice/task/wsqTaskSetCoupleState';
import { SetItemCheckResultTask } from '../webservice/task/wsqTaskSetItemCheckResult';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { WebService } from '../webservice/webservice';

/** Who has checked which vehicle, and when (ISO 8601). */
export interface CheckRecord {
  timestamp?: string;
  driver?: string;
  user?: string;
  vehicleNo?: string;
}

const HOUR = 3_600_000;

/** Sends the results of vehicle checks, and knows whether the next check is due. */
@Service()
export class VehicleChecks {
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;

  readonly vehicleCheckDoneChangedEvent = new Signal<[done: boolean]>();
  private isDone = false;
  private last: CheckRecord = {};
  private lastOfServer: CheckRecord = {};
  private lastVehicleCheckOrigin?: RegistrationRecord;
  private lastVehicleCheckTimeFromServer?: DateTime;
  private vehicleCheckTimer?: LongTimer;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe('lastVehicleCheckDone', (text) => {
      this.last = parseOr<CheckRecord>(text, {});
      this.isDone = !!this.last.timestamp && moment(this.last.timestamp).isSame(moment(), 'day');
    });
    this.trainingState.practiceEndedEvent.add(() => {
      this.vehicleCheckDoneChangedEvent.dispatch(this.isDone);
      this.planVehicleCheckReminder();
    });
  }

  /**
   * Resolves when the result is stored. It is sent as soon as possible.
   *
   * @param draft the name of the group of stored texts that contains the unfinished checks, and the new content of this
   * group, without this check. It is written in the same transaction as the result, so that a killed app never leaves
   * the check in both places.
   */
  sendVehicleCheckResult(
    result: VehicleCheckResult | CheckListResult | (VehicleCheckResult | CheckListResult)[],
    contacts?: Address[],
    toggleDamageStatus?: boolean,
    suppressAutomaticVehicleCombination?: boolean,
    draft?: [group: string, rest: GroupTexts],
  ): Promise<void> {
    const registration = this.registration.getRegistration();
    return this.webserviceQueue.enqueue(
      SetVehicleCheckResultTask.create(
        result,
        registration,
        contacts,
        toggleDamageStatus,
        suppressAutomaticVehicleCombination,
      ),
      draft && replacePersistantGroupSql(...draft),
    );
  }

  sendItemCheckResult(result: CheckListResult): Promise<void> {
    const registration = this.registration.getRegistration();
    return this.webserviceQueue.enqueue(SetItemCheckResultTask.create(result, registration));
  }

  /**
   * Reports a status of the vehicle, see `reportVehicle`. Expressions of the settings call this with positional
   * arguments. Only the code is needed.
   */
  saveVehicleStatus(
    value: string,
    datetime: DateTime = moment(),
    fueling?: VehicleStatus['fueling'],
    mileage?: VehicleStatus['mileage'],
    fuelConsumption?: VehicleStatus['fuelConsumption'],
    gasConsumption?: VehicleStatus['gasConsumption'],
    geoPos?: VehicleStatus['geoPos'],
    process?: VehicleStatus['process'],
    confirmationId?: VehicleStatus['confirmationId'],
    keyValuePairs?: VehicleStatus['keyValuePairs'],
    trailer?: boolean,
  ): Promise<void> {
    return this.reportVehicle({
      value,
      datetime,
      fueling,
      mileage,
      fuelConsumption,
      gasConsumption,
      geoPos,
      process,
      confirmationId,
      keyValuePairs,
      trailer,
    });
  }

  /** Adds the registration to a status of the vehicle, and sends it. Resolves when it is stored. */
  reportVehicle(status: Omit<VehicleStatus, 'registration'>): Promise<void> {
    const registration = this.registration.getRegistration();
    return this.webserviceQueue.enqueue(SendVehicleStatusTask.create({ ...status, registration }));
  }

  sendCoupleState(states: CoupleState[]): Promise<void> {
    return this.webserviceQueue.enqueue(SetCoupleStateTask.create(states));
  }

  getLastCoupleState(vehicleNo: string): Promise<CoupleState> {
    return this.webService.getLastCoupleState(vehicleNo);
  }

  getVehicleCheckDamageReport(
    vehicleNos: string | string[],
    includeImages?: boolean,
    elementType?: string,
  ): ReturnType<WebService['getVehicleCheckDamageReport']> {
    return this.webService.getVehicleCheckDamageReport(vehicleNos, includeImages, elementType);
  }

  getVehicleCheckDone(): boolean {
    return this.isDone;
  }

  getLastVehicleCheck(): CheckRecord {
    return this.last;
  }

  /** @param done false forgets the last check */
  async setVehicleCheckDone(done: boolean): Promise<void> {
    const { registration } = this;
    this.last = done
      ? {
          timestamp: moment().toISOString(),
          driver: registration.getDriverId(),
          user: registration.getUserName(),
          vehicleNo: registration.getVehicleNo(),
        }
      : {};
    this.isDone = done;
    this.vehicleCheckDoneChangedEvent.dispatch(done);
    await this.texts.save('lastVehicleCheckDone', done ? JSON.stringify(this.last) : null);
  }

  /**
   * Returns whether the vehicle has been checked: within the interval of the settings, or, if there is no interval, on
   * the present day. `diff` is the number of milliseconds until the interval ends. A check whose time is too far in the
   * future is ignored, because the clock was wrong when it was made.
   */
  checkAndSetVehicleCheckDone(forceNotDone = false, fromServer = false): { done: boolean; diff: number } {
    const { timestamp } = fromServer ? this.lastOfServer : this.last;
    const interval = this.getCheckInterval();
    const result = { done: false, diff: 0 };
    if (timestamp && interval !== undefined) {
      const rest = interval - Math.abs(moment().diff(timestamp));
      result.done = rest > 0;
      result.diff = Math.max(rest, 0);
    } else if (timestamp) result.done = moment().isSame(timestamp, 'day');
    if (forceNotDone) result.done = false;
    this.isDone = result.done;
    this.vehicleCheckDoneChangedEvent.dispatch(result.done);
    return result;
  }

  setLastOriginFromVehicleCheck(origin?: RegistrationRecord): void {
    this.lastVehicleCheckOrigin = origin;
  }

  getLastOriginFromVehicleCheck(): RegistrationRecord | undefined {
    return this.lastVehicleCheckOrigin;
  }

  setLastVehicleCheckTimeFromServer(time?: DateTime): void {
    this.lastVehicleCheckTimeFromServer = time;
  }

  getLastVehicleCheckTimeFromServer(): DateTime | undefined {
    return this.lastVehicleCheckTimeFromServer;
  }

  /**
   * Sets the last check of a vehicle that the back-end knows. Before this, the caller has to set the origin and the
   * time of the check, with `setLastOriginFromVehicleCheck` and `setLastVehicleCheckTimeFromServer`.
   */
  setLastVehicleCheckDoneFromServer(vehicleNo: string): boolean {
    const origin = this.lastVehicleCheckOrigin;
    this.lastOfServer = {
      timestamp: this.lastVehicleCheckTimeFromServer?.toISOString(),
      driver: origin?.driver.driverNo,
      user: origin?.user.userName,
      vehicleNo,
    };
    return true;
  }

  getLastVehicleCheckDoneFromServer(): CheckRecord {
    return this.lastOfServer;
  }

  stopVehicleCheckTimer(): void {
    this.vehicleCheckTimer?.cancel();
    this.vehicleCheckTimer = undefined;
  }

  /** Plans the reminder of the next check. */
  startVehicleCheckTimer(): boolean {
    const settings = this.mdSettings.getGroup('vehicleCheckReminder');
    if (!this.isCheckReminderOn()) return false;
    this.stopVehicleCheckTimer();
    const { diff } = this.checkAndSetVehicleCheckDone();
    const startsCheck = this.evaluateReminder('startVehicleCheckCondition', false);
    const callParams = this.evaluateReminder('callParams', {});
    const interval = this.getCheckInterval();
    const remindTime = settings.vehicleCheckRemindTime;
    const delay = interval !== undefined ? diff || interval : remindTime ? timeUntil(remindTime) : 0;
    if (delay > 0) {
      this.logCheckInterval('vehicleCheckTimerStarted', delay);
      const remind = () => {
        this.logCheckInterval('restartVehicleCheckTimer', delay);
        try {
          this.remindOfVehicleCheck(!!startsCheck, callParams as object);
        } finally {
          // Plans the next reminder even if the screen could not be opened.
          this.startVehicleCheckTimer();
        }
      };
      this.vehicleCheckTimer =
        interval !== undefined ? startLongTimer(remind, delay) : startTimerAt(remindTime, remind);
    }
    return false;
  }

  planVehicleCheckReminder(): void {
    if (this.isCheckReminderOn()) this.startVehicleCheckTimer();
    else this.stopVehicleCheckTimer();
  }

  private isCheckReminderOn(): boolean {
    const { vehicleCheckDaily, showVehicleCheckReminder, vehicleCheckInterval } =
      this.mdSettings.getGroup('vehicleCheckReminder');
    return vehicleCheckDaily === true || showVehicleCheckReminder === true || !!vehicleCheckInterval;
  }

  /**
   * Returns the interval of the settings in milliseconds, or 0 if it is no duration. Without an interval, returns
   * undefined: a check then counts for the rest of its day.
   */
  private getCheckInterval(): number | undefined {
    const text = this.mdSettings.getSettings('vehicleCheckReminder.vehicleCheckInterval');
    return text ? moment.duration(text).asMilliseconds() : undefined;
  }

  private remindOfVehicleCheck(startsCheck: boolean, callParams: object): void {
    if (this.checkAndSetVehicleCheckDone().done) return;
    if (this.mdSettings.getSettings('vehicleCheckReminder.showVehicleCheckReminder') === true)
      this.router.routeTo('vehicleCheckReminder');
    else if (startsCheck && this.openCheck.isOpen()) {
      const text = "Workflow: 'vehicleCheck' still running";
      logModel('startVehicleCheck', text, 'communication', [], ReportingLevel.CRITICAL);
    } else if (startsCheck) this.openCheck.openAutomatically({ ...callParams });
  }

  /** Evaluates an expression of the settings. The one for `callParams` may return JSON text. */
  private evaluateReminder(setting: 'startVehicleCheckCondition' | 'callParams', fallback: unknown): unknown {
    const text = this.mdSettings.getSettings(`vehicleCheckReminder.${setting}`);
    if (!text) return fallback;
    const reader = {
      tags: 'communication',
      module: 'model/model',
      functionName: 'startVehicleCheckTimer',
      setting,
    };
    const inputs = { self: Container.get(Model), registration: this.registration };
    const value = evaluateSetting(text, inputs, reader, fallback);
    if (setting !== 'callParams' || typeof value !== 'string') return value;
    // Reads the text as JSON. It is passed as a value, because it must not become a part of the expression.
    return evaluateSetting('JSON.parse(text)', { text: value }, reader, fallback);
  }

  private logCheckInterval(functionName: string, delay: number): void {
    logModel(functionName, `Interval in hours: ${(delay / HOUR) % 24})`, 'communication');
  }
}
