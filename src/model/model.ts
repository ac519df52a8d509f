import type { Model as Contract } from '../contracts/model';
import { AppInfo } from '../core/appInfo';
import { AppStack } from '../core/appStack';
import { type DateTime, moment } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { TypedEventEmitter } from '../core/events';
import { FirstPage } from '../core/firstPage';
import { type HandedOn, handOn } from '../core/handOn';
import { ignoreError } from '../core/ignoreError';
import { runInSlices } from '../core/inSlices';
import { joinMembers } from '../core/joinMembers';
import type { LongTimer } from '../core/longTimer';
import { NamedTimers } from '../core/namedTimers';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { Bluetooth } from '../device/bluetooth';
import { Device } from '../device/device';
import { File } from '../device/file';
import { LocationManager } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { Navigation } from '../device/navigation';
import { Network } from '../device/network';
import { Phone } from '../device/phone';
import { Reporting, ReportingLevel } from '../device/reporting';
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
import { contents, Parts } from './contents';
import type { AdditionalText } from './data/additionalText';
import type { GeoPosition } from './data/geoPosition';
import type { MessageSet } from './data/messageSet';
import type { Registration as RegistrationRecord } from './data/registration';
import type { Transaction } from './data/task/transaction';
import { forLevels } from './data/taskLevel';
import { LanguageModule } from './device/languageModule';
import type { PlannedTask } from './driver/plannedTask';
import { DrivingLock } from './driving/drivingLock';
import { boxSource, DrivingState, positionSource } from './driving/drivingState';
import { TruckInfoModule } from './driving/truckInfoModule';
import { GeoFenceMonitor } from './geofences/geoFenceMonitor';
import { onlineTaskRules } from './onlineTaskRules';
import { type ActivityRecord, activities } from './operations/activities';
import { activityStatus, type DriverPause } from './operations/activityStatus';
import { agent } from './operations/agent';
import { attachments } from './operations/attachments';
import { authentication } from './operations/authentication';
import { backendQuestions } from './operations/backendQuestions';
import { backupData } from './operations/backupData';
import { checkpointRequests } from './operations/checkpointRequests';
import { clock } from './operations/clock';
import { dataLock } from './operations/dataLock';
import { deviceInfo } from './operations/deviceInfo';
import { deviceKey } from './operations/deviceKey';
import { deviceStatistics } from './operations/deviceStatistics';
import { driverRequests } from './operations/driverRequests';
import { driving } from './operations/driving';
import { dueDates } from './operations/dueDates';
import { equipment, type LastRequest } from './operations/equipment';
import { geofenceFlags } from './operations/geofenceFlags';
import { inactivity } from './operations/inactivity';
import { legacyStorage } from './operations/legacyStorage';
import { locationWatchdog } from './operations/locationWatchdog';
import { masterDataRecords } from './operations/masterDataRecords';
import { masterDataRequests } from './operations/masterDataRequests';
import { messageReceipts } from './operations/messageReceipts';
import { messenger, type UnreadCounts } from './operations/messenger';
import { onlineStatus } from './operations/onlineStatus';
import { openWorkflows } from './operations/openWorkflows';
import { persistedState } from './operations/persistedState';
import { placeGeofences } from './operations/placeGeofences';
import { reminders } from './operations/reminders';
import { serverProcessings } from './operations/serverProcessings';
import { settingsRequests } from './operations/settingsRequests';
import { type GeoStatEntry, SpeedSide, speedWatch } from './operations/speedWatch';
import { standalone } from './operations/standalone';
import { storage } from './operations/storage';
import { tachoArchive } from './operations/tachoArchive';
import { type GroupageTaskTimer, taskTimers } from './operations/taskTimers';
import { taskValues } from './operations/taskValues';
import { terminalEmulation } from './operations/terminalEmulation';
import { timeControlledTasks } from './operations/timeControlledTasks';
import { tourDeletion } from './operations/tourDeletion';
import { tourGeofences } from './operations/tourGeofences';
import { tourMerging } from './operations/tourMerging';
import { tourQueries } from './operations/tourQueries';
import { tourRequests } from './operations/tourRequests';
import { tourUpdates } from './operations/tourUpdates';
import { type AffectedTasks, tourUsage } from './operations/tourUsage';
import { track } from './operations/track';
import { transmission } from './operations/transmission';
import { uploads } from './operations/uploads';
import { type CheckRecord, vehicleCheck } from './operations/vehicleCheck';
import { wifiPositions } from './operations/wifiPositions';
import { GeoModule } from './positions/geoModule';
import { Registration } from './registration/registration';
import type { UnfinishedWork } from './repository/pausedProcessings';
import { Repository } from './repository/repository';
import { OnlineTaskCategory } from './sending/onlineTaskCategory';
import { OnlineTasks } from './sending/onlineTasks';
import { WebserviceQueue } from './sending/webserviceQueue';
import { GroupageCache } from './tourData/groupageCache';
import type { AuthenticationState } from './webservice/auth/authProvider';
import type { PrivateJwk } from './webservice/auth/crypto';
import { WebService } from './webservice/webservice';

