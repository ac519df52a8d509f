import type { Registration as RegistrationContract } from '../../contracts/registration';
import { AppInfo } from '../../core/appInfo';
import { applyMixin } from '../../core/applyMixin';
import type { DateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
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
import { Registration as RegistrationRecord } from '../data/registrationRecord';
import { OpenCheck } from '../openCheck';
import { GeoModule } from '../positions/geoModule';
import type { Repository } from '../repository/repository';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { VehicleLogon } from '../utils/appConstants';
import type { DriverEvent } from '../webservice/requests/archiveEntries';
import { WebService } from '../webservice/webservice';
import type { Entry } from './applyEntry';
import { changeOperations } from './changeRegistration';
import { DerivedValues } from './derivedValues';
import { drivers } from './driverRegistration';
import { type Getters, getters } from './getters';
import { registrationAnswers } from './registrationAnswers';
import { type ChangeMap, findChanges, isAnyChanged, itemNames } from './registrationItems';
import { registrationRequests } from './registrationRequests';
import { storedTachoArchive } from './storedTachoArchive';
import { UnconfirmedChanges } from './unconfirmedChanges';
import { vehicleBox } from './vehicleBox';
import { isSameVehicle, type NamedVehicle } from './vehicleNames';
import { COUPLE_STATE, type VehicleCoupleChange, vehicles } from './vehicleRegistration';

/** The members of the central model that the registration uses. */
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
  sendDriverEvent(event: DriverEvent, commentText: string, images?: readonly Image[] | null): Promise<void>;
  sendInsertComment(
    subject: string,
    hash: string,
    id: string | number | null | undefined,
    text: string,
    images?: readonly Image[] | null,
  ): Promise<void>;
}

const operations = {
  ...changeOperations,
  ...registrationRequests,
  ...registrationAnswers,
  ...vehicles,
  ...vehicleBox,
  ...drivers,
  ...storedTachoArchive,
};
type Operations = typeof operations;

export interface Registration extends Operations, Getters {}

