/*
 * Gathers the parts of the model as injected fields on one abstract class, and pairs that class
 * with a table of member names grouped by field. The class holds no logic; code that has it
 * reaches a part through its public field. The keys of the table are field names of ModelParts,
 * not class names, so a renamed field needs the same rename in the table. The const assertion
 * keeps each member name as a literal type, and the satisfies clause checks the whole table
 * against DelegatedNames of ModelParts at compile time. A part without a key in the table, such as
 * openCheck, offers nothing through the table but can still be reached through its field.
 */
import { AppStack } from '../core/appStack';
import type { DelegatedNames } from '../core/delegateMembers';
import { Inject } from '../core/dependencyInjection';
import { LanguageModule } from './appearance/languageModule';
import { TruckInfoModule } from './box/truckInfoModule';
import { Clock } from './clock';
import { Agent } from './device/agent';
import { AirplaneMode } from './device/airplaneMode';
import { Authentication } from './device/authentication';
import { BackendQuestions } from './device/backendQuestions';
import { BackupData } from './device/backupData';
import { BluetoothDevices } from './device/bluetoothDevices';
import { DataLock } from './device/dataLock';
import { DeviceInfo } from './device/deviceInfo';
import { DeviceKey } from './device/deviceKey';
import { Inactivity } from './device/inactivity';
import { LegacyStorage } from './device/legacyStorage';
import { LocationWatchdog } from './device/locationWatchdog';
import { MasterDataRecords } from './device/masterDataRecords';
import { MasterDataRequests } from './device/masterDataRequests';
import { SettingsRequests } from './device/settingsRequests';
import { Standalone } from './device/standalone';
import { TerminalEmulation } from './device/terminalEmulation';
import { Uploads } from './device/uploads';
import { WifiPositions } from './device/wifiPositions';
import { Activities } from './driver/activities';
import { TachoArchive } from './driver/tachoArchive';
import { TaskTimers } from './driver/taskTimers';
import { TimeControlledTasks } from './driver/timeControlledTasks';
import { OnlineStatus } from './driverWork/onlineStatus';
import { OpenWork } from './driverWork/openWork';
import { PausedProcessings } from './driverWork/pausedProcessings';
import { Processings } from './driverWork/processings';
import { TaskValues } from './driverWork/taskValues';
import { Track } from './driverWork/track';
import { Transmission } from './driverWork/transmission';
import { WorkTransmission } from './driverWork/workTransmission';
import { Driving } from './driving/driving';
import { DrivingLock } from './driving/drivingLock';
import { SpeedWatch } from './driving/speedWatch';
import { GeoFenceMonitor } from './geofences/geoFenceMonitor';
import { GeofenceFlags } from './geofences/geofenceFlags';
import { PlaceGeofences } from './geofences/placeGeofences';
import { TourGeofences } from './geofences/tourGeofences';
import { Attachments } from './messages/attachments';
import { Messenger } from './messages/messenger';
import { OfficeChanges } from './officeChanges';
import { OpenCheck } from './openCheck';
import { GeoModule } from './positions/geoModule';
import { Registration } from './registration/registration';
import { Repository } from './repository/repository';
import { FailedCalls } from './sending/failedCalls';
import { OnlineTasks } from './sending/onlineTasks';
import { QueueValues } from './sending/queueValues';
import { WebserviceQueue } from './sending/webserviceQueue';
import { StoredTexts } from './storedTexts';
import { AddressMasterData } from './tourData/addressMasterData';
import { GroupageCache } from './tourData/groupageCache';
import { StoredTours } from './tourData/storedTours';
import { TourQueries } from './tourData/tourQueries';
import { TourState } from './tourData/tourState';
import { UpdateLocks } from './tourData/updateLocks';
import { Reminders } from './tours/reminders';
import { ServerProcessings } from './tours/serverProcessings';
import { TourDeletion } from './tours/tourDeletion';
import { TourMerging } from './tours/tourMerging';
import { TourRequests } from './tours/tourRequests';
import { TourUpdates } from './tours/tourUpdates';
import { TrainingMode } from './trainingMode';
import { TrainingState } from './trainingState';
import { Equipment } from './vehicle/equipment';
import { VehicleChecks } from './vehicle/vehicleChecks';
import { WebService } from './webservice/webservice';

