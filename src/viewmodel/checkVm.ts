import { ignoreDependencies, type Observable, observable, observableArray } from 'knockout';
import type { DateTime } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import { joinMembers } from '../core/joinMembers';
import type { Status, StatusObject } from '../masterData/checkCatalogue';
import type { MasterDataEntry } from '../masterData/mdArrayManager';
import type { MdCheckStatus } from '../masterData/mdCheckStatus';
import { MdSettings } from '../masterData/mdSettings';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import type { Address } from '../model/data/address';
import type { CheckedObject } from '../model/data/checkedObject';
import type { CheckResult } from '../model/data/checkResult';
import type { CheckCatalogueEntry, CheckStatus } from '../model/data/checkStatus';
import type { Vehicle } from '../model/data/vehicle';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { Registration } from '../model/registration/registration';
import { catalogue } from './check/catalogue';
import { editing } from './check/editing';
import { type CheckedLoadingUnit, loadingUnits } from './check/loadingUnits';
import type { CheckParent, CheckSettings } from './check/parent';
import { recording } from './check/recording';
import { result } from './check/result';
import type { ResultValue } from './check/resultValues';
import { selection } from './check/selection';
import type { Signer } from './check/signer';
import { vehicleData } from './check/vehicleData';

const operations = {
  ...catalogue,
  ...selection,
  ...recording,
  ...editing,
  ...result,
  ...vehicleData,
  ...loadingUnits,
};
type Operations = typeof operations;

// biome-ignore lint/suspicious/noExplicitAny: each kind of check has a class of statuses
type AnyStatus = any;

/** What is recorded for a vehicle, a loading unit or a device. */
export type CheckedElement = CheckedObject<AnyStatus>;
export type AnyCheck = CheckResult<AnyStatus>;

export interface CheckVm<Result extends AnyCheck = AnyCheck> extends Operations {
  /** What is being filled in. */
  readonly data: Observable<Result>;
}

/** What a vehicle check and a check list have alike: from the first tap in a list to the stored result. */
export abstract class CheckVm<Result extends AnyCheck = AnyCheck> {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;

  /** "DEPARTURE_CHECK", "LOADING_CHECK" or "DEVICE". */
  abstract readonly _checkType: Observable<string>;
  /** What is being checked: "truck", "trailer", "loadingUnit" or "device". */
  abstract readonly _objectType: Observable<string>;
  abstract readonly _catalogue: MdCheckStatus;
  abstract readonly _Status: new (
    time?: DateTime,
    value?: string,
    text?: string,
    master?: CheckCatalogueEntry,
    damageStatus?: string,
  ) => CheckStatus;
  /** What becomes of the damage of an item that is marked. */
  readonly _newDamage?: string;

  /** The active area of the list. */
  readonly activeData = observable<Status | undefined>();
  /** The selected item. */
  readonly parentData = observable<Status | undefined>();
  /** The lists in use and their positions, as the catalogue prepares them. Pages read it as `status`. */
  readonly _status = observable<StatusObject[] | null>(null);
  readonly currentStatus = observable<CheckStatus | undefined>();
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
  readonly trailerList: MasterDataEntry[];
  readonly _currentElement = observable<Partial<CheckedElement>>({});

  /** The chosen result, of the catalogue's results or of the fixed ones. */
  readonly _statusFlag = observable('');
  readonly _statusOkFlag = observable(true);
  readonly _statusNokFlag = observable(false);
  readonly _statusHokFlag = observable(false);
  readonly coSignerList: Signer[] = [];

  /** Where the current status goes back when it has been edited. */
  _takenFrom?: CheckedElement;
  /** With their remarks and photos, until the check is closed. */
  readonly _dropped = new WeakMap<CheckedElement, CheckStatus[]>();
  /** Loading units are marked beside the vehicles. */
  readonly isLoadingCheck = observable(false);
  readonly loadingUnitList = observableArray<CheckedLoadingUnit>();
  readonly addNewLoadingUnit = observable(false);
  readonly loadingUnitNumber = observable('');
  readonly loadingUnitTruckType = observable('');
  readonly loadingCheckDone = observable(false);
  readonly hasDefects = observable(false);
  /** The list of the catalogue by what is checked. */
  listTypes: Record<string, string | undefined> = {};
  readonly resultStatusList = observableArray<ResultValue>();
  /** In kilometres, as the driver types it. */
  readonly mileage = observable<number | string | undefined>();
  /** The one that the page has offered last. */
  offeredMileage?: number | string;
  readonly editMileage = observable(false);
  readonly operatingHours = observable('');
  /** The JSON texts of the lists as they came from the catalogue. */
  readonly _loadedLists = new Map<string, string>();

  constructor(readonly baseVm: CheckParent) {
    Container.fillInjectionsOf(this);
    const { registration } = baseVm;
    this.signerName = observable(registration.driverName());
    this.coSignerName = observable(registration.coDriverName());
    this.trailerList = registration.trailerList();
  }

  abstract _elements(): readonly CheckedElement[];
  /** The element of that name, which is new when there is none. */
  abstract _addElement(name: string): CheckedElement;
  abstract _removeElement(name: string): void;
  /** Completes when the check is stored. */
  abstract _send(check: Result, contacts?: Address[]): Promise<void>;
  /** The check is on its way: what fails from now on must not make it look unsaved. */
  abstract _followUp(check: Result): Promise<void>;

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

  _settings(): CheckSettings {
    return this.baseVm.settings() ?? {};
  }

  // From here on, each kind of check replaces what it does in another way: the vehicle check in the files of
  // `vehicleCheck/`, the check list in `checkListVm.ts`.

  /** Decides which lists count, before the tree is read. */
  _chooseLists(): void {}

  /** The tree need not be built anew for these lists: it stays as it is, unless it was read before they were known. */
  _coversLists(names: readonly string[]): boolean {
    return names.length === 0 || this._lists().length > 0;
  }

  _vehicles(): { truck?: Vehicle; trailer?: Vehicle } {
    return { truck: this.registration.getVehicle(), trailer: this.registration.getTrailer() };
  }

  /** The vehicle is the one that the device is registered for. */
  _isOwnVehicle(): boolean {
    return true;
  }

  /** Buttons of the page couple the trailer and uncouple it. */
  _hasCoupleButtons(): boolean {
    return !!this._settings().vehicleData?.showButtonsCoupleDecoupleTrailer;
  }

  /** A trailer whose number was not typed goes by its plate. */
  _findTrailerNo(plate: string): string {
    return this.baseVm.registration.trailerNo().toUpperCase() || plate;
  }

  /** The driver has coupled a trailer, or has none. */
  _followCoupling(_isCoupled: boolean): void {}

  /** The vehicles that were checked, whether or not they have a defect. */
  _checkedVehicles(): string[] {
    return this._isChecked('trailer') ? ['truck', 'trailer'] : ['truck'];
  }

  /** By whose list the result is chosen. */
  _resultType(): string {
    return this._objectType();
  }

  /** Adds what only one kind of check knows. */
  _completeFurther(_check: Result): void {}

  /** The driver has recorded something, changed it or taken it back. */
  _keepUnfinished(): void {}

  destroy(): void {}
}

joinMembers(CheckVm.prototype, operations);
