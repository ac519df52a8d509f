import { evaluateExpression } from '../../core/codeBinder';
import { type DateTime, type Duration, moment } from '../../core/date';
import type { Address } from '../../model/data/address';
import type { KeyValuePairs } from '../../model/data/keyValuePairs';
import type { Activity } from '../../model/webservice/requests/activity';
import type { BaseVm } from '../baseVm';
import { readSetting } from './readSetting';

/** Data that the settings add to a status. */
interface Anonymous extends Record<string, unknown> {
  listFromConfig: Record<string, object>;
}

interface Reference {
  Type: string;
  Reference: string;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

const isReference = (value: unknown): value is Reference =>
  isObject(value) && !!(value as Reference).Type && !!(value as Reference).Reference;

/** Only date-times of the date library count; whatever else is given means now. */
const toTime = (time?: unknown): DateTime => (moment.isMoment(time) ? time.clone() : moment());

/** What the driver, the vehicle and the trailer do: completed here, stored and sent by the model. */
export const statuses = {
  /**
   * Completes when the activity is stored. An empty value is no activity.
   *
   * Expressions can also name the tours and stops that the activity belongs to. This edition has none.
   *
   * @param asCurrent it counts as running until another one of the same value begins
   */
  async saveActivityStatus(
    value?: string,
    text?: string,
    remark?: string,
    _processes?: unknown,
    anonymous?: Anonymous | null,
    verificationCode?: string,
    breakDuration?: Duration | null,
    timestamp?: DateTime,
    stopAddress?: Address | null,
    keyValuePairs?: KeyValuePairs | null,
    speedAboveThresholdList?: Activity['speedAboveThresholdList'],
    _withTransactions?: boolean,
    asCurrent?: boolean,
  ): Promise<void> {
    if (!value) return;
    const { truckInfoModule } = this;
    const activity = {
      value,
      text: text || '',
      timestamp: toTime(timestamp).toISOString(),
      remark,
      fuelConsumption: truckInfoModule.currentFuelConsumption(),
      gasConsumption: truckInfoModule.currentGasConsumption(),
      geoPos: this.geoModule.currentPosition(false, true),
      stopAddress,
      anonymous: anonymous ?? this.buildAnonymousNodeForActivity(value),
      verificationCode,
      durationList: breakDuration ? [{ recType: 'DRIVER_BREAKS', duration: breakDuration }] : undefined,
      keyValuePairs,
      speedAboveThresholdList,
      referenceElementList: this.buildReferenceNodeForActivity(value),
    };
    await this.model.saveActivityStatus(activity, { asCurrent });
  },

  /** Null when the settings add nothing. */
  buildAnonymousNodeForActivity(status: string): Anonymous | null {
    const functionName = 'buildAnonymousNodeForItem (activityAddInfo)';
    const listFromConfig: Anonymous['listFromConfig'] = {};
    const entries = this.mdSettings.getSettings('core.groupage.anonymousData') ?? {};
    for (const [key, entry] of Object.entries(entries)) {
      const expression = entry?.activityAddInfo?.activity;
      if (!expression) continue;
      const value: unknown = readSetting(
        functionName,
        () => evaluateExpression(expression, { self: this, status }),
        (message) => `Function: ${key} - activity (${message})`,
      );
      const node: unknown =
        value && !isObject(value)
          ? readSetting(
              functionName,
              () => JSON.parse(String(value)),
              (message) => `Parse: ${key} - activity  (${message})`,
            )
          : value;
      if (isObject(node)) listFromConfig[key] = node;
    }
    return Object.keys(listFromConfig).length > 0 ? { listFromConfig } : null;
  },

  /** What the settings say that the activity refers to, or null. One broken reference spoils them all. */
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

  /** @param mileage that of the vehicle's box when none was typed */
  saveVehicleStatus(
    value: string,
    dateTime?: DateTime,
    mileage?: number | string,
    keyValuePairs?: KeyValuePairs,
  ): Promise<void> {
    const { truckInfoModule } = this;
    return this.model.saveVehicleStatus({
      value,
      datetime: toTime(dateTime),
      mileage: Number.parseFloat(String(mileage)) || truckInfoModule.currentMileage(),
      fuelConsumption: truckInfoModule.currentFuelConsumption(),
      gasConsumption: truckInfoModule.currentGasConsumption(),
      geoPos: this.geoModule.currentPosition(false, true),
      keyValuePairs,
    });
  },

  saveTrailerStatus(value: string, dateTime?: DateTime, keyValuePairs?: KeyValuePairs): Promise<void> {
    return this.model.saveVehicleStatus({
      value,
      datetime: toTime(dateTime),
      geoPos: this.geoModule.currentPosition(false, true),
      keyValuePairs,
      trailer: true,
    });
  },
} satisfies ThisType<BaseVm>;
