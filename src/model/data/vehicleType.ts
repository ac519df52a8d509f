import type { ObservableArray } from 'knockout';
import { JSONProperty } from '../../core/json';
import { CheckedObject } from './checkedObject';
import { VehicleCheckStatus } from './vehicleCheckStatus';

/** One inspected object of a vehicle check: the truck, the trailer or a loading unit. */
export class VehicleType extends CheckedObject<VehicleCheckStatus> {
  @JSONProperty([VehicleCheckStatus]) declare status: ObservableArray<VehicleCheckStatus>;
}
