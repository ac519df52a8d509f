import type { Transaction } from '../data/task/transaction';
import type { GeoFenceKind } from '../geofences/geoFenceKinds';
import type { Model } from '../model';

type Stops = readonly Transaction[] | null;

/** Whether the vehicle is inside a geofence, as screens and activities ask for it. */
export const geofenceFlags = {
  /** @param initial the vehicle was there before anybody looked: other geofences of the kind may have said so */
  setInsideDepotGeofence(inside: boolean, initial?: boolean): boolean {
    return this._setInsideGeofence('depot', inside, initial);
  },

  setInsideVehicleGeofence(inside: boolean, initial?: boolean): boolean {
    return this._setInsideGeofence('vehicle', inside, initial);
  },

  /** @param stops of the geofence that was entered */
  setInsideStopGeofence(inside: boolean, stops: Stops, initial?: boolean): boolean {
    return this._setInsideGeofence('stop', inside, initial, stops ?? []);
  },

  setInsideTourGeofence(inside: boolean, stops: Stops, initial?: boolean): boolean {
    return this._setInsideGeofence('tour', inside, initial, stops ?? []);
  },

  getInsideDepotGeofence(): boolean {
    return this._insideGeofence.depot;
  },

  getInsideVehicleGeofence(): boolean {
    return this._insideGeofence.vehicle;
  },

  getInsideStopGeofence(): boolean {
    return this._insideGeofence.stop;
  },

  getInsideTourGeofence(): boolean {
    return this._insideGeofence.tour;
  },

  /** The stops of the geofence that was entered last. */
  getGeofenceTraMatchCon(): readonly Transaction[] {
    return this._geofenceTraMatchCon;
  },

  _setInsideGeofence(
    kind: GeoFenceKind['name'],
    inside: boolean,
    initial?: boolean,
    stops?: readonly Transaction[],
  ): boolean {
    if (!initial || !this._insideGeofence[kind]) {
      this._insideGeofence[kind] = inside;
      if (stops) this._geofenceTraMatchCon = stops;
    }
    this.geofenceStateChangedEvent.dispatch();
    return this._insideGeofence[kind];
  },
} satisfies ThisType<Model>;