const operations = {
  ...activities,
  ...activityStatus,
  ...agent,
  ...attachments,
  ...authentication,
  ...backendQuestions,
  ...backupData,
  ...checkpointRequests,
  ...clock,
  ...dataLock,
  ...deviceInfo,
  ...deviceKey,
  ...deviceStatistics,
  ...driverRequests,
  ...driving,
  ...dueDates,
  ...equipment,
  ...geofenceFlags,
  ...inactivity,
  ...legacyStorage,
  ...locationWatchdog,
  ...masterDataRecords,
  ...masterDataRequests,
  ...messageReceipts,
  ...messenger,
  ...onlineStatus,
  ...openWorkflows,
  ...persistedState,
  ...placeGeofences,
  ...reminders,
  ...serverProcessings,
  ...settingsRequests,
  ...speedWatch,
  ...standalone,
  ...storage,
  ...tachoArchive,
  ...taskTimers,
  ...taskValues,
  ...terminalEmulation,
  ...timeControlledTasks,
  ...tourDeletion,
  ...tourGeofences,
  ...tourMerging,
  ...tourQueries,
  ...tourRequests,
  ...tourUpdates,
  ...tourUsage,
  ...track,
  ...transmission,
  ...uploads,
  ...vehicleCheck,
  ...wifiPositions,
};
type Operations = typeof operations;

export interface Model extends Operations, HandedOn<Parts, typeof contents> {}

/** All that is loaded before the queue and the registration start. Each takes the model, or does without it. */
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
 * The centre of the app: it starts the services of the data, keeps the state that outlives screens, and is how screens
 * reach the database, the back-end and the registration. Each file in `operations/` holds one concern.
 */
