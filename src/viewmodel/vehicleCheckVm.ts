import { computed, observable, observableArray } from 'knockout';
import type { DateTime } from '../core/date';
import { Inject } from '../core/dependencyInjection';
import { joinMembers } from '../core/joinMembers';
import { WebServiceMapper } from '../core/objectMapper';
import { Reporting } from '../device/reporting';
import { MdStatusVehicleCheck } from '../masterData/mdStatusVehicleCheck';
import { toOperatingHours } from '../model/data/checkedObject';
import type { Registration as RegistrationRecord } from '../model/data/registration';
import type { UnfinishedVehicle } from '../model/data/unfinishedCheck';
import type { Vehicle } from '../model/data/vehicle';
import { VehicleCheckResult } from '../model/data/vehicleCheckResult';
import { VehicleCheckStatus } from '../model/data/vehicleCheckStatus';
import type { VehicleType } from '../model/data/vehicleType';
import type { Model } from '../model/model';
import type { CheckParent } from './check/parent';
import { noEffects } from './check/resultValues';
import { type CheckedElement, CheckVm } from './checkVm';
import { type ChangedVehicle, changedVehicles } from './vehicleCheck/changedVehicles';
import { couples, type VehicleCouple } from './vehicleCheck/couples';
import { lists } from './vehicleCheck/lists';
import { loadingUnits } from './vehicleCheck/loadingUnits';
import { meters, type Reading } from './vehicleCheck/meters';
import { photos } from './vehicleCheck/photos';
import { restoring, type VehicleInfos } from './vehicleCheck/restoring';
import { result } from './vehicleCheck/result';
import { switching } from './vehicleCheck/switching';
import { unfinished } from './vehicleCheck/unfinished';
import { vehicleData } from './vehicleCheck/vehicleData';
import { WaitingVehicles } from './vehicleCheck/waitingVehicles';

const operations = {
  ...lists,
  ...switching,
  ...photos,
  ...result,
  ...restoring,
  ...unfinished,
  ...vehicleData,
  ...changedVehicles,
  ...meters,
  ...couples,
  ...loadingUnits,
};
type Operations = typeof operations;

export { Signer } from './check/signer';

export interface VehicleCheckVm extends Operations {}

const toHours = (text: string): number => toOperatingHours(text)?.asHours() ?? 0;