/**
 * The parts of the model, from the lowest to the highest. Each part owns its state, and injects the other parts that it
 * needs.
 */
export abstract class ModelParts {
  /**
   * Each part is passed to Inject as an arrow function, so that Inject can put off reading the
   * class. Decorators run while this module loads, and if parts import each other in a circle, a
   * directly named class could still be undefined then. The exclamation mark only silences the
   * compiler's check that a field is assigned; it gives the field no value. A class that reads
   * such fields in its own constructor has to fill them first, as OfficeChanges does with
   * Container.fillInjectionsOf.
   */
  @Inject(() => AppStack) readonly appStack!: AppStack;
  @Inject(() => Clock) readonly clock!: Clock;
  /**
   * Has no key in the table; OfficeChanges is a user of it. While isDriverAtWork returns true,
   * stored office changes stay in their list, and endedEvent makes OfficeChanges try them again.
   * If a change leaves the registration with another driver or vehicle, restart is called on this
   * part. A change noted during a check is therefore kept first, and applied after the check has
   * ended.
   */
  @Inject(() => OpenCheck) readonly openCheck!: OpenCheck;
  /**
   * The table gives address, customer and anonymous master data the same five operations here:
   * load, load the last update time, update, expire and delete. The names in the table, such as
   * loadPersistantGroup, are the ones that callers use, so a new spelling has to be made in the
   * part, the table and the callers together.
   */
  @Inject(() => Repository) readonly repository!: Repository;
  /**
   * OfficeChanges builds two lists on this part, one under the key OFFICE_CHANGES and one under
   * CHANGES_IN_TRAINING. The keys must stay different, because a change can be in both lists at
   * once while it is being practised. What the lists keep here is how changes left by the last run
   * are still there when OfficeChanges starts.
   */
  @Inject(() => StoredTexts) readonly storedTexts!: StoredTexts;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  /**
   * Has no key in the table, although the table does offer members for address master data. Those
   * belong to other parts: loadAddressMasterData and its relatives to repository, and
   * requestAddressUpdate to masterDataRecords.
   */
  @Inject(() => AddressMasterData) readonly addressMasterData!: AddressMasterData;
  @Inject(() => StoredTours) readonly storedTours!: StoredTours;
  /**
   * The table splits work on groupage data by part: the getters and the subscriptions are here,
   * requests to the server are with tourRequests and tourUpdates, and deletion is with
   * tourDeletion.
   */
  @Inject(() => TourQueries) readonly tourQueries!: TourQueries;
  /**
   * The readonly modifier only stops the field from being assigned again. It does not freeze the
   * part, for which the table offers setters such as setTourState and setGateObject next to the
   * getters.
   */
  @Inject(() => TourState) readonly tourState!: TourState;
  @Inject(() => UpdateLocks) readonly updateLocks!: UpdateLocks;
  @Inject(() => GroupageCache) readonly groupageCache!: GroupageCache;
  /**
   * Spelled with a capital S, as is its key in the table, whereas webserviceQueue below has a
   * small one. The two are separate parts, and the queue has no key.
   */
  @Inject(() => WebService) readonly webService!: WebService;
  @Inject(() => OnlineTasks) readonly onlineTasks!: OnlineTasks;
  @Inject(() => FailedCalls) readonly failedCalls!: FailedCalls;
  @Inject(() => QueueValues) readonly queueValues!: QueueValues;
  @Inject(() => WebserviceQueue) readonly webserviceQueue!: WebserviceQueue;
  /**
   * Has no key in the table. OfficeChanges clones the result of getRegistration before it applies
   * a change, and afterwards compares the clone with the current registration. Without the clone,
   * an action that alters the registration in place would leave nothing to compare, and the open
   * check would not restart. When answerIgnoredEvent fires, OfficeChanges notes a
   * renewRegistration change with empty data.
   */
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  /**
   * Decides how OfficeChanges treats a change. While state is 'ending', no change is applied.
   * While training mode is enabled, a change is first added to the practised list and then applied
   * to practice. For example, if change A is noted in training and change B while training is
   * ending, practiceEndedEvent starts a run that applies A to the real data and then B. That event
   * is an object with an add method, so the table names properties as well as methods.
   */
  @Inject(() => TrainingState) readonly trainingState!: TrainingState;
  /**
   * Has no key in the table. Its start method must be called with the functions that apply the
   * changes; until then, note stores a change and the run returns without applying it. Runs are
   * chained on one promise, so two calls of carryOut follow each other and do not apply the same
   * change side by side. The listeners for openCheck, trainingState and registration are added in
   * its constructor, so it has to exist before their events can reach it.
   */
  @Inject(() => OfficeChanges) readonly officeChanges!: OfficeChanges;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;
  @Inject(() => OpenWork) readonly openWork!: OpenWork;
  /**
   * Has no key in the table. The triggers that the table offers, triggerTransmission and
   * triggerDataTransmission, belong to transmission.
   */
  @Inject(() => WorkTransmission) readonly workTransmission!: WorkTransmission;
  @Inject(() => Transmission) readonly transmission!: Transmission;
  /**
   * Three parts have similar names, so look at the key before adding a member to the table.
   * Beginning, ending and aborting a processing are listed here, pausing and continuing under
   * pausedProcessings, and setOpenProcessing and setCloseProcessing under serverProcessings.
   */
  @Inject(() => Processings) readonly processings!: Processings;
  @Inject(() => PausedProcessings) readonly pausedProcessings!: PausedProcessings;
  @Inject(() => Track) readonly track!: Track;
  @Inject(() => TaskValues) readonly taskValues!: TaskValues;
  @Inject(() => OnlineStatus) readonly onlineStatus!: OnlineStatus;
  @Inject(() => Activities) readonly activities!: Activities;
  /**
   * The table lists the timers of this part in pairs of start and stop, so a new timer needs both
   * names there if users of the table are to be able to end it. Other timers are listed with the
   * part they serve: timeControlledTasks, tourDeletion, vehicleCheck and driving.
   */
  @Inject(() => TaskTimers) readonly taskTimers!: TaskTimers;
  @Inject(() => TachoArchive) readonly tachoArchive!: TachoArchive;
  @Inject(() => TimeControlledTasks) readonly timeControlledTasks!: TimeControlledTasks;
  @Inject(() => Attachments) readonly attachments!: Attachments;
  @Inject(() => Messenger) readonly messenger!: Messenger;
  @Inject(() => WifiPositions) readonly wifiPositions!: WifiPositions;
  @Inject(() => LocationWatchdog) readonly locationWatchdog!: LocationWatchdog;
  @Inject(() => Authentication) readonly authentication!: Authentication;
  @Inject(() => Inactivity) readonly inactivity!: Inactivity;
  @Inject(() => AirplaneMode) readonly airplaneMode!: AirplaneMode;
  @Inject(() => DataLock) readonly dataLock!: DataLock;
  @Inject(() => DeviceKey) readonly deviceKey!: DeviceKey;
  @Inject(() => DeviceInfo) readonly deviceInfo!: DeviceInfo;
  @Inject(() => Agent) readonly agent!: Agent;
  @Inject(() => Uploads) readonly uploads!: Uploads;
  @Inject(() => BluetoothDevices) readonly bluetoothDevices!: BluetoothDevices;
  @Inject(() => BackupData) readonly backupData!: BackupData;
  @Inject(() => Standalone) readonly standalone!: Standalone;
  @Inject(() => TerminalEmulation) readonly terminalEmulation!: TerminalEmulation;
  @Inject(() => LegacyStorage) readonly legacyStorage!: LegacyStorage;
  /**
   * Requests for vehicles, drivers, packing and similar master data are listed here. Those for
   * addresses, customers and anonymous records are listed under masterDataRecords.
   */
  @Inject(() => MasterDataRequests) readonly masterDataRequests!: MasterDataRequests;
  @Inject(() => MasterDataRecords) readonly masterDataRecords!: MasterDataRecords;
  @Inject(() => SettingsRequests) readonly settingsRequests!: SettingsRequests;
  @Inject(() => BackendQuestions) readonly backendQuestions!: BackendQuestions;
  /**
   * The spelling of geofence varies between the parts: geofenceFlags, placeGeofences and
   * tourGeofences have a small f, while geoFenceMonitor has a capital one. The delegated members
   * vary too, as in updateDepotGeoFencing and getVehicleGeofenceMasterData, so copy these names
   * exactly.
   */
  @Inject(() => GeofenceFlags) readonly geofenceFlags!: GeofenceFlags;
  @Inject(() => PlaceGeofences) readonly placeGeofences!: PlaceGeofences;
  @Inject(() => TourGeofences) readonly tourGeofences!: TourGeofences;
  @Inject(() => GeoFenceMonitor) readonly geoFenceMonitor!: GeoFenceMonitor;
  /**
   * The field name is singular while the class name is plural. The table uses the field name, so
   * its key is vehicleCheck.
   */
  @Inject(() => VehicleChecks) readonly vehicleCheck!: VehicleChecks;
  @Inject(() => Equipment) readonly equipment!: Equipment;
  @Inject(() => Reminders) readonly reminders!: Reminders;
  @Inject(() => TourMerging) readonly tourMerging!: TourMerging;
  @Inject(() => TourUpdates) readonly tourUpdates!: TourUpdates;
  @Inject(() => TourRequests) readonly tourRequests!: TourRequests;
  @Inject(() => TourDeletion) readonly tourDeletion!: TourDeletion;
  @Inject(() => ServerProcessings) readonly serverProcessings!: ServerProcessings;
  /**
   * Has no key in the table. The lock members that the table offers, such as getDataLock and
   * unlockDisplay, belong to dataLock.
   */
  @Inject(() => DrivingLock) readonly drivingLock!: DrivingLock;
  /**
   * The table lists each member of this part twice, once plain and once with D8, such as
   * getDrivingState and getDrivingStateD8. In the event name the mark comes before the last word:
   * drivingStateChangedD8Event. Calling a plain member where its D8 counterpart is meant still
   * compiles if the types agree, so check the suffix.
   */
  @Inject(() => Driving) readonly driving!: Driving;
  @Inject(() => SpeedWatch) readonly speedWatch!: SpeedWatch;
  /**
   * Separate from trainingState: the table lists setTrainingMode and isTrainingModeWanted here,
   * but isTrainingModeEnabled and the two training events there. OfficeChanges injects
   * TrainingState and not this part, and goes by isTrainingModeEnabled, so do not swap the wanted
   * mode for the enabled one.
   */
  @Inject(() => TrainingMode) readonly trainingMode!: TrainingMode;
}

