import type { Model as Contract } from '../contracts/model';
import { AppInfo } from '../core/appInfo';
import { type DelegatedMembers, delegateMembers } from '../core/delegateMembers';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { runInSlices } from '../core/inSlices';
import { Router } from '../core/router';
import { Bluetooth } from '../device/bluetooth';
import { Device } from '../device/device';
import { File } from '../device/file';
import { LocationManager } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { Navigation } from '../device/navigation';
import { Network } from '../device/network';
import { Phone } from '../device/phone';
import { Reporting } from '../device/reporting';
import { Store } from '../device/store';
import { Transponder } from '../device/transponder';
import { WiFi } from '../device/wifi';
import { InputProcessor } from '../masterData/inputProcessor';
import { MdAddress } from '../masterData/mdAddress';
import { MdAnonymous } from '../masterData/mdAnonymous';
import { MdBranches } from '../masterData/mdBranches';
import { MdBranding } from '../masterData/mdBranding';
import { MdChamber } from '../masterData/mdChamber';
import { MdComObject } from '../masterData/mdComObject';
import { MdContacts } from '../masterData/mdContacts';
import { MdCustomer } from '../masterData/mdCustomer';
import { MdDddDriverEvent } from '../masterData/mdDddDriverEvent';
import { MdDriver } from '../masterData/mdDriver';
import { MdLoadingUnit } from '../masterData/mdLoadingUnit';
import { MdMiscItem } from '../masterData/mdMiscItem';
import { MdPacking } from '../masterData/mdPacking';
import { MdReducedRepOrders } from '../masterData/mdReducedRepOrders';
import { MdRepOrders } from '../masterData/mdRepOrders';
import { MdSettings } from '../masterData/mdSettings';
import { MdStatus } from '../masterData/mdStatus';
import { MdStatusForChecklist } from '../masterData/mdStatusForChecklist';
import { MdStatusVehicleCheck } from '../masterData/mdStatusVehicleCheck';
import { MdStockLocation } from '../masterData/mdStockLocation';
import { MdStorage } from '../masterData/mdStorage';
import { MdStoragePoints } from '../masterData/mdStoragePoints';
import { MdSubcontractor } from '../masterData/mdSubcontractor';
import { MdTemplates } from '../masterData/mdTemplates';
import { MdTrainingData } from '../masterData/mdTrainingData';
import { MdUser } from '../masterData/mdUser';
import { MdVehicle } from '../masterData/mdVehicle';
import { MdVehicleType } from '../masterData/mdVehicleType';
import { delegatedMembers, ModelParts } from './modelParts';
import { onlineTaskRules } from './onlineTaskRules';
import type { Repository } from './repository/repository';
import { makeUniqueId } from './uniqueId';

export interface Model extends DelegatedMembers<ModelParts, typeof delegatedMembers> {}

/** Master data that are loaded before the queue and the registration start. */
const masterDataManagers: (new () => { initialize(model: Model): Promise<void> })[] = [
  InputProcessor,
  MdBranding,
  MdChamber,
  MdComObject,
  MdStatus,
  MdStatusVehicleCheck,
  MdStatusForChecklist,
  MdTemplates,
  MdTrainingData,
  MdLoadingUnit,
  MdMiscItem,
  MdBranches,
  MdContacts,
  MdDriver,
  MdPacking,
  MdStockLocation,
  MdVehicle,
  MdVehicleType,
  MdStoragePoints,
  MdSubcontractor,
  MdUser,
  MdRepOrders,
  MdReducedRepOrders,
  MdDddDriverEvent,
  MdAnonymous,
  MdAddress,
  MdCustomer,
];

/**
 * The centre of the app. It starts its parts, which `modelParts.ts` lists, and gives screens access to the database,
 * the back-end and the registration.
 */
