import { type Observable, type ObservableArray, observable, observableArray, pureComputed } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { type DelegatedMembers, type DelegatedNames, delegateMembers } from '../core/delegateMembers';
import { Container, Inject } from '../core/dependencyInjection';
import type { LongTimer } from '../core/longTimer';
import { evaluateSetting } from '../core/settingsExpression';
import type { Signal } from '../core/signal';
import { Reporting } from '../device/reporting';
import type { MasterDataEntry } from '../masterData/mdArrayManager';
import { MdDriver } from '../masterData/mdDriver';
import { MdSettings } from '../masterData/mdSettings';
import { MdSubcontractor } from '../masterData/mdSubcontractor';
import { MdUser } from '../masterData/mdUser';
import { MdVehicle } from '../masterData/mdVehicle';
import { MdVehicleType, type VehicleTypeEntry } from '../masterData/mdVehicleType';
import { CoupleState } from '../model/data/coupleState';
import type { LoadingUnit } from '../model/data/loadingUnit';
import type { Registration as RegistrationRecord } from '../model/data/registrationRecord';
import type { Fleet } from '../model/data/vehicle';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import type { ChangeMap } from '../model/registration/registrationItems';
import { VehicleLogon } from '../model/utils/appConstants';
import type { AuthenticationState } from '../model/webservice/auth/authProvider';
import { updateObservables } from './base/observables';
import { subscribe } from './base/subscriptions';
import { type CopiedSettings, copySettings } from './registration/copiedSettings';
import { coupleStates } from './registration/coupleStates';
import { device } from './registration/deviceActions';
import { drivers } from './registration/driverActions';
import { fieldGetters, type RegistrationFields, updateFields } from './registration/fields';
import { listTexts } from './registration/listTexts';
import { people } from './registration/people';
import type { RegistrationParent } from './registration/registrationParent';
import type { Selected } from './registration/selectedEntry';
import { trailers } from './registration/trailers';
import { vehicles } from './registration/vehicleActions';
import { vehicleLists } from './registration/vehicleLists';
import { vehicleSearch } from './registration/vehicleSearch';

const operations = {
  ...listTexts,
  ...vehicleLists,
  ...vehicleSearch,
  ...vehicles,
  ...trailers,
  ...coupleStates,
  ...drivers,
  ...people,
  ...device,
};
type Operations = typeof operations;

interface Services {
  model: Model;
  registration: Registration;
}

/** Members of services that `RegistrationVm` also offers, some of them under another name. */
const delegatedMembers = {
  model: [
    'getAppType',
    'userLogin',
    'logout',
    'smartLoginWithUser',
    'smartLoginWithVehicleRegNo',
    'smartLoginWithMobilePhoneNo',
    'smartLoginWithToken',
    'triggerDataTransmission',
    'updateDepotGeoFencing',
    'updateVehicleGeoFencing',
    { authenticateServer: 'authenticate' },
  ],
  registration: [
    'activateComObj',
    'verifyRegistration',
    'unregisterAll',
    { registerDefinedValue: 'setDefinedValue' },
  ],
} as const satisfies DelegatedNames<Services>;

export interface RegistrationVm
  extends Operations,
    DelegatedMembers<Services, typeof delegatedMembers>,
    RegistrationFields,
    CopiedSettings {}

/**
 * The registration on the pages of a module: the registered values, the entries of the driver, and the lists to choose
 * from. Each file in `registration/` adds the members for one concern.
 */