/** The members that the model offers to view models, settings and templates, by the part that they belong to. */
// biome-ignore format: a table
export const delegatedMembers = {
  appStack: ['getModulesForWorkflow', 'isWorkflowActive'],
  clock: ['currentDateTime', 'timeChangedEvent'],
  repository: [
    'savePersistantData', 'loadPersistantData', 'deletePersistantData', 'loadPersistantGroup',
    'savePersistantGroup', 'loadMasterData', 'saveMasterData', 'setMasterDataActive',
    'getPlannedActivationDateFromMasterData', 'deleteOldMasterData', 'deleteDatabase', 'queryDatabase',
    'getStatusHistoryByIds', 'getStatusHistory', 'getCompleteStatusHistory', 'loadImagesFromPool',
    'deleteOldImagesFromPool', 'loadAddressMasterData', 'loadLastAddressMasterDataUpdateDateTime',
    'updateAddressMasterData', 'expireAddressMasterData', 'deleteAddressMasterData', 'loadCustomerMasterData',
    'loadLastCustomerMasterDataUpdateDateTime', 'updateCustomerMasterData', 'expireCustomerMasterData',
    'deleteCustomerMasterData', 'loadAnonymousMasterData', 'loadLastAnonymousMasterDataUpdateDateTime',
    'updateAnonymousMasterData', 'expireAnonymousMasterData', 'deleteAnonymousMasterData',
  ],
  storedTours: ['toursToCome'],
  tourQueries: [
    'getGroupageDataForTasks', 'getGroupageDataForBarcode', 'getGroupageDataForBarcodeByCheckpoint',
    'getGroupageDataNotDone', 'getGroupageDataForFilter', 'subscribeForChanges', 'unsubscribeForChanges',
    'registerForGroupageDataUpdate', 'unregisterForGroupageDataUpdate',
  ],
  tourState: [
    'tourStateChangedEvent', 'getTourState', 'setTourState', 'getLastTourState', 'setLastTourState',
    'getTourContextNo', 'setTourContextNo', 'getCurrentLocationId', 'setCurrentLocationId', 'getLineCode',
    'setLineCode', 'getGateObject', 'setGateObject',
  ],
  updateLocks: ['getActiveUpdateLock', 'lockUpdates', 'unlockUpdates', 'executeWithinUpdateLock'],
  webService: [
    'onBackendUrlChanged', 'getBackendTime', 'getBackendUrl', 'getLastCoupleState',
    'getVehicleCheckDamageReport',
  ],
  onlineTasks: ['lastOnlineState'],
  failedCalls: ['saveFailedWebserviceCall'],
  trainingState: ['trainingModeChangedEvent', 'practiceEndedEvent', 'isTrainingModeEnabled'],
  openWork: ['check4ResumableProcessings', 'getResumableProcessings'],
  transmission: ['triggerTransmission', 'triggerDataTransmission', 'onNetworkChange'],
  processings: [
    'beginProcessing', 'saveStatusWithinProcessing', 'saveNewGroupageItemsWithinProcessing', 'endProcessing',
    'abortProcessing',
  ],
  pausedProcessings: [
    'pauseProcessing', 'continueProcessing', 'disableResumeProcessing', 'disableResumeProcessingAfterLogout',
    'endResumableProcessing', 'abortResumableProcessing', 'abortPreliminaryProcessings',
  ],
  track: ['transmitGeoTrack'],
  taskValues: [
    'saveTraPositionNo', 'restoreTraPositionNo', 'updatePalletsStorageRoomIsActive',
    'updateTransactionSorted', 'updateJobAppointmentShown', 'requestECMR',
  ],
  onlineStatus: ['addItemAndSetStatusOnline', 'sendOnlineStatus', 'requestCancelGroupageServiceStatus'],
  activities: [
    'activeDriverPause', 'onActiveDriverPauseChanged', 'onActiveDriverPauseChangedEmitter',
    'activitiesDataChangeEvent', 'transponderNoChangedEvent', 'getActivities', 'getActivityHistory',
    'saveActivity', 'deleteActivity', 'deleteActivityHistoryEntry', 'saveActivityStatus', 'getInitialMileage',
    'calcMileageByUnit', 'getTransponderNo', 'setTransponderNo', 'getUnfinishedTourAction',
    'setUnfinishedTourAction', 'saveActiveDriverPause', 'getActiveDriverPause',
  ],
  taskTimers: [
    'startMaintenanceTasksTimer', 'stopMaintenanceTasksTimer', 'startAlarmInfoTextTimer', 'stopAlarmInfoTextTimer',
    'startDrvLicenseCheckAppTimer', 'stopDrvLicenseCheckAppTimer', 'startDrvLicenseCheckHaltDetectTimer',
    'stopDrvLicenseCheckHaltDetectTimer', 'startReassignDeviceRemindTimer', 'stopReassignDeviceRemindTimer',
    'startGroupageTaskTimer', 'stopGroupageTaskTimer', 'getNextDueDateForInfotext',
    'getNextDueDateForDriverLicenseCheck', 'calcIntervalForDriverLicenseCheck',
  ],
  tachoArchive: [
    'getTachoArchiveLog', 'getTachoArchiveComments', 'getTachoArchiveCommentsForItem',
    'updateCommentHashesForItem', 'sendSetInstructionStatus', 'sendDriverEvent', 'sendInsertDriverEvent', 'sendInsertComment',
    'driverLicenseCheck', 'checkDriverLicenseTask',
  ],
  timeControlledTasks: ['startTimeControlledTaskTimer', 'stopTimeControlledTaskTimer'],
  attachments: ['saveAttachment', 'deleteOldAttachments'],
  messenger: [
    'unreadMsgCntChangedEvent', 'requestMessengerData', 'requestMessengerUpdate', 'getMessengerData',
    'retrieveExpiredMessages', 'requestMailingList', 'subscribeForMessengerChanges',
    'unsubscribeForMessengerChanges', 'createNewMessage', 'markMessageAsRead', 'markMessagesAsReceived',
    'markMessageAsDeleted', 'markMessagesAsDeleted', 'deleteMessengerData',
    'deleteMessengerDataForSenderRecipientType', 'getUnreadMsgCnt', 'describeVehicle',
  ],
  locationWatchdog: ['locationWatchdogInterval', 'startLocationWatchdog', 'stopLocationWatchdog'],
  authentication: [
    'userLoginChangedEvent', 'authenticationStateChangedEvent', 'getAuthenticationState',
    'getLastKnownAuthenticationState', 'heartbeat', 'authenticate', 'isUserLoggedIn', 'getLoggedInUser',
    'userLogin', 'logout', 'smartLoginWithUser', 'smartLoginWithVehicleRegNo', 'smartLoginWithMobilePhoneNo',
    'smartLoginWithToken', 'setUniqueDeviceId',
  ],
  inactivity: ['configureUserInactivityTimeout'],
  dataLock: ['dataLockEvent', 'getDataLock', 'invokeDataLock', 'sendDataLock', 'unlockDisplay'],
  deviceKey: ['getWebserviceJWK'],
  deviceInfo: [
    'requestSetDeviceInfo', 'saveNavigationLicence', 'getQoreDeviceConfigGroups', 'setQoreDeviceConfigGroup',
    'setDeviceReassignmentStatus', 'sendDeviceStats',
  ],
  agent: ['checkUpdateConstraints'],
  uploads: [
    'deleteOldApplicationDBs', 'copyApplicationDB', 'copyReportDB', 'sendApplicationDB', 'saveFile',
    'sendReportDB',
  ],
  bluetoothDevices: ['bluetoothChangedEvent', 'getBluetoothDeviceData', 'setBluetoothDeviceData'],
  backupData: ['restoreBackupData'],
  standalone: [
    'getAppType', 'requestStandaloneStagingInfoByToken', 'requestStandaloneStagingInfoByPin',
    'requestStandaloneInitialData', 'initializeStandalone', 'startStandaloneUpdate', 'getLockedVersions',
    'requestLockedVersionsUpdate',
  ],
  masterDataRequests: [
    'requestVehicleMasterData', 'requestVehicleTypeMasterData', 'requestPackingMasterData',
    'requestStockLocationMasterData', 'requestBranchesMasterData', 'requestContactsMasterData',
    'requestDriverMasterData', 'requestSubcontractorMasterData', 'requestUserMasterData',
    'requestDddDriverEventMasterData', 'requestLoadingUnitMasterData', 'requestMiscItemMasterData',
    'requestStoragePointsMasterData', 'requestRepOrdersMasterData', 'requestReducedRepOrdersMasterData',
    'requestVehicleIdsInProximity', 'requestCurrentVehicleInfos', 'requestLastVehicleStatus',
    'requestGetStatusMasterData',
  ],
  masterDataRecords: [
    'requestAddressesByBranchAndType', 'requestCustomerMasterData', 'requestAnonymousMasterData',
    'requestAddressUpdate', 'requestCustomerUpdate', 'requestAnonymousUpdate',
  ],
  settingsRequests: [
    'hasOwnConfiguration', 'requestSettings', 'requestSettingsServerData', 'requestCheckSettingsServerData',
    'requestSettingsActivated', 'requestTranslations', 'requestInitialSmartData',
  ],
  backendQuestions: [
    'getLastSignerForAddress', 'mapSensorData', 'searchCustomerMasterDataAddress', 'requestDrivingStyle',
    'getDriveTime', 'getDriveTimeForQorE', 'getTemperatureData', 'getSensorAlarmsUpdate',
    'sendReceivedSensorAlarm', 'analyzeCargoCapacity', 'getNewOrderingOfStops',
    'requestImageSearch', 'requestMasterUnitElements', 'getConfigurationFromHost', 'getGatesFromHost',
    'getDirectHostEndpoints',
  ],
  geofenceFlags: [
    'geofenceStateChangedEvent', 'setInsideDepotGeofence', 'setInsideVehicleGeofence',
    'setInsideStopGeofence', 'setInsideTourGeofence', 'getInsideDepotGeofence', 'getInsideVehicleGeofence',
    'getInsideStopGeofence', 'getInsideTourGeofence', 'getGeofenceTraMatchCon',
  ],
  placeGeofences: [
    'checkForGeofenceUpdate', 'updateDepotGeoFencing', 'updateVehicleGeoFencing', 'getDepotGeoFenceData',
    'getVehicleGeofenceMasterData', 'getGeoFencesByGeoCoordinate',
  ],
  tourGeofences: ['checkTransactionsInUse'],
  geoFenceMonitor: [
    'addDepotGeoFence', 'removeAllDepotGeoFences', 'addVehicleGeoFence', 'removeAllVehicleGeoFences',
  ],
  vehicleCheck: [
    'vehicleCheckDoneChangedEvent', 'sendVehicleCheckResult', 'sendItemCheckResult', 'saveVehicleStatus',
    'reportVehicle', 'sendCoupleState', 'getVehicleCheckDone', 'getLastVehicleCheck', 'setVehicleCheckDone',
    'checkAndSetVehicleCheckDone', 'setLastOriginFromVehicleCheck', 'getLastOriginFromVehicleCheck',
    'setLastVehicleCheckTimeFromServer', 'getLastVehicleCheckTimeFromServer',
    'setLastVehicleCheckDoneFromServer', 'getLastVehicleCheckDoneFromServer', 'stopVehicleCheckTimer',
    'startVehicleCheckTimer',
  ],
  equipment: [
    'getLoadingUnitData', 'saveLoadingUnit', 'saveLoadingUnitAddress', 'deleteLoadingUnits',
    'sendUnsentLoadingUnits', 'requestLoadingUnitsByBranches', 'requestLoadingUnitsByStatusValue',
    'getLastUpdateLoadingUnitRequestTime', 'setLastUpdateLoadingUnitRequestTime', 'getMiscItemData',
    'saveMiscItem', 'deleteMiscItem', 'sendUnsentMiscItems', 'getLastUpdateMiscItemRequestTime',
    'setLastUpdateMiscItemRequestTime', 'requestDoLoadingEquipmentTransaction',
    'requestPackingAccountTransactionsFromDevice', 'requestPackingAccountTransactions',
    'requestDoItemTransaction', 'requestItemTransactions',
  ],
  reminders: [
    'lockAppointments', 'triggerAppointmentTimer', 'lockETA', 'triggerETATimer', 'requestEtaDataUpdate',
    'updateEtaData',
  ],
  tourUpdates: [
    'pendingDeferredUpdateData', 'requestGroupageServerDataUpdate', 'followStatusAfterOMStatusSync',
    'getAffectedGroupageUpdateData', 'isGroupageUpdateDataInUse',
  ],
  tourRequests: [
    'requestInventoryByConsigneeShipmentNo', 'requestInventoryByRefIdLabel',
    'requestInventoryListByComObjects', 'requestGroupageServerData', 'requestCheckpointGroupageServerData',
    'requestDataByRefIdLabelsAndState', 'requestDataByUnitIds', 'requestDataByUnitRefIdLabelAndComObj',
    'requestCompleteRepOrderByTemplate', 'sendRetourOrder', 'completeRetourOrder',
    'requestProcessesForPreloading', 'rerouteGroupageService', 'requestRerouteProcessToTour',
    'requestRerouteProcessToServer', 'rerouteUnassignedDataForProcess', 'requestActivateProcessForTransfer',
    'requestDeactivateProcessForTransfer', 'requestDataByRefId',
  ],
  tourDeletion: [
    'markGroupageDataAsDeleted', 'deleteGroupageData', 'deleteGroupageDataTasks',
    'deleteGroupageDataByCheckpoint', 'checkDoneGroupageDataDeletion', 'startDoneGroupageDataDeleteTimer',
    'stopDoneGroupageDataDeleteTimer',
  ],
  serverProcessings: [
    'requestUnitSearch', 'requestLocalAddressFromGeoCoordinate', 'setOpenProcessing', 'setCloseProcessing',
    'closeOpenProcessings', 'saveServerProcessingOpened', 'saveProcessActiveForTransfer', 'setActivateDevice',
    'requestSetFinalization', 'requestGetFinalizationAllowed', 'requestSetGroupageServiceStatusAllowed',
  ],
  driving: [
    'drivingStateChangedD8Event', 'drivingStateChangedEvent', 'getDrivingState', 'getDrivingStateD8',
    'getLastHaltTime', 'getLastHaltTimeD8', 'setDrivingState', 'setDrivingStateD8',
    'startDrivingStateChangedTimer', 'startDrivingStateChangedTimerD8', 'stopDrivingStateChangedTimer',
    'stopDrivingStateChangedTimerD8',
  ],
  speedWatch: ['generateGeoStatActivity'],
  trainingMode: ['isTrainingModeWanted', 'setTrainingMode'],
} as const satisfies DelegatedNames<ModelParts>;