@Service()
export class Model extends Parts implements Contract {
  @Inject(() => AppStack) readonly appStack!: AppStack;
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
  @Inject(() => Repository) readonly _repository!: Repository;
  @Inject(() => WebService) readonly webService!: WebService;
  @Inject(() => WebserviceQueue) readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => GeoFenceMonitor) readonly geoFenceMonitor!: GeoFenceMonitor;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => GroupageCache) readonly groupageCache!: GroupageCache;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;

  readonly authenticationStateChangedEvent = new Signal<
    [state: AuthenticationState, lastKnownState: AuthenticationState]
  >();
  /** A login also tells who logged in, for the screen that registers the user. */
  readonly userLoginChangedEvent = new Signal<
    [isLoggedIn: boolean, login?: { user: string; password: string }]
  >();
  /** The minute has changed. */
  readonly timeChangedEvent = new Signal();
  readonly unreadMsgCntChangedEvent = new Signal<[counts: UnreadCounts]>();
  readonly dataLockEvent = new Signal<[locked: boolean]>();
  readonly transponderNoChangedEvent = new Signal<[no: string | null]>();
  readonly vehicleCheckDoneChangedEvent = new Signal<[done: boolean]>();
  readonly bluetoothChangedEvent = new Signal();
  readonly activitiesDataChangeEvent = new Signal();
  readonly geofenceStateChangedEvent = new Signal();
  readonly onActiveDriverPauseChangedEmitter = new TypedEventEmitter<DriverPause | null>();
  readonly onActiveDriverPauseChanged = this.onActiveDriverPauseChangedEmitter.event;
  readonly onBackendUrlChanged: WebService['onBackendUrlChanged'];

  onlineTasks!: OnlineTasks;
  lastOnlineState = false;
  currentDateTime: DateTime = moment();

  _authenticationState: AuthenticationState = 'unauthenticated';
  _lastKnownAuthenticationState: AuthenticationState = 'unauthenticated';
  _isUserLoggedIn = false;
  _webserviceJWK?: PrivateJwk;
  _lastBackendUrls: string[] = [];
  _navigationDeviceId = '';

  _userActivityListener?: () => void;
  /** These three by `elapsedTime`. */
  _lastUserActivity?: number;
  _lastReportCheckTime = Number.NEGATIVE_INFINITY;
  _lastAutomaticReportUploadTime = Number.NEGATIVE_INFINITY;
  _reportCheckInProgress = false;
  _reportUpload: Promise<unknown> = Promise.resolve();
  _dataTransmissionTimer?: LongTimer;
  _airplaneModePopUpTimer?: LongTimer;

  /** As it was when the last answer was about to be merged. */
  _unfinishedWork: UnfinishedWork = { ids: new Set(), former: forLevels(() => ({})) };
  /** What an update would change that waits until the driver has ended his work on it. */
  pendingDeferredUpdateData?: AffectedTasks;
  /** Stored: a restart must not forget it. */
  _isTourUpdateDeferred = false;
  /** There while the tours of the last run are still to be read. Who needs them has it begin, and waits for its end. */
  toursToCome?: () => Promise<void>;
  /** The tour update that runs, or the last one. It never fails. */
  _tourUpdate: Promise<unknown> = Promise.resolve();
  _updateGroupageDeleteTimer?: LongTimer;

  _transponderNo: string | null = null;
  _unreadMsgCnt: UnreadCounts = { normal: 0, important: 0, emergency: 0 };
  readonly _subscribedMessages = new Set<MessageSet>();
  _lastUpdateLoadingUnitRequestTime: LastRequest | null = null;
  _lastUpdateMiscItemRequestTime: LastRequest | null = null;
  activeDriverPause: DriverPause | null = null;
  _activities: ActivityRecord[] = [];
  _activityHistory: ActivityRecord[] = [];
  _useActivityHistory = false;

  _vehicleCheckDone = false;
  _lastVehicleCheck: CheckRecord = {};
  _lastVehicleCheckDoneFromServer: CheckRecord = {};
  _lastVehicleCheckOrigin?: RegistrationRecord;
  _lastVehicleCheckTimeFromServer?: DateTime;
  _vehicleCheckTimer?: LongTimer;

  readonly _timers = new NamedTimers();
  _lockAppointmentsAfterUpdate = false;
  _lockETAAfterUpdate = false;
  /** The texts of the next alarm. */
  _alertList: AdditionalText[] = [];
  _timeControlledTasks: PlannedTask[] = [];
  _groupageTaskTimer: GroupageTaskTimer[] = [];
  /** As they were when training mode began. */
  _realTaskTimers: readonly GroupageTaskTimer[] = [];

  readonly _drivingLock = new DrivingLock((text) => this._log('_onDrivingStateChanged', text));
  readonly _driving = new DrivingState(this, positionSource, this._drivingLock);
  readonly _drivingD8 = new DrivingState(this, boxSource, this._drivingLock);
  readonly drivingStateChangedEvent = this._driving.changedEvent;
  readonly drivingStateChangedD8Event = this._drivingD8.changedEvent;
  _geoTrackTransmissionPromise?: Promise<void>;
  /** Since when the back-end refuses them, by `elapsedTime`, by the row of their first point. */
  readonly _refusedTracks = new Map<number, number>();

  readonly _speedCheck = new SpeedSide();
  readonly _speedStatistic = new SpeedSide();
  _generateGeoStatActivity = false;
  _geoStatTable: GeoStatEntry[] = [];
  _nextGeoStatEntry?: Pick<GeoStatEntry, 'startTime' | 'startMileage'>;

  /** Which geofences of the tour are watched. */
  _geoFencingSwitches = '';
  readonly _insideGeofence = { tour: false, stop: false, depot: false, vehicle: false };
  _geofenceTraMatchCon: readonly Transaction[] = [];

  _lastWifi = { state: 'unknown', bssid: '' };
  /** The positions of access points; null: nobody knows it yet. */
  readonly _accessPoints = new Map<string, GeoPosition | null>();
  _accessPointPositionLocked = false;
  locationWatchdogInterval?: ReturnType<typeof setInterval>;
  /** Since when there is no position, by `elapsedTime`, and when the receiver was last reset. */
  _locationOutage?: { start: number; lastReset?: number };

  _lastMobileAgentAppVersion?: string;
  _lastMobileAgentWebServicesAuthStatus?: number;
  /** Shared by all view models while the app runs. */
  private readonly sessionState: Record<string, unknown> = {};

  constructor() {
    super();
    Container.fillInjectionsOf(this);
    this.onBackendUrlChanged = this.webService.onBackendUrlChanged;
    this.processings.workLeftEvent.add((functionName) => this._retriggerTourUpdate(functionName));
    this.processings.workEndedEvent.add((tasks) => this._updateGeoFencingStates(tasks));
    this.workTransmission.handedOverEvent.add(() => this.transmitGeoTrack().catch(ignoreError));
  }

  /** Completes when the first screen can open. Tours come after it, unless it needs them. */
  async initialize(webservicePrefix: string, deviceType: string): Promise<void> {
    this.onlineTasks = new OnlineTasks(onlineTaskRules(this));
    this.webService.initialize(deviceType, webservicePrefix, this.device.getUniqueDeviceId());
    await this._repository.initialize();
    await this._migrateLegacyStorage();
    const [hasTours] = await Promise.all([
      this._repository.hasTours(),
      this._initializeDeviceKey(),
      this.startMasterData(),
    ]);
    await Promise.all([
      this.startRegistration(),
      this.languageModule.initialize(this),
      this._loadUnreadMsgCnt(),
    ]);
    // First of all: what is triggered from now on sends only while the device is online.
    this.lastOnlineState = this.network.isOnline();
    await this.onlineTasks.initialize();
    await this.geoModule.initialize(this);
    this.followDevice();
    if (hasTours) this.toursToCome = Container.get(FirstPage).afterwardsOrSooner(() => this.startWithTours());
    else await this.startWork();
  }

  getRepository(): Repository {
    return this._repository;
  }

  getSessionState(): Record<string, unknown> {
    return this.sessionState;
  }

  _log(
    functionName: string,
    text: string,
    tags: string | string[] = 'application',
    values: Parameters<Reporting['report']>[5] = [],
    level = ReportingLevel.NORMAL,
  ): void {
    this.reporting.report(level, tags, 'model/model', functionName, text, values);
  }

  private async startMasterData(): Promise<void> {
    await this._loadPersistedState();
    await this.mdStorage.initialize(this, this.device);
    await this.mdSettings.initialize(this, this.device, this.mdm);
    await this.trainingMode.initialize({
      isWorkflowActive: (name) => this.isWorkflowActive(name),
      loadState: () => this._loadPersistedState(),
      keepReal: () => this._keepRealTaskTimers(),
      deletePractisedTours: () => this._deletePractisedTours(),
      noteRequest: () => this.onlineTasks.set(OnlineTaskCategory.CATEGORY_REAL_TOURS, true),
      requestRealTours: (attempt) =>
        // Training mode may have been on again while the last attempt was on its way.
        this._tryUntilDone(OnlineTaskCategory.CATEGORY_REAL_TOURS, undefined, attempt, {
          replace: true,
          isNews: true,
        }),
      fetchTours: (sync) => this._fetchRealTours(sync),
    });
    await Promise.all(masterDataManagers.map((manager) => Container.get(manager).initialize(this)));
  }

  /** Its calls go through the queue. */
  private async startRegistration(): Promise<void> {
    this.webserviceQueue.initialize(this, await this._repository.loadWebserviceData());
    await this.registration.initialize(this);
  }

  /** Most devices that check vehicles have no tours, and are not to wait for any. */
  async fillGroupageCache(): Promise<void> {
    if (!(await this._repository.hasTours())) return;
    await this.openWork.check4ResumableProcessings().catch(ignoreError);
    await this.storedTours.readTours(runInSlices);
  }

  private async _fetchRealTours(sync: boolean): Promise<void> {
    const tours = await this.requestGroupageServerData(sync);
    await this._markStillOpen(tours.process());
    // It is repeated by itself.
    this.requestMessengerUpdate(sync, 'messengerUpdateResult').catch(ignoreError);
  }

  /** What cannot be read is reported. */
  private async startWithTours(): Promise<void> {
    this.groupageCache.reading = this.fillGroupageCache().catch(ignoreError);
    await this.groupageCache.reading;
    await this.startWork().catch(ignoreError);
    this.toursToCome = undefined;
  }

  private async startWork(): Promise<void> {
    await this._resumeDeferredUpdate().catch(ignoreError);
    this.followWork();
    // What was ended before the last run of the app came to its own end. No screen waits for it.
    this.workTransmission.enqueue().catch(ignoreError);
  }

  /** What happens to the device is followed from here on. Nothing of it reaches the tours. */
  private followDevice(): void {
    this.webService.onBackendUrlChanged((url) => this._onBackendUrlChanged(url));
    this.webService.onLockedChanged((locked) => this._onLockedChanged(locked));
    this._onLockedChanged(this.webService.getDataLock());
    this.phone.onAirplaneModeEnabledChanged((enabled) => this._onAirplaneModeChanged(enabled));
    this.transponder.onInfoChanged(() => this._sendDeviceInfo());
    this.mdm.onStateChanged((state) => this._onMobileAgentStatusChanged(state));
    this.mdm.onUpdateRequest((request) => this._onApplicationUpdateRequest(request));
    this.mdm.onTopMostAppChanged((app) => this._onAppSwitch(app));
    this.device.addVelocityScriptIntentListener(this._onTerminalEmuIntent, this);
    this.device.addUserPresentChangedListener(this._onUserPresentChanged, this);
    this.wifi.onConnectionChanged((connection) => this._onWifiConnectionChanged(connection));
    setInterval(() => this._onClock(), 1000);
  }

  /**
   * The rest can read or change tours: it is followed when they are there. One synchronous piece, which begins with how
   * things are now: nothing gets lost between its steps.
   */
  private followWork(): void {
    this.geoFenceMonitor.initialize(this);
    this.truckInfoModule.initialize(this);
    this.webService.onAuthenticationStateChanged((state) => this._onAuthenticationStateChanged(state));
    this._onAuthenticationStateChanged(this.webService.getAuthenticationState());
    this.mdSettings.addListener(this._onSettingsChanged, this);
    this._onSettingsChanged();
    const followNetwork = () => this.onNetworkChange(this.network.isOnline());
    this.network.addListener(followNetwork);
    followNetwork();
    this.trainingMode.start();
    setInterval(() => this._onTimerTick(), 5000);
    this.geoModule.addDrivingStateChangedListener((time, _position, state) =>
      this._driving.take(time, state),
    );
    this.geoModule.addListener(this._onNewPosition, this);
    this.truckInfoModule.addDrivingStateChangedListener((time, _position, state) =>
      this._drivingD8.take(time, state),
    );
  }

  /**
   * What the settings say takes effect at once. A value that breaks one part of it keeps neither the others from that
   * nor the app from starting: no better settings would ever reach it.
   */
  private _onSettingsChanged(): void {
    const reactions = [
      () => this.trainingMode.followSettings(),
      () => this.startDoneGroupageDataDeleteTimer(),
      () => this.startMaintenanceTasksTimer(),
      () => this._startDataTransmissionTimer(),
      () => this._planVehicleCheckReminder(),
      () => this._readActivityHistory(),
      () => this._followTimeControlledTasks(),
      () => this._planMileageRequests(),
      () => this._planLocationWatchdog(),
      () => this._updateAppointmentTimer(),
      () => this._updateETATimer(),
      () => this.getNextDueDateForDriverLicenseCheck(),
      () => this.getNextDueDateForInfotext(),
      () => this._onAirplaneModeChanged(false),
      () => this._onAirplaneModeChanged(this.phone.isAirplaneModeEnabled()),
      () => this.configureUserInactivityTimeout(),
      () => this._followGeoFencingSettings(),
      () => this._followSpeedSettings(),
      () => this._drivingLock.isOn() || this._drivingLock.release(),
      () => this.tourState.setInitialTourState(),
    ];
    for (const react of reactions)
      try {
        react();
      } catch (error) {
        ignoreError(error);
      }
  }

  private _planMileageRequests(): void {
    if (this.mdSettings.getSettings('core.dravik.validityTimeout'))
      this.truckInfoModule.startTimerForInvalidMileageData();
    else this.truckInfoModule.stopTimerForInvalidMileageData();
  }
}

joinMembers(Model.prototype, operations);
handOn(Model, contents);
