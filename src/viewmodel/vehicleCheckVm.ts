import { computed, observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import type { DateTime } from '../core/date';
import { Inject } from '../core/dependencyInjection';
import { WebServiceMapper } from '../core/objectMapper';
import { Reporting } from '../device/reporting';
import { MdStatusVehicleCheck } from '../masterData/mdStatusVehicleCheck';
import { toOperatingHours } from '../model/data/checkedObject';
import type { Registration as RegistrationRecord } from '../model/data/registrationRecord';
import type { Vehicle } from '../model/data/vehicle';
import { VehicleCheckResult } from '../model/data/vehicleCheckResult';
import { VehicleCheckStatus } from '../model/data/vehicleCheckStatus';
import type { VehicleType } from '../model/data/vehicleType';
import type { Model } from '../model/model';
import type { CheckParent } from './check/checkParent';
import { FixedResult } from './check/fixedResult';
import { noEffects } from './check/resultValues';
import { type CheckedElement, CheckVm } from './checkVm';
import { changedVehicles } from './vehicleCheck/changedVehicles';
import { checkListChoice } from './vehicleCheck/checkListChoice';
import { couples, type VehicleCouple } from './vehicleCheck/couples';
import { damageTaps } from './vehicleCheck/damageTaps';
import { earlierDamages, type VehicleInfos } from './vehicleCheck/earlierDamages';
import { enteredVehicles } from './vehicleCheck/enteredVehicles';
import { lastVehicleCheck } from './vehicleCheck/lastVehicleCheck';
import { loadingUnitSearch } from './vehicleCheck/loadingUnitSearch';
import { MeterReadings } from './vehicleCheck/meterReadings';
import { photos } from './vehicleCheck/photos';
import { vehicleCheckSaving } from './vehicleCheck/vehicleCheckSaving';
import { VehicleDefects } from './vehicleCheck/vehicleDefects';
import { vehicleResultChoice } from './vehicleCheck/vehicleResultChoice';
import { WaitingVehicles } from './vehicleCheck/waitingVehicles';

const operations = {
  ...checkListChoice,
  ...damageTaps,
  ...photos,
  ...vehicleResultChoice,
  ...vehicleCheckSaving,
  ...earlierDamages,
  ...lastVehicleCheck,
  ...enteredVehicles,
  ...changedVehicles,
  ...couples,
  ...loadingUnitSearch,
};
type Operations = typeof operations;

export { Signer } from './check/coSigner';

export interface VehicleCheckVm extends Operations {}

const toHours = (text: string): number => toOperatingHours(text)?.asHours() ?? 0;

/** A departure check of truck and trailer, or a check of loading units: from the first tap to the stored result. */
export class VehicleCheckVm extends CheckVm<VehicleCheckResult> {
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => MdStatusVehicleCheck) readonly mdStatusVehicleCheck!: MdStatusVehicleCheck;
  @Inject(() => WebServiceMapper) readonly webServiceMapper!: WebServiceMapper;

  override readonly data = observable(new VehicleCheckResult());
  /** The type of what is being checked: "truck", "trailer" or "loadingUnit". */
  readonly vehicleType = observable('truck');
  readonly _objectType = this.vehicleType;
  /** "DEPARTURE_CHECK" or "LOADING_CHECK". */
  readonly vehicleCheckType = observable('DEPARTURE_CHECK');
  readonly _checkType = this.vehicleCheckType;
  readonly _Status = VehicleCheckStatus;
  override readonly _newDamage = 'ADDED';
  readonly _currentVehicleTypeObject = this._currentElement;

  // The check lists.
  /** The vehicle types to check, in the order of the screens. */
  readonly vehicleTypeList = observableArray<string>();
  defaultListTypes: Record<string, string | undefined> = {};
  readonly useTruckDefaultList = observable(false);
  readonly useTrailerDefaultList = observable(false);
  readonly useLoadingUnitDefaultList = observable(false);

  // The vehicles.
  /** Whether any vehicle can be checked, even if it is not registered on the device. */
  readonly useForUnregisteredVehicle = observable(false);
  readonly unregisteredVehicle = observable<Vehicle | undefined>();
  readonly unregisteredTrailer = observable<Vehicle | undefined>();
  readonly onlyForTrailer = observable(false);
  /** If true, the group of a vehicle in the master data decides whether it is checked as a truck or as a trailer. */
  readonly useVehicleGroupForCheck = observable(false);
  readonly currentCoupleStates = observableArray<VehicleCouple>();
  /** Whether coupled loading units are added to the result. */
  coupleLoadingUnits = false;

  // The mileage and the operating hours.
  readonly _meterReadings = new MeterReadings([this.mileage, this.operatingHours]);
  /** True if the driver has typed a mileage only for another lorry. The page then asks for the mileage of this one. */
  lacksMileage = false;
  readonly operatingHoursDuration = computed(() => toHours(this.operatingHours()));
  /** The operating hours that were known before this check. */
  readonly lastOperatingHours = observable('');
  readonly lastOperatingHoursDuration = computed(() => toHours(this.lastOperatingHours()));
  readonly editOperatingHours = observable(false);

  // The defects.
  readonly _waiting: WaitingVehicles;
  readonly _defects: VehicleDefects;
  /** True if defects of an unfinished check were added. They are then shown on the page of the damage report. */
  isResumed = false;
  /** Whether the check contains damages of earlier checks. */
  readonly damageReport = observable(false);
  /** If true, taps move a damage through its states (`damageStatusList`) instead of removing it at once. */
  readonly toggleDamageStatus = observable(false);
  damageStatusList: string[] = ['ADDED', 'REPAIRED', 'CLOSED'];

  // Earlier checks of the vehicle.
  readonly vehicleInfos = observable<VehicleInfos | undefined>();
  readonly lastVehicleStatus = observable<unknown>();
  lastVehicleCheckStatus = '';
  lastVehicleCheckStatusTime?: DateTime;
  /** The registration with which the last check was made. */
  readonly lastOrigin = observable<RegistrationRecord | undefined>();
  readonly restoredFromDb = observable(false);
  /** Used by bindings and expressions of the settings. */
  readonly checkAndSetVehicleCheckDone: Model['checkAndSetVehicleCheckDone'];

  // The result.
  /** The effects of the chosen result, such as a locked device. */
  readonly statusFlags = observable(noEffects());
  readonly _statusTrailerFlag = observable('');
  readonly _fixedTrailerResult = new FixedResult();
  readonly _statusTrailerOkFlag = this._fixedTrailerResult.isOk;
  readonly _statusTrailerNokFlag = this._fixedTrailerResult.isNok;
  readonly _statusTrailerHokFlag = this._fixedTrailerResult.isHok;

  constructor(baseVm: CheckParent) {
    super(baseVm);
    this._waiting = new WaitingVehicles(this.model, this.registration);
    this._defects = new VehicleDefects(this, this._waiting);
    this.checkAndSetVehicleCheckDone = this.model.checkAndSetVehicleCheckDone.bind(this.model);
  }

  get _catalogue(): MdStatusVehicleCheck {
    return this.mdStatusVehicleCheck;
  }

  get settingsHashVehicle(): string {
    return this._digests.compute('truck');
  }

  get settingsHashTrailer(): string {
    return this._digests.compute('trailer');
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

  override _saveUnfinished(): void {
    this._defects.save();
  }

  checkVehicleVisible(vehicleType: string): boolean {
    return this._isChecked(vehicleType);
  }

  addOrRemoveVehicleType(vehicleType: string, adds: boolean, removes?: boolean): void {
    if (adds && !this.vehicleTypeList().includes(vehicleType)) this.vehicleTypeList.push(vehicleType);
    if (removes) this.vehicleTypeList.remove(vehicleType);
  }
}

applyMixin(VehicleCheckVm.prototype, operations);
