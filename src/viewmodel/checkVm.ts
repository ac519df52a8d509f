import { ignoreDependencies, type Observable, observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import type { DateTime } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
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
import { activeEntry } from './check/activeEntry';
import { catalogue } from './check/catalogue';
import { checkedVehicle } from './check/checkedVehicle';
import type { CheckParent, CheckSettings } from './check/checkParent';
import { checkSaving } from './check/checkSaving';
import type { Signer } from './check/coSigner';
import { CurrentStatus } from './check/currentStatus';
import { editing } from './check/editing';
import { FixedResult } from './check/fixedResult';
import { ListDigests } from './check/listDigests';
import { type CheckedLoadingUnit, loadingUnitQuestions } from './check/loadingUnitQuestions';
import { recording } from './check/recording';
import { RemovedDefects } from './check/removedDefects';
import { resultChoice } from './check/resultChoice';
import type { ResultValue } from './check/resultValues';

const operations = {
  ...catalogue,
  ...activeEntry,
  ...recording,
  ...editing,
  ...resultChoice,
  ...checkSaving,
  ...checkedVehicle,
  ...loadingUnitQuestions,
};
type Operations = typeof operations;

// biome-ignore lint/suspicious/noExplicitAny: each kind of check has a class of statuses
type AnyStatus = any;

/** Everything that is recorded for one vehicle, loading unit or device. */
export type CheckedElement = CheckedObject<AnyStatus>;
export type AnyCheck = CheckResult<AnyStatus>;

export interface CheckVm<Result extends AnyCheck = AnyCheck> extends Operations {
  /** The result that the driver is filling in. */
  readonly data: Observable<Result>;
}

/** The common part of `VehicleCheckVm` and `CheckListVm`, from the first tap in a check list to the stored result. */
export abstract class CheckVm<Result extends AnyCheck = AnyCheck> {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;

  /** "DEPARTURE_CHECK", "LOADING_CHECK" or "DEVICE". */
  abstract readonly _checkType: Observable<string>;
  /** The type of what is being checked: "truck", "trailer", "loadingUnit" or "device". */
  abstract readonly _objectType: Observable<string>;
  abstract readonly _catalogue: MdCheckStatus;
  abstract readonly _Status: new (
    time?: DateTime,
    value?: string,
    text?: string,
    master?: CheckCatalogueEntry,
    damageStatus?: string,
  ) => CheckStatus;
  /** The damage state of a newly marked item. Only vehicle checks have one. */
  readonly _newDamage?: string;

  // The check lists, and the driver's place in them.
  /** The check lists in use, as a tree of areas, items and positions. Pages read it as `status`. */
  readonly _status = observable<StatusObject[] | null>(null);
  readonly _digests = new ListDigests();
  /** The name of the check list for each type of object, such as "truck". */
  listTypes: Record<string, string | undefined> = {};
  /** The active area of the list. */
  readonly activeData = observable<Status | undefined>();
  /** The selected item. */
  readonly parentData = observable<Status | undefined>();
  readonly previousActiveData = observable<Status | undefined>();
  activeDataStack: Status[] = [];

  // The statuses.
  readonly currentStatus = observable<CheckStatus | undefined>();
  readonly _current = new CurrentStatus(this.currentStatus);
  readonly _currentElement = observable<Partial<CheckedElement>>({});
  readonly _removedDefects = new RemovedDefects();
  /** The remark being edited. */
  readonly statusRemark = observable('');
  readonly hasDefects = observable(false);

  // The result and the signatures.
  readonly resultStatusList = observableArray<ResultValue>();
  /** The chosen result, if the check list offers results. Otherwise one of the three fixed results below is chosen. */
  readonly _statusFlag = observable('');
  readonly _fixedResult = new FixedResult();
  readonly _statusOkFlag = this._fixedResult.isOk;
  readonly _statusNokFlag = this._fixedResult.isNok;
  readonly _statusHokFlag = this._fixedResult.isHok;
  readonly remark = observable('');
  readonly signature = observable('');
  readonly signatureLength = observable(0);
  readonly signerName: Observable<string>;
  readonly coSignature = observable('');
  readonly coSignatureLength = observable(0);
  readonly coSignerName: Observable<string>;
  readonly coSignerList: Signer[] = [];

  // The vehicle.
  readonly trailerList: MasterDataEntry[];
  /** The mileage in kilometres, as the page shows it. */
  readonly mileage = observable<number | string | undefined>();
  /** The mileage that the page filled in last. A different value was typed by the driver. */
  offeredMileage?: number | string;
  readonly editMileage = observable(false);
  readonly operatingHours = observable('');

  // The loading units.
  /** Whether loading units are checked together with the vehicles. */
  readonly isLoadingCheck = observable(false);
  readonly loadingUnitList = observableArray<CheckedLoadingUnit>();
  readonly addNewLoadingUnit = observable(false);
  readonly loadingUnitNumber = observable('');
  readonly loadingUnitTruckType = observable('');
  readonly loadingCheckDone = observable(false);

  constructor(readonly baseVm: CheckParent) {
    Container.fillInjectionsOf(this);
    const { registration } = baseVm;
    this.signerName = observable(registration.driverName());
    this.coSignerName = observable(registration.coDriverName());
    this.trailerList = registration.trailerList();
  }

  abstract _elements(): readonly CheckedElement[];
  /** Returns the element with this name, and creates it if there is none. */
  abstract _addElement(name: string): CheckedElement;
  abstract _removeElement(name: string): void;
  /** Resolves when the check is stored for sending. */
  abstract _send(check: Result, contacts?: Address[]): Promise<void>;
  /** Runs after the check was stored. It must not reject, because the check would then look unsaved. */
  abstract _onStored(check: Result): Promise<void>;

  get status(): StatusObject[] {
    ignoreDependencies(() => this._updateTree());
    return this._status() ?? [];
  }

  /** Setting null discards the tree, so that the next read builds a new one. */
  set status(tree: StatusObject[] | null | undefined) {
    this._status(tree ?? null);
  }

  /** False while the current status is removed from the check for editing. */
  get saved(): boolean {
    return this._current.isInCheck();
  }

  _settings(): CheckSettings {
    return this.baseVm.settings() ?? {};
  }

  // `VehicleCheckVm` overrides some of the following members in the files of `vehicleCheck/`, `CheckListVm` in its own
  // file.

  /** Chooses the check lists before the tree is read. */
  _chooseLists(): void {}

  /**
   * Whether the current tree can still be used for these check lists. By default, it is only replaced if it was built
   * before any list was known.
   */
  _coversLists(names: readonly string[]): boolean {
    return names.length === 0 || this._lists().length > 0;
  }

  _vehicles(): { truck?: Vehicle; trailer?: Vehicle } {
    return { truck: this.registration.getVehicle(), trailer: this.registration.getTrailer() };
  }

  /** Whether the checked vehicle is the one that is registered on the device. */
  _isOwnVehicle(): boolean {
    return true;
  }

  /** Whether the page has buttons that couple and uncouple the trailer. */
  _hasCoupleButtons(): boolean {
    return !!this._settings().vehicleData?.showButtonsCoupleDecoupleTrailer;
  }

  /** Returns the number of the trailer, or its plate if no number was entered. */
  _findTrailerNo(plate: string): string {
    return this.baseVm.registration.trailerNo().toUpperCase() || plate;
  }

  /** Called after a trailer was coupled or uncoupled. `CheckListVm` then adds it to the check, or removes it. */
  _followCoupling(_isCoupled: boolean): void {}

  /** Returns the types of all vehicles that were checked, even if they have no defect. */
  _checkedVehicles(): string[] {
    return this._isChecked('trailer') ? ['truck', 'trailer'] : ['truck'];
  }

  /** Returns the type of the object whose check list contains the overall results from which the driver chooses. */
  _resultType(): string {
    return this._objectType();
  }

  /** Adds the data that only this kind of check has. */
  _completeFurther(_check: Result): void {}

  /** Called after every change by the driver. Vehicle checks are then stored on the device. */
  _saveUnfinished(): void {}

  destroy(): void {}
}

applyMixin(CheckVm.prototype, operations);
