import { Model } from '../../contracts/model';
import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { TypedEventEmitter } from '../../core/events';
import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import { readMeter } from '../../core/numbers';
import { evaluateSetting } from '../../core/settingsExpression';
import { Signal } from '../../core/signal';
import { MdSettings } from '../../masterData/mdSettings';
import { TruckInfoModule } from '../box/truckInfoModule';
import type { Address } from '../data/address';
import type { GeoPosition } from '../data/geoPosition';
import type { Process } from '../data/task/process';
import type { Transaction } from '../data/task/transaction';
import { logModel } from '../modelLog';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { StoredTexts } from '../storedTexts';
import { TourState } from '../tourData/tourState';
import { TrainingState } from '../trainingState';
import { RegistrationType } from '../utils/appConstants';
import { type Activity, idsOf } from '../webservice/requests/activityRequest';
import { SetActivityStatusTask } from '../webservice/task/wsqTaskSetActivityStatus';

/** An activity of the driver or the vehicle: its code, and its time in ISO 8601. */
export interface ActivityRecord extends Record<string, unknown> {
  value: string;
  timestamp: string;
}

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value));

export interface DriverPause extends Record<string, unknown> {
  startTime?: DateTime;
  estimatedEndTime?: DateTime;
  endTime?: DateTime;
}

interface ActivityOptions {
  /** Shows the activity as running, until another one with the same code begins. */
  asCurrent?: boolean;
  /** Does not send the activity to the back-end. */
  localOnly?: boolean;
}

/** A mileage from the box is used as the present mileage for this many minutes. */
const MAX_TACHO_AGE = 15;

function readDriverPause(text?: string): DriverPause | null {
  const stored = parseOr<Record<string, unknown> | null>(text, null);
  if (!stored) return null;
  const pause: DriverPause = { ...stored };
  for (const name of ['startTime', 'estimatedEndTime', 'endTime'] as const)
    if (stored[name]) pause[name] = moment(stored[name] as string);
  return pause;
}

/**
 * Stores and sends the activities of driver and vehicle. Also stores the driver's pause, the transponder and an
 * unfinished action of the tour.
 */
