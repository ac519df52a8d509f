import type { MdmState } from '../../platform/plugins';
import type { Channel } from '../application/controlChannelLogic';
import type { AppInfo } from '../core/appInfo';
import { applyMixin } from '../core/applyMixin';
import { type DelegatedMembers, delegateMembers } from '../core/delegateMembers';
import { Container } from '../core/dependencyInjection';
import type { ErrorHandler } from '../core/errorHandler';
import type { UrlParameters } from '../device/locationManager';
import type { MdSettings } from '../masterData/mdSettings';
import type { MdStorage } from '../masterData/mdStorage';
import type { Model } from '../model/model';
import { addConstants, type ConstantsOf, type ObservablesOf, updateObservables } from './base/observables';
import { type Subscriber, subscribe } from './base/subscriptions';
import { downloadFile } from './software/download';
import { launching } from './software/launching';
import { maintenance } from './software/maintenance';
import { masterData } from './software/masterDataUpdates';
import { delegatedMembers, SoftwareServices } from './software/softwareServices';

const operations = { ...launching, ...maintenance, ...masterData, downloadFile };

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
type Operations = typeof operations & typeof indications;

export interface SoftwareVm
  extends ConstantsOf<typeof appFacts>,
    ObservablesOf<ShownFacts>,
    Operations,
    DelegatedMembers<SoftwareServices, typeof delegatedMembers> {}

/** Shows the app and other software on the device, and controls both. */
export class SoftwareVm extends SoftwareServices {
  readonly deviceIdentifierLibraryVersion: string;
  readonly moxBarcodeScannerLibraryVersion: string;
  readonly moxMdmAgentApiLibraryVersion: string;
  readonly moxReportingLibraryVersion: string;
  readonly navigationSoftwarePackageName: string;
  readonly navigationSoftwareVersion: string;

  constructor(readonly baseVm: Subscriber) {
    super();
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
delegateMembers(SoftwareVm, delegatedMembers);
