import type { MdmState } from '../../platform/plugins';
import { BackupManager } from '../application/backup';
import { Channel } from '../application/controlChannelLogic';
import { AppInfo } from '../core/appInfo';
import { applyMixin } from '../core/applyMixin';
import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { Device } from '../device/device';
import { File } from '../device/file';
import { LocationManager, type UrlParameters } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { Navigation } from '../device/navigation';
import { Reporting } from '../device/reporting';
import { Scanner } from '../device/scanner';
import { MdAddress } from '../masterData/mdAddress';
import { MdAnonymous } from '../masterData/mdAnonymous';
import { MdBranches } from '../masterData/mdBranches';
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
import { MdStockLocation } from '../masterData/mdStockLocation';
import { MdStorage } from '../masterData/mdStorage';
import { MdStoragePoints } from '../masterData/mdStoragePoints';
import { MdSubcontractor } from '../masterData/mdSubcontractor';
import { MdUser } from '../masterData/mdUser';
import { MdVehicle } from '../masterData/mdVehicle';
import { MdVehicleType } from '../masterData/mdVehicleType';
import { LanguageModule } from '../model/appearance/languageModule';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import { delegateOperations } from './base/delegateOperations';
import { addConstants, type ConstantsOf, type ObservablesOf, updateObservables } from './base/observables';
import { type Subscriber, subscribe } from './base/subscriptions';
import { downloadFile } from './software/download';
import { launching } from './software/launching';
import { maintenance } from './software/maintenance';
import { masterData } from './software/masterDataUpdates';

const operations = { ...launching, ...maintenance, ...masterData, downloadFile };

const modelOperations = [
  'requestSetDeviceInfo',
  'requestInitialSmartData',
  'setQoreDeviceConfigGroup',
  'setDeviceReassignmentStatus',
  'triggerTransmission',
  'getLockedVersions',
  'requestLockedVersionsUpdate',
  'copyReportDB',
  'copyApplicationDB',
  'deleteOldApplicationDBs',
  'queryDatabase',
  'requestStandaloneStagingInfoByToken',
  'requestStandaloneStagingInfoByPin',
  'requestStandaloneInitialData',
  'initializeStandalone',
  'startStandaloneUpdate',
  'startReassignDeviceRemindTimer',
  'stopReassignDeviceRemindTimer',
] as const satisfies (keyof Model)[];

export enum MDMAuthState {
  Unknown = 'unknown',
  NotAuthenticated = 'notauthenticated',
  Authenticated = 'authenticated',
}

export enum MDMConnectionState {
  Idle,
  Connecting,
  TCPConnected,
  ServerLogInPending,
  LoggedIn,
}

export enum MDMFirewallState {
  NotStarted,
  Preparing,
  NotReady,
  NotActive,
  Active,
}

/** Returns a function that converts a state of the agent to a text. */
const textsOf =
  (texts: Readonly<Record<number, string>>) =>
  (state: number): string =>
    texts[state] ?? 'unknown';

const yesOrNo = textsOf(['no', 'yes']);

/** Functions that convert states of the agent to texts. Expressions use them, too. */
const indications = {
  mobileAgentEnabledIndication: yesOrNo,
  mobileAgentDeviceAdminStatusIndication: yesOrNo,
  mobileAgentDeviceOwnerAppStatusIndication: yesOrNo,
  mobileAgentAccessibilityServiceStatusIndication: textsOf(['disabled', 'enabled']),
  mobileAgentWebServicesAuthIndication: textsOf([MDMAuthState.NotAuthenticated, MDMAuthState.Authenticated]),
  mobileAgentConnectionIndication: textsOf({
    [MDMConnectionState.Idle]: 'offline',
    [MDMConnectionState.Connecting]: 'tcpconnecting',
    [MDMConnectionState.TCPConnected]: 'tcpconnected',
    [MDMConnectionState.ServerLogInPending]: 'attaching',
    [MDMConnectionState.LoggedIn]: 'online',
  }),
  mobileAgentFirewallStatusIndication: textsOf({
    [MDMFirewallState.NotStarted]: 'notstarted',
    [MDMFirewallState.Preparing]: 'preparing',
    [MDMFirewallState.NotReady]: 'notready',
    [MDMFirewallState.NotActive]: 'notactive',
    [MDMFirewallState.Active]: 'active',
  }),
};

