import { type Observable, observable } from 'knockout';
import type { Meta, Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import { LoadingUnit } from '../../model/data/loadingUnit';
import type { Vehicle } from '../../model/data/vehicle';
import type { AnyCheck, CheckedElement, CheckVm } from '../checkVm';
import { entriesOf, metaOf } from './checkTree';

/** The default type of a loading unit. */
export const SWAP_BODY = 'SWAP_BODY';

type Flag = { [Name in keyof Meta]: Meta[Name] extends Observable<boolean> ? Name : never }[keyof Meta];

/** The checked object, and the driver's place in its check list. */
export const activeEntry = {
  _isChecked(objectType: string): boolean {
    const { trailerNo, trailerRegNo } = this.baseVm.registration;
    if (objectType === 'truck') return this._isDepartureCheck();
    if (objectType === 'trailer') return this._isDepartureCheck() && !!(trailerNo() || trailerRegNo());
    if (objectType === 'loadingUnit')
      return this._checkType() === 'LOADING_CHECK' && !!this.loadingUnitNumber();
    return objectType === 'device' && this._checkType() === 'DEVICE';
  },

  setVehicleType(objectType: string): void {
    this._objectType(objectType);
  },

  getRegisteredVehicle(): Vehicle {
    return this.registration.getVehicle();
  },

  /** Stores the checked vehicle or loading unit in the current element. */
  setCurrentVehicleTypeObject(): void {
    this._setSubject(this._currentElement() as CheckedElement);
  },

  _setSubject(element: CheckedElement): void {
    if (element.name === 'truck' || element.name === 'trailer')
      element.vehicle = this._vehicles()[element.name] ?? null;
    else if (element.name === 'loadingUnit')
      element.loadingUnit = Object.assign(new LoadingUnit(), {
        equipmentId: this.loadingUnitNumber(),
        truckType: this.loadingUnitTruckType() || SWAP_BODY,
      });
  },

  setData(result: AnyCheck, status?: CheckStatus): true {
    if (result !== this.data()) {
      this.activeData(undefined);
      this.data(result);
    }
    if (status) this.currentStatus(status);
    return true;
  },

  /** Returns an entry by its name from one of the result's plain lists. */
  getData(list?: string, name?: string): unknown {
    const entries = list && (this.data() as unknown as Record<string, unknown>)[list];
    return (Array.isArray(entries) && entries.find((entry) => entry.name === name)) || false;
  },

  createStatus(): Observable<CheckStatus> {
    return observable(new this._Status());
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
    this._current.putBack();
    this.activeDataStack = [];
    this.previousActiveData(undefined);
    this.activeData(undefined);
    this.currentStatus(undefined);
  },
} satisfies ThisType<CheckVm>;
