import { type DateTime, moment, parseDateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import { elapsedTime } from '../../core/time';
import { Bluetooth } from '../../device/bluetooth';
import type { EisChannelData } from '../../device/bluetooth/boxData';
import type { LogValue } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { BackendQuestions } from '../device/backendQuestions';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { TrainingState } from '../trainingState';
import { RegistrationType } from '../utils/appConstants';
import { WebService } from '../webservice/webservice';
import {
  getActivityIcon,
  getBreakColour,
  getCountColour,
  getDurationMinutesFormat,
  getRemainingColour,
} from './driveTimeDisplay';
import {
  estimate,
  getMaxReducedRests,
  MAX_NUM_EXTEND_DRIVE_TIMES,
  untilNextMinute,
} from './driveTimeEstimate';
import {
  Activity,
  type Answer,
  convertActivity,
  type DriveTimeDataSet,
  newDataSet,
  readAnswer,
  readServerTime,
} from './driveTimeValues';

/** This many characters of a card number identify the driver. The rest counts the cards that the driver has had. */
const DRIVER_DIGITS = 13;

/** The state of the box while its data are current. */
const IN_USE = 2;

type TimerName = 'request' | 'recalculation' | 'suspension' | 'advice';

const noCard: EisChannelData = [0, Activity.BREAK, 0, 0, '', 0, 0, '', 0, 0, 0, 0];

const driverOf = (cardNo: unknown) => String(cardNo ?? '').slice(0, DRIVER_DIGITS);

export interface DriveTime extends DriveTimeDataSet {}

/**
 * How long the driver has driven, worked and rested, and how long they may still drive and work. The tachograph reports
 * their activity, through the box or through the back-end. The back-end also knows the last days. Without a network,
 * the device continues to count from the back-end's last values.
 */
@Service()
export class DriveTime {
  @Inject(() => BackendQuestions) private readonly backendQuestions!: BackendQuestions;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Bluetooth) private readonly bluetooth!: Bluetooth;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;

  private readonly changedEvent = new Signal();
  readonly addListener = this.changedEvent.add;
  readonly removeListener = this.changedEvent.remove;

  // Periods in seconds, from the settings.
  serverReqTimerPeriod = 30;
  suspendZkTimerPeriod = 900;
  adviceDelayTimerPeriod = 2;
  excludeBreakFromWorkTime = false;
  useD8ServerDataAnyway = false;
  useClassicWebRequest = false;
  enabled = true;
  started = false;
  /** Whether the back-end computes the limits. Otherwise the device does. */
  serverCalcBoundary = false;

  lastServerData = newDataSet();
  private lastEstimate = newDataSet();
  /**
   * The times at which `lastServerData` and `lastEstimate` were valid. They are measured with `elapsedTime`, because
   * somebody may change the device's clock.
   */
  private serverDataAt = 0;
  private estimatedAt = 0;
  private readonly timers: Partial<Record<TimerName, ReturnType<typeof setTimeout>>> = {};

  /** The last record of the tachograph. */
  private eisData: EisChannelData = noCard;
  private hasEisData = false;
  /** When the present activity began, by the clock of the tachograph. */
  private workingSince: DateTime = moment();
  /** Milliseconds by which the tachograph's clock is behind the device's clock. */
  private clockOffset = 0;

  private hasServerData = false;
  private isAwaitingServer = false;
  /** Whether no driver card is known. */
  private isAwaitingCard = true;
  private isFirstRequest = false;
  private isAdviceDelayOver = false;
  /** Whether the values are uncertain, because the box or the back-end has sent no reliable data for a while. */
  private isSuspended = false;
  private drivingState = 0;

  constructor() {
    Container.fillInjectionsOf(this);
    Object.assign(this, newDataSet());
  }

  start(): true {
    this.stopTimers();
    this.readSettings();
    this.mdSettings.addListener(() => {
      this.readSettings();
      this.changedEvent.dispatch();
    });
    this.isAwaitingServer = true;
    this.bluetooth.addDravikStateListener((_, level) => this.onBoxState(level));
    this.bluetooth.addEisChannelDataListener((...record) => {
      if (!this.isFollowingBackend()) this.applyRecord(record, Date.now() - record[0] * 1000);
    });
    this.geoModule.addDrivingStateChangedListener((_time, _point, state) => this.onDrivingState(state));
    if (this.trainingState.isTrainingModeEnabled()) this.simulateDriver(true);
    this.trainingState.trainingModeChangedEvent.add((isEnabled) => this.simulateDriver(isEnabled));
    this.started = true;
    this.changedEvent.dispatch();
    const cardNo = this.registration.getDriverCardNo();
    if (cardNo && this.enabled && this.isFollowingBackend()) {
      this.driverCardNo = cardNo;
      this.isFirstRequest = true;
      this.request();
      this.isAwaitingCard = false;
    }
    return true;
  }

  stop(): true {
    this.stopTimers();
    this.started = false;
    this.changedEvent.dispatch();
    return true;
  }

  /** Whether the data of the tachograph come from the back-end instead of the box. */
  isFollowingBackend(): boolean {
    return this.useD8ServerDataAnyway || this.registration.getDravikType() === RegistrationType.DRAVIK_GPS;
  }

  /** Handles a push about the driver's activity, which may have begun hours ago. */
  onNewD8Data(workingState: string, changeTime: string, cardNo: string): void {
    if (!this.isFollowingBackend()) {
      const type = this.registration.getDravikType();
      this.report('_onNewD8Data', 'registrationType is not zk3', ['registrationType', type]);
      return;
    }
    const changedAt = parseDateTime(changeTime).unix();
    const activity = convertActivity(workingState);
    const [, lastActivity, lastSince, , lastCardNo] = this.eisData;
    const isOnlyCard = this.hasEisData && activity === lastActivity && cardNo !== lastCardNo;
    this.suspend(false);
    const record: EisChannelData = [...noCard];
    record.splice(0, 5, changedAt, activity, isOnlyCard ? lastSince : changedAt, 0, cardNo);
    this.applyRecord(record);
  }

  getMaxReducedBreakTimes(): number {
    return getMaxReducedRests(this.lastServerData, this.serverCalcBoundary);
  }

  // Icons, texts and colours for the screens. Grey means that the values may be out of date.
  getDriveTimeIcon = getActivityIcon;
  getDurationMinutesFormat = getDurationMinutesFormat;

  getDriveTimeActivityIconColour(_activity?: number): string {
    return this.isAwaitingCard || this.isUncertain() ? 'mox-grey' : 'mox-green';
  }

  getBreakBackgroundColour(): string {
    return this.isUncertain() ? 'mox-gray-bg' : getBreakColour(this.nextObligatoryBreakDuration);
  }

  getWorkDriveColour(seconds: number): string {
    return this.isUncertain() ? 'mox-gray-bg' : getRemainingColour(seconds);
  }

  getShiftColour(seconds: number): string {
    return this.getWorkDriveColour(seconds);
  }

  getReducedBreakColour(count: number): string {
    return this.isUncertain() ? 'mox-gray-bg' : getCountColour(count, this.getMaxReducedBreakTimes());
  }

  getExtendedDriveColour(count: number): string {
    return this.isUncertain() ? 'mox-gray-bg' : getCountColour(count, MAX_NUM_EXTEND_DRIVE_TIMES);
  }

  getVisibleState(): boolean {
    return !this.isAwaitingCard && this.hasServerData;
  }

  getSuspendMode(): boolean {
    return this.hasServerData && this.isSuspended;
  }

  getServerReqPending(): boolean {
    return this.hasServerData && this.isAwaitingServer;
  }

  getAdviceDelayReady(): boolean {
    return this.isAdviceDelayOver;
  }

  private isUncertain(): boolean {
    return this.isAwaitingServer || this.isSuspended;
  }

  private readSettings(): void {
    const settings = this.mdSettings.getSettings('core.drivetime');
    if (!settings) {
      this.report('initSettings', 'drive time settings invalid');
      return;
    }
    const { enabled, useClassicWebRequest, serverReqTimerPeriod, suspendZkTimerPeriod } = settings;
    const { adviceDelayTimerPeriod, excludeBreakFromWorkTime, useD8ServerDataAnyway } = settings;
    Object.assign(this, { enabled, useClassicWebRequest, serverReqTimerPeriod, suspendZkTimerPeriod });
    Object.assign(this, { adviceDelayTimerPeriod, excludeBreakFromWorkTime, useD8ServerDataAnyway });
    this.report(
      'initSettings',
      'new drive time settings',
      ['serv req timer val', serverReqTimerPeriod],
      ['suspend timer val', suspendZkTimerPeriod],
      ['advice delay timer val', adviceDelayTimerPeriod],
      ['excludeBreakFromWorkTime', excludeBreakFromWorkTime],
      ['useD8ServerDataAnyway', useD8ServerDataAnyway],
    );
  }

  /** Simulates a driver on the road while training mode is on. */
  private simulateDriver(isEnabled: boolean): void {
    const time = moment().unix();
    this.applyRecord(
      isEnabled
        ? [time, Activity.DRIVE, time, 16, '1000000000000000', time, 0, '', 0, 123_456, 0, 0]
        : [...noCard],
    );
  }

  private applyRecord(record: EisChannelData, clockOffset = 0): void {
    const [, activity, since, , cardNo] = record;
    const [, lastActivity, lastSince, , lastCardNo] = this.eisData;
    const isKnown = activity === lastActivity && since === lastSince && cardNo === lastCardNo;
    if (!this.enabled || (this.hasEisData && isKnown)) return;
    this.eisData = record;
    this.clockOffset = clockOffset;
    this.workingSince = moment.unix(since);
    const age = this.getTachoTime() - since;
    const isChanged = cardNo !== this.driverCardNo || activity !== this.currentActivity;
    if (cardNo !== this.driverCardNo) {
      Object.assign(this, { driverCardNo: cardNo, lastName: cardNo, firstName: '' });
      this.hasServerData = false;
      this.lastServerData = newDataSet();
    }
    this.currentActivity = activity;
    if (!this.hasEisData) this.isFirstRequest = false;
    this.hasEisData = true;
    this.isAwaitingCard = !cardNo;
    if (cardNo) this.beginActivity(activity, age);
    else {
      this.stopTimers();
      this.isAwaitingServer = false;
      this.hasServerData = false;
    }
    if (isChanged || !cardNo) this.changedEvent.dispatch();
  }

  /**
   * Begins a new activity. If the back-end has not answered since the last change, the time until now is added to the
   * previous activity.
   */
  private beginActivity(activity: number, age: number): void {
    this.stopTimer('recalculation');
    if (this.isAwaitingServer && this.hasServerData) this.recalculate(this.lastEstimate.currentActivity);
    this.isAwaitingServer = true;
    if (activity !== Activity.BREAK) this.lastEstimate.lastDrivingBreakPeriod = 0;
    if (this.hasServerData) this.recalculate(activity);
    if (age >= this.serverReqTimerPeriod) {
      this.request();
      return;
    }
    this.startRequestTimer(this.serverReqTimerPeriod - age);
    this.isAdviceDelayOver = false;
    this.startTimer('advice', this.adviceDelayTimerPeriod, () => {
      this.isAdviceDelayOver = true;
      this.changedEvent.dispatch();
    });
  }

  /**
   * Returns Unix seconds by the clock of the back-end or of the tachograph, because the device's clock may be wrong.
   */
  private getTachoTime(): number {
    if (this.isFollowingBackend()) return this.webService.getBackendTime(elapsedTime()).valueOf() / 1000;
    return (Date.now() - this.clockOffset) / 1000;
  }

  private recalculate(activity: number): void {
    const isWaiting = this.isAwaitingServer;
    const { lastEstimate, lastServerData: server, serverCalcBoundary: isServerCalculated } = this;
    if (!isWaiting && !isServerCalculated) {
      // Older answers of the back-end lack these three limits, so they continue from the last estimate. All other
      // values continue from the answer.
      const { availableDailyWorkPeriod, availableSectionDrivingPeriod, nextObligatoryBreakDuration } =
        lastEstimate;
      Object.assign(server, { availableDailyWorkPeriod, availableSectionDrivingPeriod });
      Object.assign(server, { nextObligatoryBreakDuration });
    }
    const from = isWaiting ? lastEstimate : server;
    const now = this.getTachoTime();
    const time = elapsedTime();
    const elapsed = (time - (isWaiting ? this.estimatedAt : this.serverDataAt)) / 1000;
    const values = estimate({
      from,
      server,
      activity,
      elapsed,
      now,
      isWaiting,
      isServerCalculated,
      excludeBreakFromWorkTime: this.excludeBreakFromWorkTime,
    });
    values.driverCardNo = this.driverCardNo;
    Object.assign(this, values);
    this.lastEstimate = { ...values, changeTime: from.changeTime + elapsed };
    this.estimatedAt = time;
    this.startTimer('recalculation', untilNextMinute(elapsed), () =>
      this.recalculate(this.lastEstimate.currentActivity),
    );
    this.changedEvent.dispatch();
  }

  private request(): void {
    const time = this.isFirstRequest ? undefined : this.workingSince.toISOString();
    const { useClassicWebRequest: isClassic, driverCardNo, currentActivity } = this;
    const name = isClassic ? 'getDriveTime' : 'getDriveTimeForQorE';
    this.backendQuestions[name](driverCardNo, currentActivity, time)
      .then((answer) => this.applyAnswer(answer, isClassic))
      .catch(() => this.report('getDriveTime', 'data request error'))
      .then(() => {
        if (this.isAwaitingServer) this.startRequestTimer();
      });
  }

  private applyAnswer(answer: Answer | null | undefined, isClassic: boolean): void {
    const older = isClassic ? answer : answer?.OldEstimatedDrivingTime;
    const record: Answer | null | undefined = older ?? answer?.EstimatedDrivingTime;
    const report = (text: string, ...values: LogValue[]) =>
      this.report('getDriveTime', `Srv response: ${text}`, ...values);
    if (!record) {
      report('no server data available');
      return;
    }
    const isStructured = !older;
    const requested = driverOf(this.driverCardNo);
    const received = driverOf(isStructured ? record.Driver?.CardNo : record.driver_card_no);
    if (!received) {
      report('No driver card number available', ['requested no', requested]);
      return;
    }
    if (received !== requested) {
      report(
        'wrong driver card number',
        ['requested drv card no', requested],
        ['recvd drv card no', received],
      );
      return;
    }
    const serverTime = readServerTime(record, isStructured);
    if (!this.isFirstRequest && !(serverTime >= this.workingSince.unix())) {
      const times: LogValue[] = [
        ['requested time', this.workingSince.toISOString()],
        ['srv time', serverTime ? moment.unix(serverTime).toISOString() : ''],
      ];
      report('server data outdated', ...times);
      return;
    }
    this.serverCalcBoundary = isStructured;
    readAnswer(this.lastServerData, record, isStructured);
    this.serverDataAt = elapsedTime() - (this.getTachoTime() - this.lastServerData.changeTime) * 1000;
    this.isAwaitingServer = false;
    this.isFirstRequest = false;
    this.hasServerData = true;
    report('new valid data available', ['requested no', requested]);
    this.recalculate(this.lastServerData.currentActivity);
  }

  /** @param level the result of `Bluetooth.isDravikConnected` */
  private onBoxState(level: number): void {
    if (this.isFollowingBackend()) return;
    if (level === IN_USE) this.suspend(false);
    else if (level < 1 && !this.isAwaitingCard) this.suspendLater();
  }

  /**
   * Compares the last activity from the back-end with the movement of the vehicle. If they contradict each other for a
   * while, the back-end seems to get no more data from the vehicle, so the values become uncertain.
   */
  private onDrivingState(state: number): void {
    if (!this.isFollowingBackend() || state === this.drivingState) return;
    this.drivingState = state;
    const [, activity] = this.eisData;
    if ((activity === Activity.DRIVE) === (state === 1)) this.suspend(false);
    else this.suspendLater();
  }

  private suspendLater(): void {
    if (this.isSuspended || this.timers.suspension) return;
    this.startTimer('suspension', this.suspendZkTimerPeriod, () => this.suspend(true));
  }

  private suspend(isSuspended: boolean): void {
    this.stopTimer('suspension');
    if (isSuspended === this.isSuspended) return;
    this.report(
      'suspendDriveTime',
      'set drive time suspend mode',
      ['suspend mode before', this.isSuspended],
      ['new suspend mode', isSuspended],
    );
    this.isSuspended = isSuspended;
    this.changedEvent.dispatch();
  }

  private startRequestTimer(seconds = this.serverReqTimerPeriod): void {
    if (this.enabled && this.serverReqTimerPeriod > 0)
      this.startTimer('request', seconds, () => this.request());
  }

  private startTimer(name: TimerName, seconds: number, callback: () => void): void {
    this.stopTimer(name);
    this.timers[name] = setTimeout(() => {
      delete this.timers[name];
      callback();
    }, seconds * 1000);
  }

  private stopTimer(name: TimerName): void {
    clearTimeout(this.timers[name]);
    delete this.timers[name];
  }

  private stopTimers(): void {
    for (const name of Object.keys(this.timers) as TimerName[]) this.stopTimer(name);
  }

  private report(functionName: string, text: string, ...values: LogValue[]): void {
    const { NORMAL } = ReportingLevel;
    this.reporting.report(NORMAL, 'drivetime', 'src/driveTime', functionName, text, values);
  }
}
