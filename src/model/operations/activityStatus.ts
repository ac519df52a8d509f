import { type DateTime, moment } from '../../core/date';
import { parseOr } from '../../core/json';
import { evaluateSetting } from '../../core/settingsExpression';
import type { Image } from '../data/image';
import type { TaskLevel } from '../data/taskLevel';
import type { Model } from '../model';
import type { Repository } from '../repository/repository';
import { RegistrationType } from '../utils/appConstants';
import type { Activity } from '../webservice/requests/activity';
import { SetActivityStatusTask } from '../webservice/task/wsqTaskSetActivityStatus';

export interface DriverPause extends Record<string, unknown> {
  startTime?: DateTime;
  estimatedEndTime?: DateTime;
  endTime?: DateTime;
}

interface ActivityOptions {
  /** Shown as running until another one of the same value begins. */
  asCurrent?: boolean;
  /** The back-end does not learn of it. */
  localOnly?: boolean;
}

/** Minutes for which the mileage of the vehicle's box counts as the present one. */
const MOST_TACHO_AGE = 15;

export function readDriverPause(text?: string): DriverPause | null {
  const stored = parseOr<Record<string, unknown> | null>(text, null);
  if (!stored) return null;
  const pause: DriverPause = { ...stored };
  for (const name of ['startTime', 'estimatedEndTime', 'endTime'] as const)
    if (stored[name]) pause[name] = moment(stored[name] as string);
  return pause;
}

/** What the driver and the vehicle do, and the small data that goes with it. */
export const activityStatus = {
  /** Adds mileage, registration and tour to an activity, and has it sent. Completes when it is stored. */
  async saveActivityStatus(
    given: Pick<Activity, 'value' | 'timestamp'> & Partial<Activity>,
    { asCurrent, localOnly }: ActivityOptions = {},
  ): Promise<void> {
    const activity = this._adjustActivity({
      text: '',
      mileage: this.calcMileageByUnit(this.getInitialMileage(), 'KM'),
      gpsTrackDistance: this.geoModule.getGpsTrackDistance(),
      registration: this.registration.getRegistration(),
      tourContextNo: this.getTourContextNo(),
      ...given,
    });
    if (!localOnly) await this.webserviceQueue.enqueue(SetActivityStatusTask.create(activity));
    if (localOnly || asCurrent || this._useActivityHistory)
      this.saveActivity({ ...activity }, asCurrent, this._useActivityHistory);
  },

  /** The settings may give another activity in its place. */
  _adjustActivity(activity: Activity): Activity {
    const expression = this.mdSettings.getSettings('activity.adjustActivity');
    if (!expression) return activity;
    const reader = {
      tags: 'application',
      module: 'model/model',
      functionName: 'saveActivityStatus',
      setting: 'adjustActivity',
    };
    const adjusted = evaluateSetting(expression, { self: this, activity }, reader);
    if (!adjusted) return activity;
    this._log('saveActivityStatus', 'activty adjusted', 'application', ['activity', adjusted]);
    return adjusted;
  },

  /** In kilometres: that of the vehicle's box while it is fresh, else the distance counted by position. */
  getInitialMileage(): number {
    const { truckInfoModule } = this;
    const tachoTime = truckInfoModule.getLastTachoTime();
    const isFresh =
      !!tachoTime?.isValid() &&
      truckInfoModule.isOfRegisteredVehicle() &&
      (moment().diff(tachoTime, 'minutes', true) <= MOST_TACHO_AGE ||
        truckInfoModule.getDravikType() === RegistrationType.DRAVIK_GPS);
    const metres = (isFresh && truckInfoModule.getLastMileage()) || this.geoModule.getPositionDistance();
    return Math.round(metres / 1000);
  },

  /** A value in kilometres comes back in metres, any other as it is. What is no number gives 0. */
  calcMileageByUnit(value?: number | string | null, unit = ''): number {
    const number = Number.parseFloat(String(value)) || 0;
    return unit.toUpperCase() === 'KM' ? number * 1000 : number;
  },

  getTransponderNo(): string | null {
    return this._transponderNo;
  },

  async setTransponderNo(no?: string | null): Promise<void> {
    this._transponderNo = no || null;
    await this._storeOrDelete('transponderNo', no);
    this.transponderNoChangedEvent.dispatch(this._transponderNo);
  },

  getUnfinishedTourAction(): Promise<string | undefined> {
    return this.loadPersistantData('unfinishedTourAction');
  },

  setUnfinishedTourAction(action?: string | null): Promise<void> {
    return this._storeOrDelete('unfinishedTourAction', action);
  },

  getActiveDriverPause(): DriverPause | null {
    return this.activeDriverPause;
  },

  async saveActiveDriverPause(pause: DriverPause | null): Promise<void> {
    this.activeDriverPause = pause;
    this.onActiveDriverPauseChangedEmitter.emit(pause);
    await this._storeOrDelete('driverPauseObj', pause && JSON.stringify(pause));
  },

  getStatusHistoryByIds(
    level: TaskLevel,
    taskRefIds: string | string[],
  ): ReturnType<Repository['getStatusHistoryByIds']> {
    return this._repository.getStatusHistoryByIds(level, taskRefIds);
  },

  getStatusHistory(level: TaskLevel, taskRefId: string): ReturnType<Repository['getStatusHistory']> {
    return this._repository.getStatusHistory(level, taskRefId);
  },

  getCompleteStatusHistory(
    level: TaskLevel,
    taskRefId: string,
  ): ReturnType<Repository['getCompleteStatusHistory']> {
    return this._repository.getCompleteStatusHistory(level, taskRefId);
  },

  loadImagesFromPool(): Promise<Image[]> {
    return this._repository.loadImagesFromPool();
  },

  deleteOldImagesFromPool(before: DateTime): Promise<void> {
    return this._repository.deleteOldImagesFromPool(before);
  },

  _storeOrDelete(name: string, text?: string | null): Promise<void> {
    return text ? this.savePersistantData(name, text) : this.deletePersistantData(name);
  },
} satisfies ThisType<Model>;
