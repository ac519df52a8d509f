import { evaluateExpression } from '../../core/codeBinder';
import { type DateTime, type Duration, moment } from '../../core/date';
import { readMeter } from '../../core/numbers';
import type { Address } from '../../model/data/address';
import type { KeyValuePairs } from '../../model/data/keyValuePairs';
import type { Process } from '../../model/data/task/process';
import { type Activity, idsOf } from '../../model/webservice/requests/activityRequest';
import type { BaseVm } from '../baseVm';
import { type Anonymous, readAnonymousNodes } from './anonymousNodes';
import { readSetting } from './readSetting';

interface Reference {
  Type: string;
  Reference: string;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

const isReference = (value: unknown): value is Reference =>
  isObject(value) && !!(value as Reference).Type && !!(value as Reference).Reference;

/** Returns the given time if it is a date-time of the date library, otherwise the present time. */
const toTime = (time?: unknown): DateTime => (moment.isMoment(time) ? time.clone() : moment());

/** Statuses of the driver, the vehicle and the trailer. They are completed here; the model stores and sends them. */
export const statuses = {
  /**
   * Saves an activity, unless its value is empty. Resolves when it is stored.
   *
   * @param processes the tours of the activity; if missing, the tours of the module
   * @param withTransactions also adds the stops of the module
   * @param asCurrent shows the activity as running until another one of the same value begins
   */
  async saveActivityStatus(
    value?: string,
    text?: string,
    remark?: string,
    processes?: readonly Process[] | null,
    anonymous?: Anonymous | null,
    verificationCode?: string,
    breakDuration?: Duration | null,
    timestamp?: DateTime,
    stopAddress?: Address | null,
    keyValuePairs?: KeyValuePairs | null,
    speedAboveThresholdList?: Activity['speedAboveThresholdList'],
    withTransactions?: boolean,
    asCurrent?: boolean,
  ): Promise<void> {
    if (!value) return;
    const { truckInfoModule } = this;
    // A module without `groupage` has no tours. `madeChildren` is checked first, because reading `groupage` would
    // create it.
    const held = this.madeChildren.groupage && this.groupage.data();
    const tours = processes ?? held?.pro() ?? [];
    const stops = (withTransactions && held?.tra()) || [];
    const activity = {
      value,
      text: text || '',
      timestamp: toTime(timestamp).toISOString(),
      remark,
      fuelConsumption: truckInfoModule.currentFuelConsumption(),
      gasConsumption: truckInfoModule.currentGasConsumption(),
      geoPos: this.geoModule.currentPosition(false, true),
      stopAddress,
      processIds: idsOf(tours),
      transactionIds: idsOf(stops),
      anonymous: anonymous ?? this.buildAnonymousNodeForActivity(value),
      verificationCode,
      durationList: breakDuration ? [{ recType: 'DRIVER_BREAKS', duration: breakDuration }] : undefined,
      keyValuePairs,
      speedAboveThresholdList,
      referenceElementList: this.buildReferenceNodeForActivity(value),
    };
    await this.model.activities.report(activity, { asCurrent });
  },

  /** Returns the data that the settings add to an activity, or null if there are none. */
  buildAnonymousNodeForActivity(status: string): Anonymous | null {
    const functionName = 'buildAnonymousNodeForItem (activityAddInfo)';
    const entries = Object.entries(this.mdSettings.getSettings('core.groupage.anonymousData') ?? {});
    const listFromConfig = readAnonymousNodes(
      entries.map(([name, entry]) => [name, entry?.activityAddInfo?.activity]),
      { self: this, status },
      {
        module: 'viewmodel/baseVm',
        functionNames: [functionName, functionName],
        places: ['activity ', 'activity  '],
      },
    );
    return Object.keys(listFromConfig).length > 0 ? { listFromConfig } : null;
  },

  /**
   * Returns the references that the settings add to an activity. Returns null if there are none, or if one is invalid.
   */
  buildReferenceNodeForActivity(status: string): Reference[] | null {
    const expression = this.mdSettings.getSettings('activity.activityReferenceList');
    if (!expression) return null;
    const functionName = 'buildReferenceNodeForActivity';
    const references: unknown = readSetting(
      functionName,
      () => evaluateExpression(expression, { self: this, status }),
      (message) => `activityReferenceList (Syntax): ${message})`,
    );
    if (!Array.isArray(references) || references.length === 0) return null;
    const check = () => {
      if (!references.every(isReference)) throw new Error(JSON.stringify(references));
      return references;
    };
    const describe = (list: string) => `activityReferenceList (No valid ObjectArray): ( ${list})`;
    return readSetting(functionName, check, describe) ?? null;
  },

  /** @param mileage if missing, the mileage from the vehicle's box is used */
  saveVehicleStatus(
    value: string,
    dateTime?: DateTime,
    mileage?: number | string,
    keyValuePairs?: KeyValuePairs,
  ): Promise<void> {
    const { truckInfoModule } = this;
    return this.model.reportVehicle({
      value,
      datetime: toTime(dateTime),
      mileage: readMeter(mileage) || truckInfoModule.currentMileage(),
      fuelConsumption: truckInfoModule.currentFuelConsumption(),
      gasConsumption: truckInfoModule.currentGasConsumption(),
      geoPos: this.geoModule.currentPosition(false, true),
      keyValuePairs,
    });
  },

  saveTrailerStatus(value: string, dateTime?: DateTime, keyValuePairs?: KeyValuePairs): Promise<void> {
    return this.model.reportVehicle({
      value,
      datetime: toTime(dateTime),
      geoPos: this.geoModule.currentPosition(false, true),
      keyValuePairs,
      trailer: true,
    });
  },
} satisfies ThisType<BaseVm>;