const {
  mobileAgentEnabledIndication,
  mobileAgentDeviceAdminStatusIndication,
  mobileAgentDeviceOwnerAppStatusIndication,
  mobileAgentAccessibilityServiceStatusIndication,
  mobileAgentWebServicesAuthIndication,
  mobileAgentConnectionIndication,
  mobileAgentFirewallStatusIndication,
} = indications;

const agentFacts = {
  mobileAgentAppVersion: (state: MdmState) => state.versionName,
  mobileAgentActiveStatus: (state: MdmState) => state.activeState,
  mobileAgentEnabledStatus: (state: MdmState) => mobileAgentEnabledIndication(state.activeState),
  mobileAgentConnectionStatus: (state: MdmState) => mobileAgentConnectionIndication(state.connectionState),
  mobileAgentWebServicesAuthStatus: (state: MdmState) =>
    mobileAgentWebServicesAuthIndication(state.webServicesAuthState),
  mobileAgentWebServicesServerVersion: (state: MdmState) => state.webServicesServerVersion,
  mobileAgentWebServicesUrl: (state: MdmState) => state.webServicesUrl,
  mobileAgentFirewallStatus: (state: MdmState) => mobileAgentFirewallStatusIndication(state.firewallState),
  mobileAgentDeviceAdminStatus: (state: MdmState) =>
    mobileAgentDeviceAdminStatusIndication(state.deviceAdminState),
  mobileAgentDeviceOwnerAppStatus: (state: MdmState) =>
    mobileAgentDeviceOwnerAppStatusIndication(state.deviceOwnerAppState),
  mobileAgentAccessibilityServiceStatus: (state: MdmState) =>
    mobileAgentAccessibilityServiceStatusIndication(state.accessibilityServiceState),
  mobileAgentConfigurationLabel: (state: MdmState) => state.configurationLabel,
};

const settingsFacts = {
  settingsVersion: (mdSettings: MdSettings) => mdSettings.getVersion(),
  /** Whether no settings are stored, or only settings for another version of the app. */
  settingsOutdated: (mdSettings: MdSettings) => mdSettings.isOutdated(),
  trainingModeIconStyle: (mdSettings: MdSettings) => mdSettings.getSettings('core.trainingMode.iconStyle'),
};

const FIRST_TYPES = ['settings', 'status'];

const rankOf = (type: string): number => {
  const index = FIRST_TYPES.indexOf(type);
  return index < 0 ? FIRST_TYPES.length : index;
};

const masterDataFacts = {
  mdVersions: (mdStorage: MdStorage) =>
    mdStorage
      .getVersions()
      .map(({ mdType: type, version }) => ({ type, version }))
      .sort((a, b) => rankOf(a.type) - rankOf(b.type) || a.type.localeCompare(b.type)),
};

const channelFacts = {
  controlChannelIpAddress: (channel: Channel) => channel.getServerIpAddress(),
};

const errorFacts = {
  errorCount: (errorHandler: ErrorHandler) => errorHandler.getErrorCount(),
};

const modelFacts = {
  trainingModeEnabled: (model: Model) => model.isTrainingModeEnabled(),
  backendUrl: (model: Model) => model.getBackendUrl(),
};

const appFacts = {
  appVersion: (app: AppInfo) => app.version,
  appVersionSuffix: (app: AppInfo) => app.versionSuffix,
  appBuildTime: (app: AppInfo) => app.buildTime,
  appDebug: (app: AppInfo) => app.debug,
  appTagged: (app: AppInfo) => app.tagged,
};

type ShownFacts = typeof agentFacts &
  typeof settingsFacts &
  typeof masterDataFacts &
  typeof channelFacts &
  typeof errorFacts &
  typeof modelFacts;
type Operations = typeof operations & typeof indications & Pick<Model, (typeof modelOperations)[number]>;

export interface SoftwareVm extends ConstantsOf<typeof appFacts>, ObservablesOf<ShownFacts>, Operations {}

