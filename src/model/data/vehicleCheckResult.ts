import { type ObservableArray, observableArray } from 'knockout';
import type { DateTime } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { findByName, findOrAdd, removeByName } from './checkedObject';
import { CheckResult, CoupledLoadingUnit, checkResultRules } from './checkResult';
import { cloned, copyOf } from './copy';
import { VehicleCheckStatus } from './vehicleCheckStatus';
import { VehicleType } from './vehicleType';

class VehicleCheckLoadingUnit extends CoupledLoadingUnit<VehicleCheckStatus> {
  @JSONProperty([VehicleCheckStatus]) declare status: VehicleCheckStatus[];
}

/**
 * One vehicle check. It may be a check that the driver fills in, a check that waits to be sent, or the last check of
 * the device.
 */
export class VehicleCheckResult extends CheckResult<VehicleCheckStatus> {
  override version: string | number = 0;
  /** The inspected objects, in the order in which they were added. */
  @JSONProperty([VehicleType]) vehicleTypeList = observableArray<VehicleType>();
  @JSONProperty([VehicleCheckLoadingUnit]) declare loadingUnitList: ObservableArray<VehicleCheckLoadingUnit>;

  getNewStatus(time?: DateTime): VehicleCheckStatus {
    return new VehicleCheckStatus(time);
  }

  createNewVehicleType(name: string): VehicleType {
    return findOrAdd(this.vehicleTypeList, name, VehicleType);
  }

  getVehicleType(name: string): VehicleType | undefined {
    return findByName(this.vehicleTypeList, name);
  }

  removeVehicleType(name: string): void {
    removeByName(this.vehicleTypeList, name);
  }

  clone(): this {
    return copyOf(this, { ...checkResultRules, vehicleTypeList: cloned });
  }
}
