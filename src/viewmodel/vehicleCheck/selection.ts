import { type Observable, observable } from 'knockout';
import type { Meta, Status } from '../../application/checkCatalogue';
import { LoadingUnit } from '../../model/data/loadingUnit';
import type { Vehicle } from '../../model/data/vehicle';
import type { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleType } from '../../model/data/vehicleType';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { entriesOf, metaOf } from './checkTree';

/** The kind of loading unit that counts when none is named. */
export const SWAP_BODY = 'SWAP_BODY';

type Flag = { [Name in keyof Meta]: Meta[Name] extends Observable<boolean> ? Name : never }[keyof Meta];

/** What is checked, and where in its list the driver is. */
export const selection = {
  checkVehicleVisible(vehicleType: string): boolean {
    const { trailerNo, trailerRegNo } = this.baseVm.registration;
    if (vehicleType === 'truck') return this._isDepartureCheck();
    if (vehicleType === 'trailer') return this._isDepartureCheck() && !!(trailerNo() || trailerRegNo());
    return (
      vehicleType === 'loadingUnit' &&
      this.vehicleCheckType() === 'LOADING_CHECK' &&
      !!this.loadingUnitNumber()
    );
  },

  addOrRemoveVehicleType(vehicleType: string, adds: boolean, removes?: boolean): void {
    if (adds && !this.vehicleTypeList().includes(vehicleType)) this.vehicleTypeList.push(vehicleType);
    if (removes) this.vehicleTypeList.remove(vehicleType);
  },

  setVehicleType(vehicleType: string): void {
    this.vehicleType(vehicleType);
  },

  getRegisteredVehicle(): Vehicle {
    return this.registration.getVehicle();
  },

  /** Says which vehicle or loading unit the current element is about. */
  setCurrentVehicleTypeObject(): void {
    this._setSubject(this.currentVehicleTypeObject as VehicleType);
  },

  _setSubject(element: VehicleType): void {
    const isRegistered = !this.useForUnregisteredVehicle();
    if (element.name === 'truck')
      element.vehicle = isRegistered ? this.getRegisteredVehicle() : (this.unregisteredVehicle() ?? null);
    else if (element.name === 'trailer')
      element.vehicle = isRegistered ? this.registration.getTrailer() : (this.unregisteredTrailer() ?? null);
    else if (element.name === 'loadingUnit')
      element.loadingUnit = Object.assign(new LoadingUnit(), {
        equipmentId: this.loadingUnitNumber(),
        truckType: this.loadingUnitTruckType() || SWAP_BODY,
      });
  },

  setData(result: VehicleCheckResult, status?: VehicleCheckStatus): true {
    if (result !== this.data()) {
      this.activeData(undefined);
      this.data(result);
    }
    if (status) this.currentStatus(status);
    return true;
  },

  /** An entry of one of the result's plain lists. */
  getData(list?: string, name?: string): unknown {
    const entries = list && (this.data() as unknown as Record<string, unknown>)[list];
    return (Array.isArray(entries) && entries.find((entry) => entry.name === name)) || false;
  },

  createStatus(): Observable<VehicleCheckStatus> {
    return observable(new VehicleCheckStatus());
  },

  setActiveEntry(entry: Status): true {
    const previous = this.activeData();
    this.previousActiveData(previous ?? entry);
    previous?.meta?.active(false);
    entry.meta?.active(true);
    this.activeData(entry);
    this.activeDataStack.push(entry);
    return true;
  },

  setParentData(entry: Status, marks?: boolean): void {
    this.parentData(entry);
    if (marks) entry.meta?.checked(true);
  },

  getCheckedItems(entry: Status, flag: Flag): Status[] {
    return entriesOf(entry).filter((item) => metaOf(item)[flag]());
  },

  getLastActiveData(): Status | undefined {
    return this.activeDataStack.pop();
  },

  setLastActiveData(entry: Status): void {
    this.activeDataStack.push(entry);
  },

  getFirstActiveData(keeps?: boolean): Status | undefined {
    return keeps ? this.activeDataStack[0] : this.activeDataStack.shift();
  },

  resetData(): void {
    this._putBack();
    this.activeDataStack = [];
    this.previousActiveData(undefined);
    this.activeData(undefined);
    this.currentStatus(undefined);
  },
} satisfies ThisType<VehicleCheckVm>;
