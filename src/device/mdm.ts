import type {
  HardwareKey,
  MdmDeviceInfo,
  MdmPlugin,
  MdmState,
  NotificationsCount,
  UpdateRequest,
} from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { requirePlugin, wrapPlugin } from './error';
import { delegateToPlugin, listenTo } from './plugin';

/** Operations that are passed to the agent as they are. */
const operations = [
  'reboot',
  'suspend',
  'createStagingToken',
  'setMsRdcAutoFillInPassword',
  'moveToOtherServer',
  'fixConfiguration',
  'setAirplaneModeEnabled',
  'setWifiEnabled',
  'setWifiTethering',
  'resetGps',
  'setScreenAutoBrightnessEnabled',
  'setScreenBrightnessLevel',
  'setScreenAutoRotateEnabled',
  'setTouchscreenActionMode',
  'setAutoStartEnabled',
  'startLauncher',
  'leaveLauncher',
  'startWatchdog',
  'stopWatchdog',
  'kickWatchdog',
  'setDeviceNo',
  'setBranch',
  'cancelQorEUpdate',
  'cancelMdmUpdate',
  'setUpdateAllowed',
] as const satisfies (keyof MdmPlugin)[];

export interface Mdm extends Pick<MdmPlugin, (typeof operations)[number]> {}

/** The agent that manages the device: an app of its own, on managed devices only. */
@Service()
export class Mdm {
  private readonly onDeviceInfoChangedEmitter = new TypedEventEmitter<MdmDeviceInfo>();
  readonly onDeviceInfoChanged = this.onDeviceInfoChangedEmitter.event;
  private readonly onStateChangedEmitter = new TypedEventEmitter<MdmState>();
  readonly onStateChanged = this.onStateChangedEmitter.event;
  private readonly onRebootRecommendedEmitter = new TypedEventEmitter();
  readonly onRebootRecommended = this.onRebootRecommendedEmitter.event;
  private readonly onLowBatteryEmitter = new TypedEventEmitter<number>();
  /** Reports a low battery: 2 if the device needs a reboot, any other number for a warning. */
  readonly onLowBattery = this.onLowBatteryEmitter.event;
  private readonly onHardwareKeyEmitter = new TypedEventEmitter<HardwareKey>();
  readonly onHardwareKey = this.onHardwareKeyEmitter.event;
  private readonly onUpdateRequestEmitter = new TypedEventEmitter<UpdateRequest>();
  readonly onUpdateRequest = this.onUpdateRequestEmitter.event;
  private readonly onTopMostAppChangedEmitter = new TypedEventEmitter<{ packageName: string }>();
  readonly onTopMostAppChanged = this.onTopMostAppChangedEmitter.event;
  private readonly onNotificationsCountChangedEmitter = new TypedEventEmitter<NotificationsCount>();
  readonly onNotificationsCountChanged = this.onNotificationsCountChangedEmitter.event;

  private plugin?: MdmPlugin;
  /** The latest reports of the agent. */
  private readonly known = {
    libVersion: '',
    deviceInfo: {
      typeId: -1,
      manufacturerId: -1,
      uniqueDeviceNo: '',
      serialNo: '',
      phoneImei: '',
      phoneImsi: '',
      phoneSimCardId: '',
      wifiMacAddress: '',
      btDeviceAddress: '',
      lumoBleTagId: '',
      deviceNo: '',
    } as MdmDeviceInfo,
    state: {
      installed: false,
      versionName: '',
      versionCode: -1,
      activeState: -1,
      connectionState: -1,
      webServicesAuthState: -1,
      webServicesServerVersion: '',
      firewallState: -1,
      deviceAdminState: -1,
      deviceOwnerAppState: -1,
      accessibilityServiceState: -1,
      configurationLabel: '',
      webServicesUrl: '',
    } as MdmState,
    notificationsCount: { sms: 0, voiceCall: 0, vadevaVura: 0 } as NotificationsCount,
  };
  /** The device number and the branch that the app is registered with. */
  private appDeviceNo?: string;
  private appBranch?: string;

  readonly getLibVersion = () => this.known.libVersion;
  readonly getDeviceInfo = () => this.known.deviceInfo;
  readonly getState = () => this.known.state;
  readonly getNotificationsCount = () => this.known.notificationsCount;
  readonly isInstalled = () => this.known.state.installed;

  static {
    delegateToPlugin(Mdm.prototype, operations, (mdm) => mdm.plugin);
  }

  async initialize(entry?: MdmPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    if (!plugin) return;
    listenTo(plugin, {
      deviceInfo: (deviceInfo) => {
        this.known.deviceInfo = deviceInfo;
        this.onDeviceInfoChangedEmitter.emit(deviceInfo);
      },
      state: (state) => {
        this.known.state = state;
        if (state.installed) this.sendToAgent(this.appDeviceNo, this.appBranch);
        this.onStateChangedEmitter.emit(state);
      },
      notificationsCount: (count) => {
        this.known.notificationsCount = count;
        this.onNotificationsCountChangedEmitter.emit(count);
      },
      rebootRecommended: () => this.onRebootRecommendedEmitter.emit(),
      lowBattery: ({ status }) => this.onLowBatteryEmitter.emit(status),
      hwKey: (key) => this.onHardwareKeyEmitter.emit(key),
      updateRequest: (request) => this.onUpdateRequestEmitter.emit(request),
      topMostApp: (app) => this.onTopMostAppChangedEmitter.emit(app),
    });
    const keep = async <Name extends keyof typeof this.known>(
      name: Name,
      reading: Promise<(typeof this.known)[Name]>,
    ) => {
      this.known[name] = (await reading) ?? this.known[name];
    };
    await Promise.all(
      [
        keep('libVersion', plugin.getLibVersion()),
        keep('deviceInfo', plugin.getDeviceInfo()),
        keep('state', plugin.getState()),
        keep('notificationsCount', plugin.getNotificationsCount()),
      ].map((reading) => reading.catch(ignoreError)),
    );
  }

  /** Passes the device number that the app is registered with to the agent. */
  storeDeviceNo(deviceNo: string): void {
    if (deviceNo === this.appDeviceNo) return;
    this.appDeviceNo = deviceNo;
    this.sendToAgent(deviceNo, undefined);
  }

  /** Passes the branch that the app is registered with to the agent, even if it is empty. */
  storeBranch(branch: string): void {
    if (branch === this.appBranch) return;
    this.appBranch = branch;
    this.sendToAgent(undefined, branch);
  }

  private sendToAgent(deviceNo?: string, branch?: string): void {
    if (deviceNo) this.setDeviceNo(deviceNo).catch(ignoreError);
    if (branch !== undefined) this.setBranch(branch).catch(ignoreError);
  }

  /** Repairs the agent's connection to its server, or to the server at `backendUrl`. */
  async fixConnection(backendUrl?: string): Promise<void> {
    await (await requirePlugin(this.plugin)).fixConnection({ backendUrl });
  }

  /** Lets the agent install a version of this app, or the newest one. */
  async startQorEUpdate(deviceNo: string, downloadUrl: string, version?: string): Promise<void> {
    await (await requirePlugin(this.plugin)).startQorEUpdate({ deviceNo, downloadUrl, version });
  }

  /** Lets the agent update itself. */
  async startMdmUpdate(deviceNo: string, downloadUrl: string, version?: string): Promise<void> {
    await (await requirePlugin(this.plugin)).startMdmUpdate({ deviceNo, downloadUrl, version });
  }
}
