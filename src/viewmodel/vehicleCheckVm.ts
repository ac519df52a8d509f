import { computed, ignoreDependencies, type Observable, observable, observableArray } from 'knockout';
import type { Status, StatusObject } from '../application/checkCatalogue';
import type { MasterDataEntry } from '../application/mdArrayManager';
import { MdSettings } from '../application/mdSettings';
import { MdStatusVehicleCheck } from '../application/mdStatusVehicleCheck';
import type { DateTime } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import { WebServiceMapper } from '../core/objectMapper';
import { Reporting } from '../device/reporting';
import { toOperatingHours } from '../model/data/checkedObject';
import type { Registration as RegistrationRecord } from '../model/data/registration';
import type { Vehicle } from '../model/data/vehicle';
import { VehicleCheckResult } from '../model/data/vehicleCheckResult';
import type { VehicleCheckStatus } from '../model/data/vehicleCheckStatus';
import type { VehicleType } from '../model/data/vehicleType';
import { GeoModule } from '../model/geoModule';
import { Model } from '../model/model';
import { Registration } from '../model/registration';
import { TruckInfoModule } from '../model/truckInfoModule';
import { catalogue } from './vehicleCheck/catalogue';
import { changedVehicles } from './vehicleCheck/changedVehicles';
import { couples, type VehicleCouple } from './vehicleCheck/couples';
import { editing } from './vehicleCheck/editing';
import { type CheckedLoadingUnit, loadingUnits } from './vehicleCheck/loadingUnits';
import type { CheckParent, CheckSettings } from './vehicleCheck/parent';
import { recording } from './vehicleCheck/recording';
import { restoring, type VehicleInfos } from './vehicleCheck/restoring';
import { result } from './vehicleCheck/result';
import { noEffects, type ResultValue } from './vehicleCheck/resultValues';
import { selection } from './vehicleCheck/selection';
import type { Signer } from './vehicleCheck/signer';
import { switching } from './vehicleCheck/switching';
import { unfinished } from './vehicleCheck/unfinished';
import { UnfinishedStore } from './vehicleCheck/unfinishedStore';
import { vehicleData } from './vehicleCheck/vehicleData';

const operations = {
  ...catalogue,
  ...selection,
  ...recording,
  ...switching,
  ...editing,
  ...result,
  ...restoring,
  ...unfinished,
  ...vehicleData,
  ...changedVehicles,
  ...couples,
  ...loadingUnits,
};
type Operations = typeof operations;

export { Signer } from './vehicleCheck/signer';

export interface VehicleCheckVm extends Operations {}

const toHours = (text: string): number => toOperatingHours(text)?.asHours() ?? 0;

/** A departure check of truck and trailer, or a check of loading units: from the first tap to the stored result. */
export class VehicleCheckVm {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;
  @Inject(() => MdStatusVehicleCheck) readonly mdStatusVehicleCheck!: MdStatusVehicleCheck;
  @Inject(() => WebServiceMapper) readonly webServiceMapper!: WebServiceMapper;

  /** What is being filled in. */
  readonly data = observable(new VehicleCheckResult());
  /** The active area of the list. */
  readonly activeData = observable<Status | undefined>();
  /** The selected item. */
  readonly parentData = observable<Status | undefined>();
  /** The lists in use and their positions, as the catalogue prepares them. Pages read it as `status`. */
  readonly _status = observable<StatusObject[] | null>(null);
  readonly currentStatus = observable<VehicleCheckStatus | undefined>();
  readonly signature = observable('');
  readonly coSignature = observable('');
  readonly signatureLength = observable(0);
  readonly coSignatureLength = observable(0);
  readonly signerName: Observable<string>;
  readonly coSignerName: Observable<string>;
  readonly remark = observable('');
  activeDataStack: Status[] = [];
  readonly previousActiveData = observable<Status | undefined>();
  /** The remark being edited. */
  readonly statusRemark = observable('');
  /** What is being checked: "truck", "trailer" or "loadingUnit". */
  readonly vehicleType = observable('truck');
  readonly trailerList: MasterDataEntry[];
  readonly _currentVehicleTypeObject = observable<Partial<VehicleType>>({});

