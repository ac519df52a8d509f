import type { Registration as RegistrationContract } from '../../contracts/registration';
import { AppInfo } from '../../core/appInfo';
import type { DateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { joinMembers } from '../../core/joinMembers';
import { fromJSON } from '../../core/json';
import { readSafely } from '../../core/readSafely';
import { Signal } from '../../core/signal';
import { Bluetooth } from '../../device/bluetooth';
import { Device } from '../../device/device';
import { Reporting } from '../../device/reporting';
import { Store } from '../../device/store';
import { MdSettings } from '../../masterData/mdSettings';
import { CoupleState } from '../data/coupleState';
import type { Image } from '../data/image';
import { Registration as RegistrationRecord } from '../data/registration';
import { OpenCheck } from '../openCheck';
import { GeoModule } from '../positions/geoModule';
import type { Repository } from '../repository/repository';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { VehicleLogon } from '../utils/appConstants';
import { WebService } from '../webservice/webservice';
import { answering } from './answering';
import { changing } from './changing';
import { DerivedValues } from './derivedValues';
import { drivers } from './drivers';
import { type Getters, getters } from './getters';
import { type ChangeMap, findChanges, isAnyChanged, itemNames } from './items';
import { OpenCalls } from './openCalls';
import { tachoArchive } from './tachoArchive';
import type { Entry } from './takeOver';
import { telling } from './telling';
import { vehicleBox } from './vehicleBox';
import { isSameVehicle, type NamedVehicle } from './vehicleNames';
import { COUPLE_STATE, type VehicleCoupleChange, vehicles } from './vehicles';

/** What the registration needs of the central model. */
export interface RegistrationModel {
  getRepository(): Repository;
  setBluetoothDeviceData(address: string, name: string, deviceType: string): Promise<unknown>;
  updateDepotGeoFencing(): Promise<unknown>;
  updateVehicleGeoFencing(): Promise<unknown>;
  /** Plans the next reminder of the driving licence. */
  getNextDueDateForDriverLicenseCheck(): void;
  sendSetInstructionStatus(
    hashes: string[],
    status: string,
    time: DateTime,
    signature?: string | null,
  ): Promise<void>;
  sendInsertDriverEvent(
    type: string,
    description: string,
    shortDescription: string,
    text: string,
    time: DateTime,
    driverNo: string,
    driverCardNo: string,
    vehicleRegNo: string,
    commentText: string,
    images?: readonly Image[] | null,
  ): Promise<void>;
  sendInsertComment(
    subject: string,
    hash: string,
    id: string | number | null | undefined,
    text: string,
    images?: readonly Image[] | null,
  ): Promise<void>;
}

const operations = {
  ...changing,
  ...telling,
  ...answering,
  ...vehicles,
  ...vehicleBox,
  ...drivers,
  ...tachoArchive,
};
type Operations = typeof operations;

export interface Registration extends Operations, Getters {}

/** Who drives what with this device, for whom and on which tour. Each change is told to the back-end once. */
@Service()
export class Registration implements RegistrationContract {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Bluetooth) readonly bluetooth!: Bluetooth;
  @Inject(() => Device) readonly device!: Device;
  @Inject(() => Store) readonly store!: Store;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => OpenCheck) readonly openCheck!: OpenCheck;
  @Inject(() => WebService) readonly webService!: WebService;
  @Inject(() => WebserviceQueue) readonly queue!: WebserviceQueue;

  readonly registrationChangedEvent = new Signal<[changes: ChangeMap, registration: RegistrationRecord]>();
  /** The answer to a renewal came during a check, and was not taken over: the office has to be asked again after it. */
  readonly renewalMissedEvent = new Signal();
  readonly registrationStateChangedEvent = new Signal<[state: number]>();
  readonly tachoArchiveLogChangedEvent = new Signal();
  readonly driverLicenseCheckChangedEvent = new Signal();
  readonly coupleStateChangedEvent = new Signal<[states: CoupleState[]]>();
  readonly vehicleCoupleChangedEvent = new Signal<[change: VehicleCoupleChange]>();

  /** Changed in place: other services keep it. */
  record = new RegistrationRecord();
  coupleState = new CoupleState();
  /** A `VehicleLogon`. */
  logonMode: unknown = VehicleLogon.BOTH_DRAVIK_DIALOG;
  readonly derived: DerivedValues;
  model!: RegistrationModel;
  openCalls!: OpenCalls;
  /** The back-end has not answered yet what it calls the vehicle. */
  isVehicleNew = false;
  /** The distance that is counted on from the mileage is that of this vehicle. */
  private countedVehicle = '';
  private state = 0;
  /** New registrations that are being stored. */
  private readonly saves = new Set<Promise<number>>();

  constructor() {
    Container.fillInjectionsOf(this);
    this.derived = new DerivedValues(this.record, this.mdSettings);
  }

  get repository(): Repository {
    return this.model.getRepository();
  }

  async initialize(model: RegistrationModel): Promise<void> {
    this.model = model;
    this.openCalls = this.makeOpenCalls();
    await this.readStored();
    await this.openCalls.finish().catch(ignoreError);
    this.mdSettings.addListener(this.onSettingsChanged, this);
    this.onSettingsChanged();
    this.webService.onAuthenticationStateChanged((state) => {
      if (state === 'blocked') this.onBlocked().catch(ignoreError);
    });
    this._signalRegistrationChange({});
  }

  /** When training mode ends: nobody tells the back-end in earnest what was practised and could not be told. */
  dropOpenCalls(): void {
    this.openCalls.abandon();
    this.openCalls = this.makeOpenCalls();
  }

  /** After training mode: the back-end has never heard of what was registered in it. */
  async readAnew(): Promise<void> {
    const practised = this.record.clone();
    await this.readStored();
    const changes = findChanges(practised, this.record);
    if (isAnyChanged(changes)) this._signalRegistrationChange(changes);
    this.model.getNextDueDateForDriverLicenseCheck();
    // Practice may have begun before the back-end had heard of the last change.
    await this.openCalls.finish().catch(ignoreError);
    // The settings may have changed since. Nobody waits for the back-end to hear of it.
    this.reapply().catch(ignoreError);
  }

  /** The record itself, not a copy. */
  getRegistration(): RegistrationRecord {
    return this.record;
  }

  /** 1 while all who have to drive are registered, else 0. */
  getRegistrationState(): number {
    return this.state;
  }

  /** Without a state, or with false, it follows from the drivers who are registered. */
  async setRegistrationState(state?: number | false | null): Promise<void> {
    const coDrivers = this.mdSettings.getSettings('core.registration.coDriver.enable');
    const isComplete = !!this.getDriverId() && (coDrivers !== 'mandatory' || !!this.getCoDriverId());
    this.takeState(state || state === 0 ? state : Number(isComplete));
    await this.repository.saveRegistrationState(String(this.state));
  }

  getLastTourNo(): Promise<string | undefined> {
    return this.repository.loadPersistantData('lastTourNo');
  }

  getLastVehicleNo(): Promise<string | undefined> {
    return this.repository.loadPersistantData('lastVehicleNoForPreset');
  }

  getLastDriverNo(): Promise<string | undefined> {
    return this.repository.loadPersistantData('lastDriverNoForPreset');
  }

  _signalRegistrationChange(changes: ChangeMap): void {
    this.registrationChangedEvent.dispatch(changes, this.record);
  }

  _signalTachoArchiveLogChange(): void {
    this.tachoArchiveLogChangedEvent.dispatch();
  }

  _signalDriverLicenseCheckChange(): void {
    this.driverLicenseCheckChangedEvent.dispatch();
  }

  /** Another vehicle has another mileage. The same one, registered again, goes on with its own. */
  countFor(vehicle: NamedVehicle, former?: NamedVehicle): void {
    const { vehicleNo } = vehicle;
    if (!vehicleNo || vehicleNo === this.countedVehicle) return;
    this.countedVehicle = vehicleNo;
    if (former && isSameVehicle(former, vehicle)) return;
    this.geoModule.saveInitialPositionDistance(0).catch(ignoreError);
  }

  /**
   * From now on answers to earlier calls are out of date. Gives the id by which those to later ones are known.
   *
   * @param former the vehicle before, whose box is let go
   */
  saveAsNew(former?: NamedVehicle): Promise<number> {
    const saving = this.save(former);
    const end = () => this.saves.delete(saving);
    this.saves.add(saving);
    saving.then(end, end);
    return saving;
  }

  private async save(former?: NamedVehicle): Promise<number> {
    const leaving = former && this.leaveBoxOf(former).catch(ignoreError);
    const id = await this.repository.saveRegistration(this.record);
    await leaving;
    return id;
  }

  /** Completes when what was entered until now is stored, and on its way to the back-end. It never fails. */
  async untilSaved(): Promise<void> {
    await Promise.all(Array.from(this.saves, (saving) => saving.catch(() => undefined)));
  }

  isReplaced(registrationId: number): boolean {
    return this.saves.size > 0 || registrationId !== this.record.dbId;
  }

  private makeOpenCalls(): OpenCalls {
    return new OpenCalls(this.repository, (removed) => this.tellAgain(removed));
  }

  private async readStored(): Promise<void> {
    const { repository } = this;
    const [record, trailers, state, coupleState, lastVehicleNo] = await Promise.all([
      repository.loadRegistration(),
      repository.loadTrailerData(),
      repository.loadRegistrationState(),
      repository.loadPersistantData(COUPLE_STATE),
      this.getLastVehicleNo(),
    ]);
    this.countedVehicle = lastVehicleNo ?? '';
    // The list is watched, and comes with the trailers.
    const { _trailerList, ...members } = record;
    Object.assign(this.record, members);
    this.webService.setDeviceId(record.deviceId);
    this.initializeTrailer(trailers);
    this.takeState(Number.parseInt(state ?? '', 10) || 0);
    const couple = readSafely(() => coupleState && fromJSON(coupleState, CoupleState));
    this.setCurrentCouple(couple || new CoupleState(), false);
  }

  private takeState(state: number): void {
    this.state = state;
    this.registrationStateChangedEvent.dispatch(state);
  }

  private onSettingsChanged(): void {
    this.derived.compile();
    this.logonMode = this.mdSettings.getSettings('core.registration.vehicle.logonMode');
    this.reapply().catch(ignoreError);
  }

  /** A check keeps the vehicle that the driver has looked at. By its end the device may be accepted again. */
  private async onBlocked(): Promise<void> {
    if (!this.mdSettings.getSettings('core.registration.unregisterOnAuthBlock')) return;
    await this.openCheck.untilEnded();
    if (this.webService.getAuthenticationState() !== 'blocked') return;
    const items: Entry['items'] = {};
    for (const name of itemNames) if (name !== 'deviceId') items[name] = null;
    await this.change({ items }, { blocking: true, discardOnFailure: true });
  }
}

joinMembers(Registration.prototype, operations);
for (const [name, read] of Object.entries(getters))
  Object.defineProperty(Registration.prototype, name, {
    value(this: Registration, record = this.record) {
      return read(record);
    },
  });