@Service()
export class Activities {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => TourState) private readonly tourState!: TourState;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => TruckInfoModule) private readonly truckInfoModule!: TruckInfoModule;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;

  readonly transponderNoChangedEvent = new Signal<[no: string | null]>();
  readonly activitiesDataChangeEvent = new Signal();
  readonly onActiveDriverPauseChangedEmitter = new TypedEventEmitter<DriverPause | null>();
  readonly onActiveDriverPauseChanged = this.onActiveDriverPauseChangedEmitter.event;
  private transponderNo: string | null = null;
  activeDriverPause: DriverPause | null = null;
  private activities: ActivityRecord[] = [];
  private activityHistory: ActivityRecord[] = [];
  private useActivityHistory = false;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe('transponderNo', (text) => {
      this.transponderNo = text || null;
    });
    this.texts.subscribe('activities', (text) => {
      this.activities = parseOr<ActivityRecord[]>(text, []);
    });
    this.texts.subscribe('driverPauseObj', (text) => {
      this.activeDriverPause = readDriverPause(text);
    });
    this.trainingState.practiceEndedEvent.add(() => {
      this.readActivityHistory(true);
      this.transponderNoChangedEvent.dispatch(this.transponderNo);
      this.activitiesDataChangeEvent.dispatch();
      this.onActiveDriverPauseChangedEmitter.emit(this.activeDriverPause);
    });
  }

  getActivities(): ActivityRecord[] {
    return copy(this.activities);
  }

  getActivityHistory(): ActivityRecord[] {
    return copy(this.activityHistory);
  }

  /** @param asCurrent replaces the running activity with the same code */
  saveActivity(activity: ActivityRecord, asCurrent?: boolean, toHistory?: boolean): void {
    if (asCurrent) {
      this.activities = [...this.activities.filter(({ value }) => value !== activity.value), activity];
      this.storeActivities().catch(ignoreError);
    }
    if (toHistory) {
      this.activityHistory = [...this.activityHistory, activity];
      this.storeActivityHistory().catch(ignoreError);
    }
    this.activitiesDataChangeEvent.dispatch();
  }

  async deleteActivity(value: string): Promise<void> {
    const others = this.activities.filter((activity) => activity.value !== value);
    if (others.length === this.activities.length) return;
    this.activities = others;
    this.activitiesDataChangeEvent.dispatch();
    await this.storeActivities();
  }

  /**
   * Deletes entries that are older than `minutes`. Checks all entries, because they are not in the order of their times
   * if the clock was wrong.
   */
  async deleteActivityHistoryEntry(minutes: number): Promise<void> {
    const isYoung = ({ timestamp }: ActivityRecord) => moment().diff(timestamp, 'minutes', true) <= minutes;
    const kept = this.activityHistory.filter(isYoung);
    if (kept.length === this.activityHistory.length) return;
    this.activityHistory = kept;
    this.activitiesDataChangeEvent.dispatch();
    await this.storeActivityHistory();
  }

  /**
   * Reads the stored history, if the settings switch the history on. It then stays on until the next start.
   *
   * @param isAnew first forgets the history that was read before
   */
  readActivityHistory(isAnew = false): void {
    if (isAnew) {
      this.useActivityHistory = false;
      this.activityHistory = [];
    }
    if (this.useActivityHistory || !this.mdSettings.getSettings('activityHistory.enable')) return;
    this.useActivityHistory = true;
    this.texts
      .load('activityHistory')
      .then((text) => {
        this.activityHistory = [...parseOr<ActivityRecord[]>(text, []), ...this.activityHistory];
      })
      .catch(ignoreError);
  }

  private storeActivities(): Promise<void> {
    return this.texts.save('activities', JSON.stringify(this.activities));
  }

  private storeActivityHistory(): Promise<void> {
    return this.texts.save('activityHistory', JSON.stringify(this.activityHistory));
  }

  /**
   * Reports an activity, see `report`. Expressions of the settings call this with positional arguments. Only the code
   * is needed.
   */
  saveActivityStatus(
    value: string,
    text?: string,
    time: DateTime = moment(),
    remark?: string,
    fuelConsumption?: number | null,
    gasConsumption?: number | null,
    geoPos?: GeoPosition | null,
    stopAddress?: Address | null,
    processes?: readonly Process[] | null,
    anonymous?: Activity['anonymous'],
    verificationCode?: string,
    durationList?: Activity['durationList'],
    keyValuePairs?: Activity['keyValuePairs'],
    transactions?: readonly Transaction[] | null,
    speedAboveThresholdList?: Activity['speedAboveThresholdList'],
    referenceElementList?: Activity['referenceElementList'],
    asCurrent?: boolean,
    localOnly?: boolean,
  ): Promise<void> {
    const activity = {
      value,
      text: text || '',
      timestamp: time.toISOString(),
      remark,
      fuelConsumption,
      gasConsumption,
      geoPos,
      stopAddress,
      processIds: idsOf(processes),
      transactionIds: idsOf(transactions),
      anonymous,
      verificationCode,
      durationList,
      keyValuePairs,
      speedAboveThresholdList,
      referenceElementList,
    };
    return this.report(activity, { asCurrent, localOnly });
  }

  /** Adds mileage, registration and tour to an activity, and sends it. Resolves when it is stored. */
  async report(
    given: Pick<Activity, 'value' | 'timestamp'> & Partial<Activity>,
    { asCurrent, localOnly }: ActivityOptions = {},
  ): Promise<void> {
    const activity = this.adjustActivity({
      text: '',
      mileage: this.calcMileageByUnit(this.getInitialMileage(), 'KM'),
      gpsTrackDistance: this.geoModule.getGpsTrackDistance(),
      registration: this.registration.getRegistration(),
      tourContextNo: this.tourState.getTourContextNo(),
      ...given,
    });
    if (!localOnly) await this.webserviceQueue.enqueue(SetActivityStatusTask.create(activity));
    if (localOnly || asCurrent || this.useActivityHistory)
      this.saveActivity({ ...activity }, asCurrent, this.useActivityHistory);
  }

  /** Returns the activity, or the one with which an expression of the settings replaces it. */
  private adjustActivity(activity: Activity): Activity {
    const expression = this.mdSettings.getSettings('activity.adjustActivity');
    if (!expression) return activity;
    const reader = {
      tags: 'application',
      module: 'model/model',
      functionName: 'saveActivityStatus',
      setting: 'adjustActivity',
    };
    const adjusted = evaluateSetting(expression, { self: Container.get(Model), activity }, reader);
    // An expression that assigns a value has changed the activity itself, and returns only that value.
    if (!adjusted?.registration) return activity;
    logModel('saveActivityStatus', 'activty adjusted', 'application', ['activity', adjusted]);
    return adjusted;
  }

  /** Returns kilometres: the mileage from the box if it is recent, else the distance that was measured by position. */
  getInitialMileage(): number {
    const { truckInfoModule } = this;
    const tachoTime = truckInfoModule.getLastTachoTime();
    const isFresh =
      !!tachoTime?.isValid() &&
      truckInfoModule.isOfRegisteredVehicle() &&
      (moment().diff(tachoTime, 'minutes', true) <= MAX_TACHO_AGE ||
        truckInfoModule.getDravikType() === RegistrationType.DRAVIK_GPS);
    const metres = (isFresh && truckInfoModule.getLastMileage()) || this.geoModule.getPositionDistance();
    return Math.round(metres / 1000);
  }

  /** Converts kilometres to metres. Returns values in other units unchanged, and 0 if the value is no number. */
  calcMileageByUnit(value?: number | string | null, unit = ''): number {
    const number = readMeter(value) || 0;
    return unit.toUpperCase() === 'KM' ? number * 1000 : number;
  }

  getTransponderNo(): string | null {
    return this.transponderNo;
  }

  async setTransponderNo(no?: string | null): Promise<void> {
    this.transponderNo = no || null;
    await this.texts.save('transponderNo', this.transponderNo);
    this.transponderNoChangedEvent.dispatch(this.transponderNo);
  }

  getUnfinishedTourAction(): Promise<string | undefined> {
    return this.texts.load('unfinishedTourAction');
  }

  setUnfinishedTourAction(action?: string | null): Promise<void> {
    return this.texts.save('unfinishedTourAction', action || null);
  }

  getActiveDriverPause(): DriverPause | null {
    return this.activeDriverPause;
  }

  async saveActiveDriverPause(pause: DriverPause | null): Promise<void> {
    this.activeDriverPause = pause;
    // Begins to store the pause before the listeners are called, because a listener may throw an error.
    const storing = this.texts.save('driverPauseObj', pause && JSON.stringify(pause));
    this.onActiveDriverPauseChangedEmitter.emit(pause);
    await storing;
  }
}