/** Knows who drives what with this device, for whom and on which tour. Sends each change to the back-end once. */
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
  /**
   * Dispatched if the answer to a registration that the office has asked for was ignored, because the driver is
   * checking a vehicle. The back-end has to be asked again after the check.
   */
  readonly answerIgnoredEvent = new Signal();
  readonly registrationStateChangedEvent = new Signal<[state: number]>();
  readonly tachoArchiveLogChangedEvent = new Signal();
  readonly driverLicenseCheckChangedEvent = new Signal();
  readonly coupleStateChangedEvent = new Signal<[states: CoupleState[]]>();
  readonly vehicleCoupleChangedEvent = new Signal<[change: VehicleCoupleChange]>();

  /** Changed in place and never replaced, because other services hold it. */
  record = new RegistrationRecord();
  coupleState = new CoupleState();
  /** A `VehicleLogon`. */
  logonMode: unknown = VehicleLogon.BOTH_DRAVIK_DIALOG;
  readonly derived: DerivedValues;
  model!: RegistrationModel;
  unconfirmedChanges!: UnconfirmedChanges;
  /** Whether the device has registered a vehicle, and the back-end has not answered yet which number it uses for it. */
  isVehicleNew = false;
  /** Number of the vehicle whose distance is being measured. */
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
    this.unconfirmedChanges = this.createUnconfirmedChanges();
    await this.readStored();
    await this.unconfirmedChanges.finish().catch(ignoreError);
    this.mdSettings.addListener(this.onSettingsChanged, this);
    this.onSettingsChanged();
    this.webService.onAuthenticationStateChanged((state) => {
      if (state === 'blocked') this.onBlocked().catch(ignoreError);
    });
    this._signalRegistrationChange({});
  }

  /**
   * Called when training mode ends. Drops changes from practice that could not be sent, so that the back-end never
   * receives them.
   */
  dropUnconfirmedChanges(): void {
    this.unconfirmedChanges.abandon();
    this.unconfirmedChanges = this.createUnconfirmedChanges();
  }

  /** Called after training mode. Reads the real registration again, which replaces the one from practice. */
  async reloadAfterTraining(): Promise<void> {
    const practised = this.record.clone();
    await this.readStored();
    const changes = findChanges(practised, this.record);
    if (isAnyChanged(changes)) this._signalRegistrationChange(changes);
    this.model.getNextDueDateForDriverLicenseCheck();
    // If training mode began before the last real change was sent, this change is sent now.
    await this.unconfirmedChanges.finish().catch(ignoreError);
    // Applies the registration again, because the settings may have changed during practice. Does not wait for the
    // answer of the back-end.
    this.reapply().catch(ignoreError);
  }

  /** Returns the record itself, not a copy. */
  getRegistration(): RegistrationRecord {
    return this.record;
  }

  /** Returns the last state that was set: 1 if the driver is registered, and the co-driver if one is needed; else 0. */
  getRegistrationState(): number {
    return this.state;
  }

  /** Sets and stores the state. If `state` is missing or false, the registered drivers determine it. */
  async setRegistrationState(state?: number | false | null): Promise<void> {
    const coDrivers = this.mdSettings.getSettings('core.registration.coDriver.enable');
    const isComplete = !!this.getDriverId() && (coDrivers !== 'mandatory' || !!this.getCoDriverId());
    this.updateState(state || state === 0 ? state : Number(isComplete));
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

  /** Measures the distance from 0 again, unless the same vehicle is only registered again. */
  resetDistanceFor(vehicle: NamedVehicle, former?: NamedVehicle): void {
    const { vehicleNo } = vehicle;
    if (!vehicleNo || vehicleNo === this.countedVehicle) return;
    this.countedVehicle = vehicleNo;
    if (former && isSameVehicle(former, vehicle)) return;
    this.geoModule.saveInitialPositionDistance(0).catch(ignoreError);
  }

  /**
   * Stores the record as a new registration, so that answers to earlier requests are ignored. Returns its row id, by
   * which answers to later requests are recognised.
   *
   * @param former the vehicle before; the app disconnects from its box
   */
  saveAsNew(former?: NamedVehicle): Promise<number> {
    const saving = this.save(former);
    const end = () => this.saves.delete(saving);
    this.saves.add(saving);
    saving.then(end, end);
    return saving;
  }

  private async save(former?: NamedVehicle): Promise<number> {
    const leaving = former && this.disconnectBoxOf(former).catch(ignoreError);
    const id = await this.repository.saveRegistration(this.record);
    await leaving;
    return id;
  }

  /** Resolves when all registrations that were entered until now are stored and are being sent. Never rejects. */
  async waitUntilSaved(): Promise<void> {
    await Promise.all(Array.from(this.saves, (saving) => saving.catch(() => undefined)));
  }

  /** Whether a newer registration is stored or being stored, so that answers to this one are ignored. */
  isReplaced(registrationId: number): boolean {
    return this.saves.size > 0 || registrationId !== this.record.dbId;
  }

  private createUnconfirmedChanges(): UnconfirmedChanges {
    return new UnconfirmedChanges(this.repository, (removed) => this.resendRegistration(removed));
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
    // The list is an observable, which must not be replaced. `initializeTrailer` fills it.
    const { _trailerList, ...members } = record;
    Object.assign(this.record, members);
    this.webService.setDeviceId(record.deviceId);
    this.initializeTrailer(trailers);
    this.updateState(Number.parseInt(state ?? '', 10) || 0);
    const couple = readSafely(() => coupleState && fromJSON(coupleState, CoupleState));
    this.setCurrentCouple(couple || new CoupleState(), false);
  }

  private updateState(state: number): void {
    this.state = state;
    this.registrationStateChangedEvent.dispatch(state);
  }

  private onSettingsChanged(): void {
    this.derived.compile();
    this.logonMode = this.mdSettings.getSettings('core.registration.vehicle.logonMode');
    this.reapply().catch(ignoreError);
  }

  /**
   * Ends the registration of a blocked device, but not during a check, because the driver signs for this vehicle. The
   * device may be accepted again by the end of the check.
   */
  private async onBlocked(): Promise<void> {
    if (!this.mdSettings.getSettings('core.registration.unregisterOnAuthBlock')) return;
    await this.openCheck.waitUntilEnded();
    if (this.webService.getAuthenticationState() !== 'blocked') return;
    const items: Entry['items'] = {};
    for (const name of itemNames) if (name !== 'deviceId') items[name] = null;
    await this.change({ items }, { blocking: true, discardOnFailure: true });
  }
}

applyMixin(Registration.prototype, operations);
for (const [name, read] of Object.entries(getters))
  Object.defineProperty(Registration.prototype, name, {
    value(this: Registration, record = this.record) {
      return read(record);
    },
  });