/** A departure check of truck and trailer, or a check of loading units: from the first tap to the stored result. */
export class VehicleCheckVm extends CheckVm<VehicleCheckResult> {
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => MdStatusVehicleCheck) readonly mdStatusVehicleCheck!: MdStatusVehicleCheck;
  @Inject(() => WebServiceMapper) readonly webServiceMapper!: WebServiceMapper;

  override readonly data = observable(new VehicleCheckResult());
  /** What is being checked: "truck", "trailer" or "loadingUnit". */
  readonly vehicleType = observable('truck');
  readonly _objectType = this.vehicleType;
  /** "DEPARTURE_CHECK" or "LOADING_CHECK". */
  readonly vehicleCheckType = observable('DEPARTURE_CHECK');
  readonly _checkType = this.vehicleCheckType;
  readonly _Status = VehicleCheckStatus;
  override readonly _newDamage = 'ADDED';
  readonly _currentVehicleTypeObject = this._currentElement;

  readonly _statusTrailerFlag = observable('');
  readonly _statusTrailerOkFlag = observable(true);
  readonly _statusTrailerNokFlag = observable(false);
  readonly _statusTrailerHokFlag = observable(false);
  /** Whose defects the check holds, by vehicle type. Where there is no vehicle, its number is empty. */
  readonly _held: Record<string, Pick<UnfinishedVehicle, 'number' | 'report'>> = {
    truck: { number: '' },
    trailer: { number: '' },
    loadingUnit: { number: '' },
  };
  /** The driver enters vehicles: the check still holds the defects of those before. */
  _isEntering = false;
  /** The driver has said that these are two. */
  readonly _toldApart: ChangedVehicle[] = [];
  readonly _waiting: WaitingVehicles;
  /** The latest one first. */
  readonly _readings: Reading[] = [];
  /** The driver has typed the mileage of another lorry only. */
  lacksMileage = false;
  /** The driver has not seen yet what was taken over from an earlier check that was not signed. */
  isResumed = false;
  /** Coupled loading units go into the result. */
  coupleLoadingUnits = false;
  /** What is to be checked, in the order of the screens. */
  readonly vehicleTypeList = observableArray<string>();
  defaultListTypes: Record<string, string | undefined> = {};
  readonly useTruckDefaultList = observable(false);
  readonly useTrailerDefaultList = observable(false);
  readonly useLoadingUnitDefaultList = observable(false);
  /** What the chosen result brings about. */
  readonly statusFlags = observable(noEffects());

  readonly operatingHoursDuration = computed(() => toHours(this.operatingHours()));
  /** Of the last check. */
  readonly lastOperatingHours = observable('');
  readonly lastOperatingHoursDuration = computed(() => toHours(this.lastOperatingHours()));
  readonly editOperatingHours = observable(false);
  lastVehicleCheckStatus = '';
  lastVehicleCheckStatusTime?: DateTime;

  /** Damages go through their states instead of being removed by a tap. */
  readonly toggleDamageStatus = observable(false);
  /** Something was restored from an earlier check. */
  readonly damageReport = observable(false);
  damageStatusList: string[] = ['ADDED', 'REPAIRED', 'CLOSED'];
  readonly currentCoupleStates = observableArray<VehicleCouple>();
  readonly vehicleInfos = observable<VehicleInfos | undefined>();
  readonly lastVehicleStatus = observable<unknown>();
  readonly restoredFromDb = observable(false);
  /** Who made the last check. */
  readonly lastOrigin = observable<RegistrationRecord | undefined>();
  /** The check is for a vehicle that is not registered on the device. */
  readonly useForUnregisteredVehicle = observable(false);
  readonly unregisteredVehicle = observable<Vehicle | undefined>();
  readonly unregisteredTrailer = observable<Vehicle | undefined>();
  readonly onlyForTrailer = observable(false);
  /** The group of a vehicle decides for which type its list counts. */
  readonly useVehicleGroupForCheck = observable(false);
  /** For bindings and expressions. */
  readonly checkAndSetVehicleCheckDone: Model['checkAndSetVehicleCheckDone'];

  constructor(baseVm: CheckParent) {
    super(baseVm);
    this._waiting = new WaitingVehicles(this.model, this.registration);
    this.checkAndSetVehicleCheckDone = this.model.checkAndSetVehicleCheckDone.bind(this.model);
  }

  get _catalogue(): MdStatusVehicleCheck {
    return this.mdStatusVehicleCheck;
  }

  /** They tell whether the lists are those of a stored check. Made when somebody asks: that takes a while. */
  get settingsHashVehicle(): string {
    return this._digestOf('truck');
  }

  get settingsHashTrailer(): string {
    return this._digestOf('trailer');
  }

  get currentVehicleTypeObject(): Partial<VehicleType> {
    return this._currentVehicleTypeObject();
  }

  set currentVehicleTypeObject(element: Partial<VehicleType>) {
    this._currentVehicleTypeObject(element);
  }

  _elements(): readonly CheckedElement[] {
    return this.data().vehicleTypeList();
  }

  _addElement(name: string): CheckedElement {
    return this.data().createNewVehicleType(name);
  }

  _removeElement(name: string): void {
    this.data().removeVehicleType(name);
  }

  checkVehicleVisible(vehicleType: string): boolean {
    return this._isChecked(vehicleType);
  }

  addOrRemoveVehicleType(vehicleType: string, adds: boolean, removes?: boolean): void {
    if (adds && !this.vehicleTypeList().includes(vehicleType)) this.vehicleTypeList.push(vehicleType);
    if (removes) this.vehicleTypeList.remove(vehicleType);
  }
}

joinMembers(VehicleCheckVm.prototype, operations);
