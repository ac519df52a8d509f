/*
 * Builds the request that reports one activity to the back-end. activityRequest puts value, text
 * and time at the top and leaves the rest to hostActivityInfo, which combines the results of the
 * helpers for origin, position, vehicle, device and tasks. Optional members pass through one of
 * three filters, so that absent data does not appear in the request.
 */
import { type DateTime, type Duration, moment } from '../../../core/date';
import { isNotEmpty, isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Address } from '../../data/address';
import type { GeoPosition } from '../../data/geoPosition';
import type { KeyValuePairs } from '../../data/keyValuePairs';
import type { Registration } from '../../data/registrationRecord';
import { hostDeviceMovement } from './deviceMovement';
import { hostGeoposition } from './geoposition';
import { hostAnonymous } from './hostAnonymous';
import { hostKeyValuePairs } from './hostKeyValuePairs';
import { hostOrigin } from './hostOrigin';
import type { RequestContext } from './requestContext';
import { hostVehicleMovement } from './vehicleMovement';

interface TaskIds {
  taskRefId: string;
  refId: string;
}

/** Returns the ids by which an activity names its tasks, or undefined if it has none. */
export const idsOf = (tasks?: readonly TaskIds[] | null): TaskIds[] | undefined =>
  tasks?.length ? Array.from(tasks, ({ taskRefId, refId }) => ({ taskRefId, refId })) : undefined;

/** An activity that the driver has begun. An expression of the settings may replace it before it is sent. */
export interface Activity {
  value: string;
  text: string;
  /** ISO 8601. */
  timestamp: string;
  /**
   * Supplies the origin as well as the vehicle and the device of the request.
   */
  registration: Registration;
  remark?: string;
  /**
   * Mileage, consumptions and distance are not read in this module. The whole activity is handed
   * to hostVehicleMovement and hostDeviceMovement.
   */
  mileage?: number | null;
  fuelConsumption?: number | null;
  gasConsumption?: number | null;
  geoPos?: GeoPosition | null;
  gpsTrackDistance?: number | null;
  stopAddress?: Address | null;
  tourContextNo?: unknown;
  /**
   * Sent as ProcessElementList, and transactionIds as TransactionElementList, both by way of
   * hostTasks.
   */
  processIds?: readonly TaskIds[] | null;
  transactionIds?: readonly TaskIds[] | null;
  /**
   * Serialized by key in the group "AnonymousStatus". The entries under "listFromConfig" are taken
   * over as they are.
   */
  anonymous?: Record<string, unknown> | null;
  /** In the form of the back-end. */
  referenceElementList?: unknown;
  verificationCode?: string;
  /**
   * Entries without a valid duration are skipped when the request is built.
   */
  durationList?: readonly { recType: string; duration: Duration }[];
  keyValuePairs?: KeyValuePairs | null;
  /**
   * Periods with their mileage at both ends. The times must be DateTime objects here, since
   * toISOString is called on them without a check.
   */
  speedAboveThresholdList?: readonly {
    startTime: DateTime;
    startMileage: number;
    endTime: DateTime;
    endMileage: number;
  }[];
}

/**
 * Returns the ids of the tasks. `_TaskRefId` is not sent: the queue uses it to look up the back-end's ids before
 * sending.
 */
const hostTasks = (tasks?: readonly TaskIds[] | null): HostRecord[] | undefined =>
  tasks?.map(({ refId, taskRefId }) => ({ RefId: refId, TaskId: taskRefId, _TaskRefId: taskRefId }));

/**
 * A missing or empty list gives null, but a list with nothing except invalid durations gives an
 * empty array. A duration of 90 minutes is sent as "PT1H30M".
 */
function hostDurations(durations: Activity['durationList']): HostRecord[] | null {
  if (!durations?.length) return null;
  return durations
    .filter(({ duration }) => moment.isDuration(duration) && duration.isValid())
    .map(({ recType, duration }) => ({ RecType: recType, Value: duration.toISOString() }));
}

/**
 * The three groups differ in the test that a value must pass to be sent. Moving a member to
 * another group can therefore change what happens to an empty text, a zero or an empty list.
 * Origin stands outside of them and is part of every request.
 */
const hostActivityInfo = (activity: Activity, context: RequestContext): HostRecord => ({
  Origin: hostOrigin(activity.registration, context),
  ...keep(isTruthy, {
    Geoposition: activity.geoPos && hostGeoposition(activity.geoPos),
    Vehicle: hostVehicleMovement(activity, activity.registration.vehicle),
    Device: hostDeviceMovement(activity, activity.registration, context),
    Remark: activity.remark,
    StopAddress: context.serializer.serialize(activity.stopAddress, 'Address'),
    ContextNo: activity.tourContextNo,
    Anonymous: hostAnonymous(activity.anonymous, 'AnonymousStatus', context),
    VerificationCode: activity.verificationCode,
  }),
  ...keep(isPresent, {
    TransactionElementList: hostTasks(activity.transactionIds),
    ProcessElementList: hostTasks(activity.processIds),
    ReferenceElementList: activity.referenceElementList,
    DurationList: hostDurations(activity.durationList),
  }),
  ...keep(isNotEmpty, {
    SpeedAboveThresholdList: activity.speedAboveThresholdList?.map((period) => ({
      FromTime: period.startTime.toISOString(),
      FromMileage: period.startMileage,
      ToTime: period.endTime.toISOString(),
      ToMileage: period.endMileage,
    })),
    KeyValuePairs: hostKeyValuePairs(activity.keyValuePairs),
  }),
});

/**
 * The back-end takes a list, which contains exactly one activity here. The timestamp is already a
 * text and is passed on unchanged.
 */
export const activityRequest = (activity: Activity, context: RequestContext): { Reqdata: HostRecord } => ({
  Reqdata: {
    Activities: [
      {
        Value: activity.value,
        Text: activity.text,
        DateTime: activity.timestamp,
        AddInfo: hostActivityInfo(activity, context),
      },
    ],
  },
});
