import type { AppPlugin, AppVersion, DeviceInfo, DevicePlugin, OpaqueRecord } from '../../platform/plugins';
import { mox } from '../contracts/mox';
import { moment } from '../core/date';
import { deepEquals } from '../core/deepEquals';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { MdSettings } from '../masterData/mdSettings';
import { Battery } from './battery';
import { type DeviceIds, findDeviceIds } from './deviceIds';
import {
  type AppOperations,
  appOperations,
  type DeviceOperations,
  deviceOperations,
} from './deviceOperations';
import { requirePlugin, wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { Mdm } from './mdm';
import { defineOperations, listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';
import { Scanner } from './scanner';
import { evaluateOrientation, RequestedScreenOrientation } from './screenOrientation';

export { RequestedScreenOrientation };

const STATISTICS_INTERVAL = 60_000;
/** Milliseconds that the start waits for the agent to report the device's ids. */
const DEVICE_IDS_TIMEOUT = 10_000;

/** The settings for keeping the screen on. */
enum KeepScreenOn {
  Never = 0,
  Always = 1,
  WhileCharging = 2,
}

export interface Device extends AppOperations, DeviceOperations {}

/** The device and the app on it: their ids and versions, their events, and operations such as launching another app. */
@Service()
export class Device {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => Battery) private readonly battery!: Battery;

  private readonly deviceIdsChange = new Signal();
  readonly addDeviceIdsChangeListener = this.deviceIdsChange.add;
  readonly removeDeviceIdsChangeListener = this.deviceIdsChange.remove;
  private readonly systemClockChanged = new Signal();
  readonly addSystemClockChangedListener = this.systemClockChanged.add;
  readonly removeSystemClockChangedListener = this.systemClockChanged.remove;
  private readonly backButton = new Signal();
  readonly addBackButtonListener = this.backButton.add;
  readonly removeBackButtonListener = this.backButton.remove;
  private readonly exclusiveInput = new Signal<[buttonName: string]>();
  /**
   * Adds a listener for the back button. While there is one, the listeners of `addBackButtonListener` are not called.
   */
  readonly requestInputExclusive = this.exclusiveInput.add;
  readonly releaseInputExclusive = this.exclusiveInput.remove;
  private readonly resume = new Signal();
  readonly addOnResumeListener = this.resume.add;
  readonly removeOnResumeListener = this.resume.remove;
  private readonly userPresentChanged = new Signal<[isPresent: boolean]>();
  readonly addUserPresentChangedListener = this.userPresentChanged.add;
  readonly removeUserPresentChangedListener = this.userPresentChanged.remove;
  private readonly velocityScriptIntent = new Signal<[intent: OpaqueRecord]>();
  /** Called when a terminal emulation, another app on the device, asks this app to start a workflow. */
  readonly addVelocityScriptIntentListener = this.velocityScriptIntent.add;
  readonly removeVelocityScriptIntentListener = this.velocityScriptIntent.remove;
  private readonly phoneEvent = new Signal<[event: OpaqueRecord]>();
  /** Called when a phone call has ended. */
  readonly addPhoneEventListener = this.phoneEvent.add;
  readonly removePhoneEventListener = this.phoneEvent.remove;

  private readonly onTimeZoneChangedEmitter = new TypedEventEmitter<string | undefined>();
  readonly onTimeZoneChanged = this.onTimeZoneChangedEmitter.event;
  private readonly onDebuggingModeEnabledChangedEmitter = new TypedEventEmitter<boolean>();
  readonly onDebuggingModeEnabledChanged = this.onDebuggingModeEnabledChangedEmitter.event;

  private appPlugin?: AppPlugin;
  private devicePlugin?: DevicePlugin;
  private appInfo?: AppVersion;
  private deviceInfo: DeviceInfo = {};
  /** When `deviceInfo` was read, by `performance.now`. */
  private deviceInfoTime = 0;
  private libraryVersion = '';
  private ids: DeviceIds = { typeId: -1, manufacturerId: -1, uniqueDeviceId: '', serialNumber: '' };
  private manualUniqueDeviceId = '';
  private activityState = -1;
  private requestedOrientation = RequestedScreenOrientation.Unknown;
  private defaultOrientation = RequestedScreenOrientation.Unspecified;
  private keepScreenOn?: KeepScreenOn;

  readonly getUniqueDeviceId = () => this.ids.uniqueDeviceId;
  readonly getAlternativeUniqueDeviceId = () => this.deviceInfo.alternativeUniqueDeviceNo ?? '';
  /** This function and the next one return -1 if the id is unknown. */
  readonly getDeviceTypeId = () => this.ids.typeId;
  readonly getDeviceManufacturerId = () => this.ids.manufacturerId;
  readonly getSerialNumber = () => this.ids.serialNumber;
  readonly getDeviceDescription = () => this.deviceInfo.deviceDescription ?? '';
  readonly getDeviceIdentifierLibraryVersion = () => this.libraryVersion;
  readonly getOsVersionString = () => this.deviceInfo.osVersion ?? '';
  readonly getOsBuildNumber = () => this.deviceInfo.osBuildNumber ?? '';
  readonly getOsKernelVersion = () => this.deviceInfo.osKernelVersion ?? '';
  readonly getAndroidSecurityPatch = () => this.deviceInfo.osSecurityPatch ?? '';
  readonly getNrOfProcessors = () => this.deviceInfo.cpuCores ?? 0;
  /** In Hz. */
  readonly getMaximumCpuFrequency = () => this.deviceInfo.cpuFrequency ?? 0;
  /** This function and the next one return bytes. */
  readonly getMemorySize = () => this.deviceInfo.memorySize ?? 0;
  readonly getStorageSize = () => this.deviceInfo.storageSize ?? 0;
  readonly getMemoryClass = () => this.deviceInfo.memoryClass ?? 0;
  /** 1 in the foreground, 0 in the background, -1 if the platform does not report it. */
  readonly getActivityState = () => this.activityState;

  static {
    defineOperations(Device.prototype, appOperations, (device) => device.appPlugin);
    defineOperations(Device.prototype, deviceOperations, (device) => device.devicePlugin);
  }

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(appPlugin?: AppPlugin, devicePlugin?: DevicePlugin): Promise<void> {
    this.appPlugin = wrapPlugin(appPlugin);
    this.devicePlugin = wrapPlugin(devicePlugin);
    if (this.appPlugin) this.followApp(this.appPlugin);
    if (this.devicePlugin) this.followDevice(this.devicePlugin);
    this.battery.onStateChanged(() => this.followCharger());
    this.mdSettings.addListener(this.onSettingsChanged, this);
    setInterval(() => this.reporting.generateStatusRecord(moment(), 'periodic'), STATISTICS_INTERVAL);
    const reading = [this.readAppInfo(), this.readDeviceInfo(), this.readLibraryVersion()];
    await Promise.all(reading.map((read) => read.catch(ignoreError)));
    this.reportStart();
  }

  /** Resolves when the ids are final. An agent that manages the device may report them late. */
  async waitForDeviceIds(): Promise<void> {
    if (this.mdm.isInstalled() && !this.mdm.getDeviceInfo().uniqueDeviceNo) {
      await new Promise<void>((resolve) => {
        const end = () => {
          clearTimeout(waiting);
          subscription.dispose();
          resolve();
        };
        const waiting = setTimeout(end, DEVICE_IDS_TIMEOUT);
        const subscription = this.mdm.onDeviceInfoChanged(end);
      });
    }
    this.updateDeviceIds();
  }

  updateDeviceIds(): void {
    const before = this.ids;
    this.ids = findDeviceIds(this.deviceInfo, this.mdm.getDeviceInfo(), this.manualUniqueDeviceId);
    if (!deepEquals(before, this.ids)) this.deviceIdsChange.dispatch();
  }

  /** Sets an id that takes precedence over all others. An empty one removes it again. */
  setUniqueDeviceId(id: string): void {
    this.manualUniqueDeviceId = id;
    this.updateDeviceIds();
  }

  /** The operating system, in the form that the back-end expects. */
  getOsInformations() {
    const { webViewPackageName, webViewVersionName } = this.deviceInfo;
    return {
      Version: this.getOsVersionString(),
      BuildNumber: this.getOsBuildNumber(),
      KernelVersion: this.getOsKernelVersion(),
      SecurityPatchLevel: this.getAndroidSecurityPatch(),
      ...(webViewPackageName && {
        WebView: {
          PackageName: webViewPackageName,
          PackageVersion: webViewVersionName,
          VersionCode: null,
          LastUpdateTime: null,
        },
      }),
    };
  }

  /** The versions of the plugins' libraries, in the form that the back-end expects. */
  getAdditionalAppInformations() {
    return {
      DeviceTypeIdentifierLib: this.libraryVersion,
      // The scanner cannot be injected, because it needs this service itself.
      BarcodeScannerLib: Container.get(Scanner).getLibraryVersion(),
      ReportingLib: this.reporting.getLibraryVersion(),
    };
  }

  getWebViewInfo() {
    const { webViewPackageName = '', webViewVersionName = '' } = this.deviceInfo;
    return { packageName: webViewPackageName, versionName: webViewVersionName };
  }

  /** Hours, minutes and seconds, such as "5:7:9"; empty when unknown. */
  getTimeSinceLastBootAsString(): string {
    const { secondsSinceBoot } = this.deviceInfo;
    if (!secondsSinceBoot) return '';
    const seconds = Math.floor(secondsSinceBoot + (performance.now() - this.deviceInfoTime) / 1000);
    return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].join(':');
  }

  setRequestedScreenOrientation(orientation: RequestedScreenOrientation): Promise<void> {
    this.requestedOrientation = orientation;
    return requirePlugin(this.devicePlugin).then((plugin) => plugin.setScreenOrientation(orientation));
  }

  /** Returns to the orientation of the settings. */
  setDefaultRequestedScreenOrientation(): Promise<void> {
    return this.setRequestedScreenOrientation(this.defaultOrientation);
  }

  /**
   * Switches debugging on or off. While it is on, log records are also written to the console, and the web view can be
   * inspected.
   */
  async setDebuggingModeEnabled(enabled: boolean): Promise<void> {
    this.onDebuggingModeEnabledChangedEmitter.emit(enabled);
    mox.reportToConsole = enabled;
    await (await requirePlugin(this.appPlugin)).setDebuggingEnabled(enabled);
  }

  private followApp(plugin: AppPlugin): void {
    this.setActivityState(1);
    listenTo(plugin, {
      paused: () => this.setActivityState(0),
      resumed: () => {
        this.setActivityState(1);
        this.resume.dispatch();
      },
      goBack: () => {
        if (this.exclusiveInput.getNumListeners()) this.exclusiveInput.dispatch('back');
        else this.backButton.dispatch();
      },
    });
  }

  private followDevice(plugin: DevicePlugin): void {
    listenTo(plugin, {
      timeChanged: () => this.systemClockChanged.dispatch(),
      timeZoneChanged: ({ timeZone }) => this.onTimeZoneChangedEmitter.emit(timeZone),
      screenOff: () => this.userPresentChanged.dispatch(false),
      userPresent: () => this.userPresentChanged.dispatch(true),
      velocityIntent: (intent) => this.velocityScriptIntent.dispatch(intent),
      callDisconnected: (event) => this.phoneEvent.dispatch(event),
    });
  }

  private setActivityState(state: 0 | 1): void {
    this.activityState = state;
    this.reporting.updateRuntimeActivityStatus(state);
  }

  private async readAppInfo(): Promise<void> {
    this.appInfo = await this.appPlugin?.getVersion();
  }

  private async readDeviceInfo(): Promise<void> {
    if (!this.devicePlugin) return;
    this.deviceInfo = (await this.devicePlugin.getDeviceInfo()) ?? {};
    this.deviceInfoTime = performance.now();
    this.updateDeviceIds();
  }

  private async readLibraryVersion(): Promise<void> {
    this.libraryVersion = (await this.devicePlugin?.getDeviceIdentifierLibVersion()) ?? '';
  }

  private reportStart(): void {
    const report = (tag: string, text: string, values: LogValue[]) =>
      this.reporting.report(ReportingLevel.NORMAL, tag, 'device/device', 'initialize', text, values);
    report('monitoring', 'general device informations', [
      ['device identifier library version', this.libraryVersion],
      ['device type id', this.ids.typeId],
      ['device unique id', this.ids.uniqueDeviceId],
      ['device alternative unique id', this.getAlternativeUniqueDeviceId()],
      ['device manufacturer id', this.ids.manufacturerId],
      ['device description', this.getDeviceDescription()],
      ['device serial number', this.ids.serialNumber],
      ['OS version', this.getOsVersionString()],
      ['OS build number', this.getOsBuildNumber()],
      ['Android security patch', this.getAndroidSecurityPatch()],
      ['OS kernel version', this.getOsKernelVersion()],
      ['# processors', this.getNrOfProcessors()],
      ['max CPU clock frequency', this.getMaximumCpuFrequency()],
      ['time since last boot in seconds', this.deviceInfo.secondsSinceBoot ?? 0],
      ['time since creation in seconds', this.deviceInfo.secondsSinceCreation ?? 0],
    ]);
    const { name = '', version = '', installationTime = 0, lastUpdateTime } = this.appInfo ?? {};
    report('software', 'application software informations', [
      ['name', name],
      ['version', version],
      ['installation time', new Date(installationTime).toISOString()],
      ['last update time', lastUpdateTime ? new Date(lastUpdateTime).toISOString() : ''],
    ]);
  }

  private onSettingsChanged(): void {
    const isAccelerated = !!this.mdSettings.getSettings('core.enableHardwareAcceleration');
    this.setHardwareAccelerationEnabled(isAccelerated).catch(ignoreError);

    const mode = this.mdSettings.getSettings('core.screen.autooff.keepAlwaysOn');
    const { Never, Always, WhileCharging } = KeepScreenOn;
    const keepScreenOn = mode === Never || mode === Always ? mode : WhileCharging;
    if (keepScreenOn !== this.keepScreenOn) {
      this.keepScreenOn = keepScreenOn;
      if (keepScreenOn === WhileCharging) this.followCharger();
      else this.setKeepScreenOnEnabled(keepScreenOn === Always).catch(ignoreError);
    }

    const orientation = this.mdSettings.getSettings('core.screen.orientation.defaultOrientation');
    this.defaultOrientation = evaluateOrientation(orientation, this.getDeviceDescription());
    // A screen may have requested another orientation meanwhile.
    if (this.requestedOrientation !== this.defaultOrientation)
      this.setDefaultRequestedScreenOrientation().catch(ignoreError);
  }

  private followCharger(): void {
    const { plugged } = this.battery.getState();
    if (this.keepScreenOn !== KeepScreenOn.WhileCharging || plugged === 'unknown') return;
    this.setKeepScreenOnEnabled(plugged !== 'not-plugged').catch(ignoreError);
  }
}
