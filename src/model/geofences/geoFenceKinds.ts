/*
 * Describes four kinds of geofences as plain objects, so that callers can treat them alike. Each
 * object names its settings, its application, the states that count as inside, and how to read and
 * write its flag. The flags themselves live in the model that is passed in; the objects hold
 * nothing that changes. The model's setters differ in their parameters, which `setFlag` hides
 * behind one signature.
 */
import type { DateTime } from '../../core/date';
import type { GeoPosition } from '../data/geoPosition';
import type { Transaction } from '../data/task/transaction';
import type { DeferredUpdate, UpdateLockType } from '../tourData/updateLocks';
import { GeoFenceApplication, GeoFenceState } from './geoFenceEntry';

type Stops = readonly Transaction[] | null;

/** The members of the model that the monitor uses. */
export interface GeoFenceModel {
  getInsideTourGeofence(): boolean;
  getInsideStopGeofence(): boolean;
  getInsideDepotGeofence(): boolean;
  getInsideVehicleGeofence(): boolean;
  setInsideTourGeofence(inside: boolean, stops: Stops, initial?: boolean): unknown;
  setInsideStopGeofence(inside: boolean, stops: Stops, initial?: boolean): unknown;
  setInsideDepotGeofence(inside: boolean, initial?: boolean): unknown;
  setInsideVehicleGeofence(inside: boolean, initial?: boolean): unknown;
  checkTransactionsInUse(taskRefIds: readonly string[]): boolean;
  executeWithinUpdateLock(update: DeferredUpdate, keepAll: boolean): void;
  getActiveUpdateLock(): UpdateLockType;
  getTourState(): number;
  isWorkflowActive(name: string): boolean;
  saveActivityStatus(
    value: string,
    text?: string,
    time?: DateTime,
    remark?: string,
    fuelConsumption?: null,
    gasConsumption?: null,
    geoPos?: GeoPosition,
  ): Promise<unknown>;
}

export interface GeoFenceKind {
  /** The name of the kind in the settings. */
  name: 'tour' | 'stop' | 'depot' | 'vehicle';
  application: GeoFenceApplication;
  /** The state until the first check has found out where the vehicle is. */
  init?: GeoFenceState;
  /**
   * States that are missing here count as not inside, including the initial one.
   */
  inside: readonly GeoFenceState[];
  /** Whether the model has noted that the vehicle is inside a geofence of this kind. */
  isFlagSet(model: GeoFenceModel): boolean;
  /**
   * `stops` matters only to the kinds whose setter takes it; the others drop it.
   */
  setFlag(model: GeoFenceModel, isInside: boolean, stops: Stops, initial?: boolean): unknown;
}

/**
 * Without `init`, no state of an entry can match it. `STATE_OUTSIDE_DELAYED` is not listed as
 * inside, although the driver still works on the stops then.
 */
export const tourKind: GeoFenceKind = {
  name: 'tour',
  application: GeoFenceApplication.APP_AUTOGROUPAGE,
  inside: [
    GeoFenceState.STATE_INSIDE_PAUSE,
    GeoFenceState.STATE_INSIDE_VEHICLE_STOP,
    GeoFenceState.STATE_INSIDE,
  ],
  isFlagSet: (model) => model.getInsideTourGeofence(),
  // The rest parameter passes the arguments on in the same order, because this setter has the same
  // parameters after the model.
  setFlag: (model, ...flag) => model.setInsideTourGeofence(...flag),
};

export const stopKind: GeoFenceKind = {
  name: 'stop',
  application: GeoFenceApplication.APP_STOP,
  init: GeoFenceState.STATE_INIT_STOP,
  inside: [GeoFenceState.STATE_INSIDE_STOP],
  isFlagSet: (model) => model.getInsideStopGeofence(),
  setFlag: (model, ...flag) => model.setInsideStopGeofence(...flag),
};

export const depotKind: GeoFenceKind = {
  name: 'depot',
  application: GeoFenceApplication.APP_DEPOT,
  init: GeoFenceState.STATE_INIT_DEPOT,
  inside: [GeoFenceState.STATE_INSIDE_DEPOT],
  isFlagSet: (model) => model.getInsideDepotGeofence(),
  // The depot's setter takes no stops. Passing all arguments on would put the stops in the place
  // of `initial`.
  setFlag: (model, isInside, _stops, initial) => model.setInsideDepotGeofence(isInside, initial),
};

export const vehicleKind: GeoFenceKind = {
  name: 'vehicle',
  application: GeoFenceApplication.APP_VEHICLE,
  init: GeoFenceState.STATE_INIT_VEHICLE,
  inside: [GeoFenceState.STATE_INSIDE_VEHICLE],
  isFlagSet: (model) => model.getInsideVehicleGeofence(),
  // As for the depot, `initial` moves up to the second place.
  setFlag: (model, isInside, _stops, initial) => model.setInsideVehicleGeofence(isInside, initial),
};

/** All kinds, in the order in which they are checked. */
export const geoFenceKinds = [tourKind, stopKind, depotKind, vehicleKind];