/** Shows the app and other software on the device, and controls both. */
export class SoftwareVm {
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => BackupManager) readonly backup!: BackupManager;
  @Inject(() => Channel) readonly controlChannelLogic!: Channel;
  @Inject(() => Device) readonly device!: Device;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => File) readonly file!: File;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  @Inject(() => LocationManager) readonly locationManager!: LocationManager;
  @Inject(() => MdAddress) readonly mdAddress!: MdAddress;
  @Inject(() => MdAnonymous) readonly mdAnonymous!: MdAnonymous;
  @Inject(() => MdBranches) readonly mdBranches!: MdBranches;
  @Inject(() => MdContacts) readonly mdContacts!: MdContacts;
  @Inject(() => MdCustomer) readonly mdCustomer!: MdCustomer;
  @Inject(() => MdDddDriverEvent) readonly mdDddDriverEvent!: MdDddDriverEvent;
  @Inject(() => MdDriver) readonly mdDriver!: MdDriver;
  @Inject(() => MdLoadingUnit) readonly mdLoadingUnit!: MdLoadingUnit;
  @Inject(() => MdMiscItem) readonly mdMiscItem!: MdMiscItem;
  @Inject(() => MdPacking) readonly mdPacking!: MdPacking;
  @Inject(() => MdReducedRepOrders) readonly mdReducedRepOrders!: MdReducedRepOrders;
  @Inject(() => MdRepOrders) readonly mdRepOrders!: MdRepOrders;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdStockLocation) readonly mdStockLocation!: MdStockLocation;
  @Inject(() => MdStorage) readonly mdStorage!: MdStorage;
  @Inject(() => MdStoragePoints) readonly mdStoragePoints!: MdStoragePoints;
  @Inject(() => MdSubcontractor) readonly mdSubcontractor!: MdSubcontractor;
  @Inject(() => MdUser) readonly mdUser!: MdUser;
  @Inject(() => MdVehicle) readonly mdVehicle!: MdVehicle;
  @Inject(() => MdVehicleType) readonly mdVehicleType!: MdVehicleType;
  @Inject(() => Mdm) readonly mdm!: Mdm;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Navigation) readonly navigation!: Navigation;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Scanner) readonly scanner!: Scanner;

  readonly deviceIdentifierLibraryVersion: string;
  readonly moxBarcodeScannerLibraryVersion: string;
  readonly moxMdmAgentApiLibraryVersion: string;
  readonly moxReportingLibraryVersion: string;
  readonly navigationSoftwarePackageName: string;
  readonly navigationSoftwareVersion: string;

  constructor(readonly baseVm: Subscriber) {
    Container.fillInjectionsOf(this);
    const { controlChannelLogic, errorHandler, mdm, mdSettings, mdStorage, model } = this;
    addConstants(this, appFacts, this.app);
    this.deviceIdentifierLibraryVersion = this.device.getDeviceIdentifierLibraryVersion();
    this.moxBarcodeScannerLibraryVersion = this.scanner.getLibraryVersion();
    this.moxMdmAgentApiLibraryVersion = mdm.getLibVersion();
    this.moxReportingLibraryVersion = this.reporting.getLibraryVersion();
    const { packageName = '', versionName = '' } = this.navigation.getPackageInfo() ?? {};
    this.navigationSoftwarePackageName = packageName;
    this.navigationSoftwareVersion = versionName;

    const showAgent = () => updateObservables(this, agentFacts, mdm.getState());
    const showSettings = () => updateObservables(this, settingsFacts, mdSettings);
    const showMasterData = () => updateObservables(this, masterDataFacts, mdStorage);
    const showChannel = () => updateObservables(this, channelFacts, controlChannelLogic);
    const showErrors = () => updateObservables(this, errorFacts, errorHandler);
    const showModel = () => updateObservables(this, modelFacts, model);
    for (const showFacts of [showAgent, showSettings, showMasterData, showChannel, showErrors, showModel])
      showFacts();
    const { trainingModeChangedEvent } = model;
    subscribe(baseVm, trainingModeChangedEvent.add, trainingModeChangedEvent.remove, showModel);
    subscribe(baseVm, mdSettings.addListener, mdSettings.removeListener, showSettings);
    subscribe(baseVm, mdStorage.updateEvent.add, mdStorage.updateEvent.remove, showMasterData);
    baseVm.subscriptions.push(
      mdm.onStateChanged(showAgent),
      controlChannelLogic.onStateChanged(showChannel),
      errorHandler.onError(showErrors),
      model.onBackendUrlChanged(showModel),
    );
  }

  getApplicationInfo(): AppInfo {
    return this.app;
  }

  getUrlParameters(): UrlParameters {
    return this.locationManager.getUrlParameters();
  }

  getTrainingModeIconStyle(): SoftwareVm['trainingModeIconStyle'] {
    return this.trainingModeIconStyle;
  }
}

applyMixin(SoftwareVm.prototype, { ...operations, ...indications });
delegateOperations(SoftwareVm.prototype, modelOperations, ({ model }) => model);
