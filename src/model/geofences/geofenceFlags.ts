import { Container, Service } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import type { Transaction } from '../data/task/transaction';
import type { GeoFenceKind } from './geoFenceKinds';

type Stops = readonly Transaction[] | null;

/** Whether the vehicle is inside a geofence, as screens and activities ask for it. */
@Service()
export class GeofenceFlags {
  readonly geofenceStateChangedEvent = new Signal();
  private readonly insideGeofence = { tour: false, stop: false, depot: false, vehicle: false };
  private geofenceTraMatchCon: readonly Transaction[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param initial the vehicle was there before anybody looked: other geofences of the kind may have said so */
  setInsideDepotGeofence(inside: boolean, initial?: boolean): boolean {
    return this.setInsideGeofence('depot', inside, initial);
  }

  setInsideVehicleGeofence(inside: boolean, initial?: boolean): boolean {
    return this.setInsideGeofence('vehicle', inside, initial);
  }

  /** @param stops of the geofence that was entered */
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

  /** The stops of the geofence that was entered last. */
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
