import { Container, Service } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import type { Transaction } from '../data/task/transaction';
import type { GeoFenceKind } from './geoFenceKinds';

type Stops = readonly Transaction[] | null;

/** Knows whether the vehicle is inside a geofence, for screens and activities. */
@Service()
export class GeofenceFlags {
  readonly geofenceStateChangedEvent = new Signal();
  private readonly insideGeofence = { tour: false, stop: false, depot: false, vehicle: false };
  private geofenceTraMatchCon: readonly Transaction[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * @param initial whether this is the first check of a geofence. If the vehicle is already inside another one of this
   * kind, the flag then stays as it is.
   */
  setInsideDepotGeofence(inside: boolean, initial?: boolean): boolean {
    return this.setInsideGeofence('depot', inside, initial);
  }

  setInsideVehicleGeofence(inside: boolean, initial?: boolean): boolean {
    return this.setInsideGeofence('vehicle', inside, initial);
  }

  /** @param stops the stops of the geofence that was entered */
  setInsideStopGeofence(inside: boolean, stops: Stops, initial?: boolean): boolean {
    return this.setInsideGeofence('stop', inside, initial, stops ?? []);
  }

  setInsideTourGeofence(inside: boolean, stops: Stops, initial?: boolean): boolean {
    return this.setInsideGeofence('tour', inside, initial, stops ?? []);
  }

  getInsideDepotGeofence(): boolean {
    return this.insideGeofence.depot;
  }

  getInsideVehicleGeofence(): boolean {
    return this.insideGeofence.vehicle;
  }

  getInsideStopGeofence(): boolean {
    return this.insideGeofence.stop;
  }

  getInsideTourGeofence(): boolean {
    return this.insideGeofence.tour;
  }

  /** Returns the stops of the geofence that was entered last, or an empty list if one was left since. */
  getGeofenceTraMatchCon(): readonly Transaction[] {
    return this.geofenceTraMatchCon;
  }

  private setInsideGeofence(
    kind: GeoFenceKind['name'],
    inside: boolean,
    initial?: boolean,
    stops?: readonly Transaction[],
  ): boolean {
    if (!initial || !this.insideGeofence[kind]) {
      this.insideGeofence[kind] = inside;
      if (stops) this.geofenceTraMatchCon = stops;
    }
    this.geofenceStateChangedEvent.dispatch();
    return this.insideGeofence[kind];
  }
}