@Service()
export class Model extends ModelParts implements Contract {
  @Inject(() => Router) readonly router!: Router;
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdStorage) readonly mdStorage!: MdStorage;
  @Inject(() => LocationManager) readonly locationManager!: LocationManager;
  @Inject(() => Bluetooth) readonly bluetooth!: Bluetooth;
  @Inject(() => Device) readonly device!: Device;
  @Inject(() => File) readonly file!: File;
  @Inject(() => Mdm) readonly mdm!: Mdm;
  @Inject(() => Navigation) readonly navigation!: Navigation;
  @Inject(() => Network) readonly network!: Network;
  @Inject(() => Phone) readonly phone!: Phone;
  @Inject(() => Store) readonly store!: Store;
  @Inject(() => Transponder) readonly transponder!: Transponder;
  @Inject(() => WiFi) readonly wifi!: WiFi;

  /** State that all view models share while the app runs. */
  private readonly sessionState: Record<string, unknown> = {};

  constructor() {
    super();
    Container.fillInjectionsOf(this);
  }

  /**
   * Resolves when the first screen can open. Stored tours are read after the first page is shown, or as soon as a
   * screen needs them.
   */
  async initialize(webservicePrefix: string, deviceType: string): Promise<void> {
    this.onlineTasks.setRules(onlineTaskRules(this));
    this.webService.initialize(deviceType, webservicePrefix, this.device.getUniqueDeviceId());
    await this.repository.initialize();
    await this.legacyStorage.migrateLegacyStorage();
    const [hasTours] = await Promise.all([
      this.repository.hasTours(),
      this.deviceKey.initializeDeviceKey(),
      this.startMasterData(),
    ]);
    await Promise.all([
      this.startRegistration(),
      this.languageModule.initialize(this),
      this.messenger.loadUnreadMsgCnt(),
    ]);
    // Set first, because the requests that the next steps trigger are only sent while the device is online.
    this.onlineTasks.lastOnlineState = this.network.isOnline();
    await this.onlineTasks.initialize();
    await this.geoModule.initialize(this);
    this.followDevice();
    if (hasTours)
      this.storedTours.toursToCome = Container.get(FirstPage).afterwardsOrOnDemand(() =>
        this.startWithTours(),
      );
    else await this.startWork();
  }

  getRepository(): Repository {
    return this.repository;
  }

  getSessionState(): Record<string, unknown> {
    return this.sessionState;
  }

  getActiveWorkflows(): string[] {
    return this.appStack.getActiveWorkflowList();
  }

  generateUniqueId(): string {
    return makeUniqueId();
  }

  private async startMasterData(): Promise<void> {
    await Promise.all([this.storedTexts.read(), this.tourState.readTourState()]);
    await this.mdStorage.initialize(this, this.device);
    await this.mdSettings.initialize(this, this.device, this.mdm);
    await this.trainingMode.initialize();
    await Promise.all(masterDataManagers.map((manager) => Container.get(manager).initialize(this)));
  }

  /** Starts the queue first, because the registration sends its calls through it. */
  private async startRegistration(): Promise<void> {
    this.webserviceQueue.initialize(this, await this.repository.loadWebserviceData());
    await this.registration.initialize(this);
  }

  /** Reads the stored tours. Most devices for vehicle checks have none, and lose no time here. */
  async fillGroupageCache(): Promise<void> {
    if (!(await this.repository.hasTours())) return;
    await this.openWork.check4ResumableProcessings().catch(ignoreError);
    await this.storedTours.readTours(runInSlices);
  }

  /**
   * Reads the stored tours, and then starts everything that needs them. Errors are reported, but do not stop the start.
   */
  private async startWithTours(): Promise<void> {
    this.groupageCache.reading = this.fillGroupageCache().catch(ignoreError);
    await this.groupageCache.reading;
    await this.startWork().catch(ignoreError);
    this.storedTours.toursToCome = undefined;
  }

  private async startWork(): Promise<void> {
    await this.tourUpdates.resumeDeferredUpdate().catch(ignoreError);
    this.followWork();
    // Queues work that the driver finished in the last run of the app. No screen waits for it.
    this.workTransmission.enqueue().catch(ignoreError);
  }

  /** Adds the listeners for the device. They do not change tours, so they are added before the tours are read. */
  private followDevice(): void {
    this.webService.onBackendUrlChanged((url) => this.deviceInfo.onBackendUrlChanged(url));
    this.webService.onLockedChanged((locked) => this.dataLock.onLockedChanged(locked));
    this.dataLock.onLockedChanged(this.webService.getDataLock());
    this.phone.onAirplaneModeEnabledChanged((enabled) => this.airplaneMode.onAirplaneModeChanged(enabled));
    this.transponder.onInfoChanged(() => this.deviceInfo.sendDeviceInfo());
    this.mdm.onStateChanged((state) => this.agent.onMobileAgentStatusChanged(state));
    this.mdm.onUpdateRequest((request) => this.agent.onApplicationUpdateRequest(request));
    this.mdm.onTopMostAppChanged((app) => this.agent.onAppSwitch(app));
    this.device.addVelocityScriptIntentListener(
      this.terminalEmulation.onTerminalEmuIntent,
      this.terminalEmulation,
    );
    this.device.addUserPresentChangedListener(this.inactivity.onUserPresentChanged, this.inactivity);
    this.inactivity.start().catch(ignoreError);
    this.wifi.onConnectionChanged((connection) => this.wifiPositions.onWifiConnectionChanged(connection));
    setInterval(() => this.clock.onClock(), 1000);
  }

  /**
   * Adds the listeners that may read or change tours. Called after the tours were read. Applies the present states at
   * once, without waiting for anything, so that no change is missed.
   */
  private followWork(): void {
    this.geoFenceMonitor.initialize(this);
    this.truckInfoModule.initialize(this);
    this.webService.onAuthenticationStateChanged((state) =>
      this.authentication.onAuthenticationStateChanged(state),
    );
    this.authentication.onAuthenticationStateChanged(this.webService.getAuthenticationState());
    this.mdSettings.addListener(this.onSettingsChanged, this);
    this.onSettingsChanged();
    const followNetwork = () => this.transmission.onNetworkChange(this.network.isOnline());
    this.network.addListener(followNetwork);
    followNetwork();
    setInterval(() => this.onTimerTick(), 5000);
    this.geoModule.addDrivingStateChangedListener((time, _position, state) =>
      this.driving.onPositions(time, state),
    );
    this.geoModule.addListener(this.speedWatch.onNewPosition, this.speedWatch);
    this.truckInfoModule.addDrivingStateChangedListener((time, _position, state) =>
      this.driving.onBox(time, state),
    );
  }

  private onTimerTick(): void {
    this.inactivity.logOffInactiveUser();
    this.officeChanges.carryOut();
    this.trainingMode.settle().catch(ignoreError);
    this.uploads.sendLogWhenDue();
  }

  /**
   * Applies the settings. If one part fails because of an invalid value, the others still follow. The app has to start
   * even then, because otherwise it would never receive better settings.
   */
  private onSettingsChanged(): void {
    const reactions = [
      () => this.trainingMode.onSettingsChanged(),
      () => this.tourDeletion.startDoneGroupageDataDeleteTimer(),
      () => this.taskTimers.startMaintenanceTasksTimer(),
      () => this.transmission.startDataTransmissionTimer(),
      () => this.vehicleCheck.planVehicleCheckReminder(),
      () => this.activities.readActivityHistory(),
      () => this.timeControlledTasks.applyTaskSettings(),
      () => this.planMileageRequests(),
      () => this.locationWatchdog.planLocationWatchdog(),
      () => this.reminders.updateAppointmentTimer(),
      () => this.reminders.updateETATimer(),
      () => this.taskTimers.getNextDueDateForDriverLicenseCheck(),
      () => this.taskTimers.getNextDueDateForInfotext(),
      () => this.airplaneMode.onAirplaneModeChanged(false),
      () => this.airplaneMode.onAirplaneModeChanged(this.phone.isAirplaneModeEnabled()),
      () => this.inactivity.configureUserInactivityTimeout(),
      () => this.tourGeofences.applyGeoFencingSettings(),
      () => this.speedWatch.applySpeedSettings(),
      () => this.driving.onSettingsChanged(),
      () => this.tourState.setInitialTourState(),
    ];
    for (const react of reactions)
      try {
        react();
      } catch (error) {
        ignoreError(error);
      }
  }

  private planMileageRequests(): void {
    if (this.mdSettings.getSettings('core.dravik.validityTimeout'))
      this.truckInfoModule.startTimerForInvalidMileageData();
    else this.truckInfoModule.stopTimerForInvalidMileageData();
  }
}

delegateMembers(Model, delegatedMembers);