export class RegistrationVm {
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => MdDriver) readonly mdDriver!: MdDriver;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdSubcontractor) readonly mdSubcontractor!: MdSubcontractor;
  @Inject(() => MdUser) readonly mdUser!: MdUser;
  @Inject(() => MdVehicle) readonly mdVehicle!: MdVehicle;
  @Inject(() => MdVehicleType) readonly mdVehicleType!: MdVehicleType;
  @Inject(() => Registration) readonly registration!: Registration;

  readonly authenticationState: Observable<AuthenticationState>;
  readonly lastKnownAuthenticationState: Observable<AuthenticationState>;
  readonly authenticated = pureComputed(() => this.authenticationState() === 'authenticated');
  readonly userLoggedIn: Observable<boolean>;
  /**
   * Name and password of the user who is logged in. They are only kept in memory, so modules that open later have the
   * name, but no password.
   */
  readonly userLoginData: Observable<{ user: string; password: string }>;
  /**
   * The values of the fields when they last matched the registration. If a field has another value now, the driver has
   * changed it.
   */
  private readonly known: Record<string, unknown> = {};

  /** Whether a co-driver is needed: "no", "optional", or another value if there has to be one. */
  readonly coDriverNeeded: Observable<string>;
  readonly driverRegistered = pureComputed(() => !!this.registeredDriverId());
  readonly coDriverRegistered = pureComputed(() => !!this.registeredCoDriverId());
  readonly registeredComplete = observable(false);
  /** 1 if all required drivers are registered, else 0. */
  readonly _registrationState: Observable<number>;
  readonly driverIdPassword = observable('');
  readonly coDriverIdPassword = observable('');
  readonly driverSignatureEnable: Observable<string>;
  readonly driverSignature = observable('');
  readonly driverSignatureLength = observable(0);
  readonly driverSignerName = observable('');
  readonly coDriverSignatureEnable: Observable<string>;
  readonly coDriverSignature = observable('');
  readonly coDriverSignatureLength = observable(0);
  readonly coDriverSignerName = observable('');
  /** The `RegistrationType` of the driver, or an empty text if there is none. */
  driverRegistrationType = '';
  /** The last successful registration of the drivers. It is restored if a new one fails. */
  rollbackDriverId: string;
  rollbackCoDriverId: string;
  /** The typed numbers, while the last successful registration is restored. */
  driverEditfieldInput = '';
  codriverEditfieldInput = '';

  /**
   * The lists of master data. Each has four members: all entries, those that the page shows, the selected one and the
   * typed text.
   */
  readonly driverList: ObservableArray<MasterDataEntry>;
  readonly viewDriverList = observableArray<MasterDataEntry>();
  readonly selectedDriver = observable<Selected>();
  readonly searchTextDriver = observable<string | undefined>();
  readonly coDriverList: ObservableArray<MasterDataEntry>;
  readonly viewCoDriverList = observableArray<MasterDataEntry>();
  readonly selectedCoDriver = observable<Selected>();
  readonly searchTextCoDriver = observable<string | undefined>();
  readonly subcontractorList: ObservableArray<MasterDataEntry>;
  readonly viewSubcontractorList = observableArray<MasterDataEntry>();
  readonly selectedSubcontractor = observable<Selected>();
  readonly searchTextSubcontractor = observable<string | undefined>();
  readonly userList: ObservableArray<MasterDataEntry>;
  readonly viewUserList = observableArray<MasterDataEntry>();
  readonly selectedUser = observable<Selected>();
  readonly searchTextUser = observable<string | undefined>();
  readonly vehicleList: ObservableArray<MasterDataEntry>;
  readonly viewVehicleList = observableArray<MasterDataEntry>();
  readonly selectedVehicle = observable<Selected>();
  readonly searchTextVehicle = observable<string | undefined>();
  readonly trailerList: ObservableArray<MasterDataEntry>;
  readonly viewTrailerList = observableArray<MasterDataEntry>();
  readonly selectedTrailer = observable<Selected>();
  readonly searchTextTrailer = observable<string | undefined>();
  readonly vehicleTypeList: ObservableArray<VehicleTypeEntry>;
  /** The vehicle and the trailer that the lists have selected, not the driver. */
  _offeredVehicle?: MasterDataEntry;
  _offeredTrailer?: MasterDataEntry;

  /** Whether only trailers of the master data may be coupled. */
  checkTrailerMasterData: unknown = false;
  /** Modes in which the list of vehicles is reduced by their positions. */
  readonly gpsLogonMode: number[] = [
    VehicleLogon.DRAVIK_GPS,
    VehicleLogon.BOTH_DRAVIK,
    VehicleLogon.DRAVIK_DRAVIK_GPS_DIALOG,
    VehicleLogon.DRAVIK_GPS_DIALOG,
  ];
  /** Modes in which the device connects with the box of the registered vehicle. */
  readonly btLogonMode: number[] = [
    VehicleLogon.BOTH_DRAVIK_DIALOG,
    VehicleLogon.DIALOG,
    VehicleLogon.DRAVIK,
    VehicleLogon.HYBRID_DRAVIK,
    VehicleLogon.BOTH_DRAVIK,
    VehicleLogon.DRAVIK_DRAVIK_GPS_DIALOG,
  ];
  readonly vehicleFleets = observableArray<Fleet>();
  readonly trailerFleets = observableArray<Fleet>();
  readonly lastRegisteredVehicleNo = observable('');
  /** The `RegistrationType` of the vehicle, or an empty text if there is none. */
  vehicleRegistrationType = '';
  /** The last successful registration of a vehicle. It is restored if a new one fails. */
  rollbackVehicleNo: string;
  rollbackVehicleRegNo: string;
  rollbackVehicleSubType: string;
  rollbackVehicleFleets: Fleet[];
  rollbackVehicleRegistrationType = '';
  rollbackSelectedVehicle: Selected;
  /** `viewVehicleList`, with the vehicles whose boxes a search has found. */
  readonly viewMatchedVehicleList = pureComputed(() => {
    this._showNearbyBoxes(this.baseVm.periphery.btSearchResult());
    return this.viewVehicleList();
  });
  /** How vehicles nearby are searched: "gprs" by their positions, "bt" by their boxes, or "both". */
  readonly typeOfRadiusSearch = observable('');
  readonly trailerSearchOn = observable(false);
  searchVehicleDataTimer?: LongTimer;
  searchTrailerDataTimer?: LongTimer;

  /** The couple state that was last requested from the back-end. */
  readonly lastCouple = observable(new CoupleState());
  /**
   * The couple state. It is the same object as in the registration, so a change of its members changes both. This ends
   * when the registration gets a new object.
   */
  readonly currentCouple: Observable<CoupleState>;
  /** The loading units of the vehicle (1) and of the trailer (2). */
  readonly coupledLoadingUnit1: Observable<string>;
  readonly viewLoadingUnitList1 = observableArray<LoadingUnit>();
  readonly viewSelectedLoadingUnit1 = observable<LoadingUnit | null | undefined>();
  readonly viewSearchTextLoadingUnit1 = observable<string | undefined>();
  readonly coupledLoadingUnit2: Observable<string>;
  readonly viewLoadingUnitList2 = observableArray<LoadingUnit>();
  readonly viewSelectedLoadingUnit2 = observable<LoadingUnit | null | undefined>();
  readonly viewSearchTextLoadingUnit2 = observable<string | undefined>();

  constructor(readonly baseVm: RegistrationParent) {
    Container.fillInjectionsOf(this);
    const { model, registration, mdSettings } = this;
    Object.assign(this, copySettings(mdSettings));
    updateObservables(this, fieldGetters, registration.getRegistration());
    this.showRegistration(registration.getRegistration());

    this.authenticationState = observable(model.getAuthenticationState());
    this.lastKnownAuthenticationState = observable(model.getLastKnownAuthenticationState());
    this.userLoggedIn = observable(model.isUserLoggedIn());
    this.userLoginData = observable({ user: model.getLoggedInUser(), password: '' });
    this._registrationState = observable(registration.getRegistrationState());
    this.coDriverNeeded = observable(mdSettings.getGroup('core.registration.coDriver').enable);
    this.driverSignatureEnable = observable(mdSettings.getGroup('core.registration.driver.signature').enable);
    this.coDriverSignatureEnable = observable(
      mdSettings.getGroup('core.registration.coDriver.signature').enable,
    );

    this.driverList = observableArray(this.mdDriver.sorted());
    this.coDriverList = observableArray(this.mdDriver.sorted());
    this.subcontractorList = observableArray(this.mdSubcontractor.sorted());
    this.userList = observableArray(this.mdUser.sorted());
    this.vehicleList = observableArray(this.mdVehicle.getVehicle());
    this.trailerList = observableArray(this.mdVehicle.getTrailer());
    this.vehicleTypeList = observableArray(this.mdVehicleType.getData());

    this.rollbackDriverId = this.driverId();
    this.rollbackCoDriverId = this.coDriverId();
    this.rollbackVehicleNo = this.vehicleNo();
    this.rollbackVehicleRegNo = this.vehicleRegNo();
    this.rollbackVehicleSubType = this.vehicleSubType();
    this.rollbackVehicleFleets = this.vehicleFleets();

    this.currentCouple = observable(registration.getCurrentCouple());
    this.coupledLoadingUnit1 = observable(registration.getLoadingUnitNo1());
    this.coupledLoadingUnit2 = observable(registration.getLoadingUnitNo2());

    const listen = <A extends unknown[]>(signal: Signal<A>, listener: (...values: A) => void) =>
      subscribe(baseVm, signal.add, signal.remove, listener.bind(this));
    listen(model.userLoginChangedEvent, this._userLoginChanged);
    listen(model.authenticationStateChangedEvent, this._authenticationStateChanged);
    listen(registration.registrationChangedEvent, this._onRegistrationChanged);
    listen(registration.registrationStateChangedEvent, this._onRegistrationStateChanged);
    listen(registration.coupleStateChangedEvent, this._onCoupleStateChanged);
    listen(registration.vehicleCoupleChangedEvent, this._onVehicleCoupleChanged);
    listen(registration.driverLicenseCheckChangedEvent, this._onDriverLicenseCheckChanged);
    listen(this.mdVehicle.changedEvent, this._onVehiclesChanged);
    const rule = mdSettings.getSettings('core.masterData.checkTrailerMasterData');
    this.checkTrailerMasterData =
      this._evaluate(rule, {}, 'setCheckTrailerMasterData', 'checkTrailerMasterData') ?? false;
  }

  destroy(): void {
    this.stopSearchVehicleDataTimer();
    this.stopSearchVehicleDataTimer('TRAILER');
  }

  _onRegistrationChanged(changes: ChangeMap, record: RegistrationRecord): void {
    this.showRegistration(record);
    this.baseVm.onRegistrationChanged?.(changes, record);
  }

  _onRegistrationStateChanged(state: number): void {
    this._registrationState(state);
  }

  _onDriverLicenseCheckChanged(): void {
    this.driverLicenseCheckAppointment(this.registration.getDriverLicenseCheckAppointment());
    this.driverLicenseCheckSeverity(this.registration.getDriverLicenseCheckSeverity());
  }

  _authenticationStateChanged(state: AuthenticationState, lastKnownState: AuthenticationState): void {
    this.authenticationState(state);
    this.lastKnownAuthenticationState(lastKnownState);
  }

  _userLoginChanged(isLoggedIn: boolean, login = { user: '', password: '' }): void {
    Object.assign(this.userLoginData(), { user: login.user, password: login.password });
    this.userLoggedIn(isLoggedIn);
  }

  /** Returns the value of a setting's expression, in which `self` is this view model. Returns undefined if it fails. */
  _evaluate(text: string, inputs: object, functionName: string, setting: string): unknown {
    const source = { tags: ['registration'], module: 'viewmodel/registrationVm', functionName };
    return evaluateSetting(text, { self: this, ...inputs }, { ...source, fault: `${setting} Syntax` });
  }

  /**
   * Remembers that the values in these fields are being registered. So the answer may replace them, unlike values that
   * the driver types later.
   */
  _noteRegistered(...names: (keyof RegistrationFields)[]): void {
    for (const name of names) this.known[name] = this[name]();
  }

  private showRegistration(record: RegistrationRecord): void {
    updateFields(this, record, this.known, this.model.openCheck.isOpen());
    this.vehicleFleets(record.vehicle.fleets);
    this.trailerFleets(record.trailer.fleets);
  }
}

applyMixin(RegistrationVm.prototype, operations);
delegateMembers(RegistrationVm, delegatedMembers);
