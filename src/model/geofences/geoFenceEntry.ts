import { type DateTime, moment } from '../../core/date';
import { isTruthy } from '../../core/fields';
import type { LongTimer } from '../../core/longTimer';
import type { GeoFence } from '../data/geoFence';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Transaction } from '../data/task/transaction';

/** The kind of place that a geofence belongs to. Settings use these numbers and those of `GeoFenceState`. */
export enum GeoFenceApplication {
  APP_UNKNOWN = 0,
  /** Stops of the tour that share an address. */
  APP_AUTOGROUPAGE = 1,
  APP_DEPOT = 2,
  APP_VEHICLE = 3,
  /** Further geofences from the plan of a stop. */
  APP_STOP = 4,
  APP_ADDRESS = 5,
}

export enum GeoFenceState {
  STATE_OUTSIDE_START = 0,
  STATE_INSIDE_PAUSE = 1,
  STATE_INSIDE_VEHICLE_STOP = 2,
  STATE_INSIDE = 3,
  /** The vehicle has left, but the driver still works on the stops. */
  STATE_OUTSIDE_DELAYED = 4,
  STATE_OUTSIDE_END = 5,
  STATE_INIT_DEPOT = 100,
  STATE_INSIDE_DEPOT = 101,
  STATE_OUTSIDE_DEPOT = 102,
  STATE_INIT_VEHICLE = 200,
  STATE_INSIDE_VEHICLE = 201,
  STATE_OUTSIDE_VEHICLE = 202,
  STATE_INIT_STOP = 400,
  STATE_INSIDE_STOP = 401,
  STATE_OUTSIDE_STOP = 402,
}

/** Returns the ids of the stops, and the ids that all versions of these stops share. */
export function idsOf({ taskIdList, transactions }: Pick<GeoFenceTableEntry, 'taskIdList' | 'transactions'>) {
  const stops = transactions.filter(({ taskRefId }) => taskIdList.includes(taskRefId));
  return [...taskIdList, ...stops.map(({ taskGroupId }) => taskGroupId).filter(isTruthy)];
}

/** One geofence that is watched. */
export class GeoFenceTableEntry {
  arrivalPauseTimer: LongTimer | null = null;
  /** The `taskRefId`s of the stops. */
  taskIdList: string[] = [];
  transactions: Transaction[] = [];
  /**
   * The order state that was last reported for one of the stops. After an update of the tour, the lowest order state of
   * the stops.
   */
  orderState = 0;
  addressMatchcode = '';
  /** Stops whose arrival has been reported, by the driver or by the monitor. */
  readonly arrived = new Set<string>();
  /** Stops that the driver has finished, or whose departure is confirmed. */
  readonly departed = new Set<string>();
  /** How many checks in a row found the vehicle inside, outside, or too fast. */
  numberOfPeriodsInside = 0;
  numberOfPeriodsOutside = 0;
  numberOfPeriodsTooFast = 0;
  /**
   * The same as `numberOfPeriodsOutside`, but also counted in states in which no departure is detected. It decides
   * whether the model still counts the vehicle as inside.
   */
  numberOfPeriodsAway = 0;
  /**
   * When the vehicle was last seen outside the geofence, or at another stop that it has to leave first. Halts before
   * this time do not count as an arrival. At first, this is the time when the entry was made.
   */
  outsideTime = moment();
  /** When the vehicle arrived. Null if it was never seen there, even if the driver has reported an arrival. */
  enterTime: DateTime | null = null;
  leaveTime: DateTime | null = null;
  /** The tour data of the stops, for expressions. */
  dataSet?: GroupageSet;

  constructor(
    readonly application: GeoFenceApplication,
    public state: GeoFenceState,
    public geoFence: GeoFence,
  ) {}

  /** Whether the arrivals at all stops have been reported. */
  get arrivalStatusAlreadySent(): boolean {
    return this.taskIdList.length > 0 && this.taskIdList.every((id) => this.arrived.has(id));
  }
}