  /** The chosen result, of the catalogue's results or of the fixed ones. */
  readonly _statusFlag = observable('');
  readonly _statusOkFlag = observable(true);
  readonly _statusNokFlag = observable(false);
  readonly _statusHokFlag = observable(false);
  readonly _statusTrailerFlag = observable('');
  readonly _statusTrailerOkFlag = observable(true);
  readonly _statusTrailerNokFlag = observable(false);
  readonly _statusTrailerHokFlag = observable(false);
  readonly coSignerList: Signer[] = [];

  /** Where the current status goes back when it has been edited. */
  _takenFrom?: VehicleType;
  /** Whose earlier damages were taken over, by vehicle type. */
  _reportedNumbers: Record<string, string> = {};
  _uncoupledTrailer?: VehicleType;
  _keeping?: ReturnType<typeof setTimeout>;
  readonly _unfinishedStore: UnfinishedStore;
  /** The driver has not seen yet what was taken over from a check that the end of the app broke off. */
  isResumed = false;
  /** Coupled loading units go into the result. */
  coupleLoadingUnits = false;
  /** Loading units are marked beside the vehicles. */
  readonly isLoadingCheck = observable(false);
  readonly loadingUnitList = observableArray<CheckedLoadingUnit>();
  readonly addNewLoadingUnit = observable(false);
  readonly loadingUnitNumber = observable('');
  readonly loadingUnitTruckType = observable('');
  readonly loadingCheckDone = observable(false);
  readonly hasDefects = observable(false);
  /** "DEPARTURE_CHECK" or "LOADING_CHECK". */
  readonly vehicleCheckType = observable('DEPARTURE_CHECK');
  /** What is to be checked, in the order of the screens. */
  readonly vehicleTypeList = observableArray<string>();
  /** The list of the catalogue by vehicle type. */
  listTypes: Record<string, string | undefined> = {};
  defaultListTypes: Record<string, string | undefined> = {};
  readonly useTruckDefaultList = observable(false);
  readonly useTrailerDefaultList = observable(false);
  readonly useLoadingUnitDefaultList = observable(false);
  readonly resultStatusList = observableArray<ResultValue>();
  /** What the chosen result brings about. */
  readonly statusFlags = observable(noEffects());

  /** In kilometres, as the driver types it. */
  readonly mileage = observable<number | string | undefined>();
  readonly operatingHours = observable('');
  readonly operatingHoursDuration = computed(() => toHours(this.operatingHours()));
  /** Of the last check. */
  readonly lastOperatingHours = observable('');
  readonly lastOperatingHoursDuration = computed(() => toHours(this.lastOperatingHours()));
  readonly editOperatingHours = observable(false);
  readonly editMileage = observable(false);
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
  /** The JSON texts of the lists as they came from the catalogue. */
  readonly _loadedLists = new Map<string, string>();
  /** For bindings and expressions. */
  readonly checkAndSetVehicleCheckDone: Model['checkAndSetVehicleCheckDone'];

  constructor(readonly baseVm: CheckParent) {
    Container.fillInjectionsOf(this);
    this._unfinishedStore = new UnfinishedStore(this.model);
    const { registration } = baseVm;
    this.signerName = observable(registration.driverName());
    this.coSignerName = observable(registration.coDriverName());
    this.trailerList = registration.trailerList();
    this.checkAndSetVehicleCheckDone = this.model.checkAndSetVehicleCheckDone.bind(this.model);
  }

  /** They tell whether the lists are those of a stored check. Made when somebody asks: that takes a while. */
  get settingsHashVehicle(): string {
    return this._digestOf('truck');
  }

  get settingsHashTrailer(): string {
    return this._digestOf('trailer');
  }

  get status(): StatusObject[] {
    ignoreDependencies(() => this._updateTree());
    return this._status() ?? [];
  }

  /** Without a tree the next reader gets a new one. */
  set status(tree: StatusObject[] | null | undefined) {
    this._status(tree ?? null);
  }

  /** The current status stands in the check; false while it is taken out to be edited. */
  get saved(): boolean {
    return !this._takenFrom;
  }

  get currentVehicleTypeObject(): Partial<VehicleType> {
    return this._currentVehicleTypeObject();
  }

  set currentVehicleTypeObject(element: Partial<VehicleType>) {
    this._currentVehicleTypeObject(element);
  }

  _settings(): CheckSettings {
    return this.baseVm.settings() ?? {};
  }

  destroy(): void {}
}

Object.defineProperties(VehicleCheckVm.prototype, Object.getOwnPropertyDescriptors(operations));
