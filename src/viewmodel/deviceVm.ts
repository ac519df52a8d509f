import { observable } from 'knockout';
import type { HardwareKey, NfcReading, OpaqueRecord } from '../../platform/plugins';
import { Container, Inject } from '../core/dependencyInjection';
import { listOf, type OneOrMore } from '../core/oneOrMore';
import { Signal } from '../core/signal';
import { AudioManager } from '../device/audio';
import { Bluetooth } from '../device/bluetooth';
import { Camera } from '../device/camera';
import { Device, type RequestedScreenOrientation } from '../device/device';
import { Dimensioning } from '../device/dimensioning';
import { File } from '../device/file';
import { Mdm } from '../device/mdm';
import { NFC } from '../device/nfc';
import { Notification } from '../device/notification';
import { Overlay } from '../device/overlay';
import { Printer } from '../device/printer';
import { Scanner } from '../device/scanner';
import { Store } from '../device/store';
import { Transponder } from '../device/transponder';
import { MdSettings } from '../masterData/mdSettings';
import { LanguageModule } from '../model/appearance/languageModule';
import { Model } from '../model/model';
import type { Hooks } from './base/hooks';
import { addConstants, type ConstantsOf, type ObservablesOf, updateObservables } from './base/observables';
import { runInBackground } from './base/runInBackground';
import { type Subscriber, subscribe } from './base/subscriptions';

type DeviceParent = Subscriber & Pick<Hooks, 'onHardwareKeyEvent' | 'onPhoneEvent'>;

/** Converts bytes to megabytes, cut to three decimals, not rounded. */
const toMegabytes = (bytes: number): number => Math.trunc((bytes / 1_048_576) * 1000) / 1000;

const deviceFacts = {
  uniqueDeviceId: (device: Device) => device.getUniqueDeviceId(),
  deviceTypeId: (device: Device) => device.getDeviceTypeId(),
  deviceManufacturerId: (device: Device) => device.getDeviceManufacturerId(),
  deviceDescription: (device: Device) => device.getDeviceDescription(),
  deviceSerialNumber: (device: Device) => device.getSerialNumber(),
  osVersionString: (device: Device) => device.getOsVersionString(),
  osBuildNumber: (device: Device) => device.getOsBuildNumber(),
  osKernelVersion: (device: Device) => device.getOsKernelVersion(),
  androidSecurityPatch: (device: Device) => device.getAndroidSecurityPatch(),
  androidWebViewPackage: (device: Device) => device.getWebViewInfo().packageName,
  androidWebViewVersion: (device: Device) => device.getWebViewInfo().versionName,
  deviceNrOfProcessors: (device: Device) => device.getNrOfProcessors(),
  /** The highest frequency in GHz. */
  maximumCpuFrequency: (device: Device) => Math.round(device.getMaximumCpuFrequency() / 1_000_000) / 1000,
};

/** Sizes in megabytes. */
const memoryFacts = {
  memoryRamTotalSize: (device: Device) => toMegabytes(device.getMemorySize()),
  memoryRamMemoryClass: (device: Device) => device.getMemoryClass(),
  memoryIntStorageTotalSize: (device: Device) => toMegabytes(device.getStorageSize()),
};

const timeFacts = {
  timeSinceLastBootAsString: (device: Device) => device.getTimeSinceLastBootAsString(),
};

const scannerFacts = {
  /** 1 or 0, because expressions of the settings compare it with numbers. */
  isScannerSupported: (scanner: Scanner) => Number(scanner.isAvailable()),
  scannerReady: (scanner: Scanner) => scanner.isReady(),
};

const transponderFacts = {
  transponderVendorID: (transponder: Transponder) => transponder.getInfo().vendorId,
  transponderProductID: (transponder: Transponder) => transponder.getInfo().productId,
  transponderDeviceName: (transponder: Transponder) => transponder.getInfo().deviceName,
  transponderManufacturerName: (transponder: Transponder) => transponder.getInfo().manufacturerName,
  transponderProductString: (transponder: Transponder) => transponder.getInfo().productName,
  transponderSerialNumber: (transponder: Transponder) => transponder.getInfo().serialNumber,
};

const agentFacts = {
  deviceBleTagId: (mdm: Mdm) => mdm.getDeviceInfo().lumoBleTagId,
};

type ShownFacts = typeof memoryFacts &
  typeof timeFacts &
  typeof scannerFacts &
  typeof transponderFacts &
  typeof agentFacts;

/** Operations that only call the operation of `Device` with the same name. */
const deviceActions = [
  'openSystemSettings',
  'openSystemAudioSettings',
  'openSystemPrintSettings',
  'openSystemRoamingSettings',
  'openSystemDisplaySettings',
  'openSystemDateTimeSettings',
  'openSystemDeviceInfoSettings',
  'openSystemWifiSettings',
  'openSystemBluetoothSettings',
  'openApplicationSettings',
  'openSystemAccessibilityServiceSettings',
  'startProglovePairingActivity',
] as const;

/**
 * For each operation, the arguments for the agent: the number of a touch mode, and whether the screen has a protector.
 */
const touchModes = {
  setTouchActionModeStylusAndFinger: [0],
  setTouchActionModeGloveAndFinger: [1],
  setTouchActionModeStylusAndFingerWithoutProtector: [0, 0],
  setTouchActionModeGloveAndFingerWithoutProtector: [1, 0],
  setTouchActionModeStylusAndFingerWithProtector: [0, 1],
  setTouchActionModeGloveAndFingerWithProtector: [1, 1],
  setTouchActionModeFingerOnly: [5, -1],
} satisfies Record<string, [mode: number, protector?: number]>;

type Actions = Record<(typeof deviceActions)[number] | keyof typeof touchModes, () => true>;

const VOLUME_STEP_UP = 101;
const VOLUME_STEP_DOWN = -1;
const DEFAULT_VIBRATION = 200;
const IN_FOREGROUND = 1;
/** The device type whose card reader is on the front. */
const TYPE_WITH_FRONT_READER = 1301;
const SHORTEST_TETHERING_KEY = 8;

export interface DeviceVm extends ConstantsOf<typeof deviceFacts>, ObservablesOf<ShownFacts>, Actions {}

/** Shows facts about the device, and controls it. */
export class DeviceVm {
  @Inject(() => AudioManager) readonly audio!: AudioManager;
  @Inject(() => Bluetooth) readonly bluetooth!: Bluetooth;
  @Inject(() => Camera) readonly moxCamera!: Camera;
  @Inject(() => Device) readonly device!: Device;
  @Inject(() => Dimensioning) readonly dimensioning!: Dimensioning;
  @Inject(() => File) readonly file!: File;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  @Inject(() => Mdm) readonly mdm!: Mdm;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => NFC) readonly nfc!: NFC;
  @Inject(() => Notification) readonly notification!: Notification;
  @Inject(() => Overlay) readonly overlay!: Overlay;
  @Inject(() => Printer) readonly printer!: Printer;
  @Inject(() => Scanner) readonly scanner!: Scanner;
  @Inject(() => Store) readonly store!: Store;
  @Inject(() => Transponder) readonly transponder!: Transponder;

  /** Whether the screen is turned towards a customer. Expressions of the settings set it. */
  readonly deviceScreenTurned = observable(false);
  readonly externalStorageDirectory: string;
  readonly bluetoothLocalName: string;
  readonly phoneImei: string;

  private readonly velocityScriptIntent = new Signal<[intent: OpaqueRecord]>();
  readonly addVelocityScriptIntentListener = this.velocityScriptIntent.add;
  readonly removeVelocityScriptIntentListener = this.velocityScriptIntent.remove;

  static {
    for (const name of deviceActions)
      DeviceVm.prototype[name] = function () {
        return runInBackground(this.device[name]());
      };
    for (const [name, mode] of Object.entries(touchModes))
      DeviceVm.prototype[name as keyof typeof touchModes] = function () {
        return runInBackground(this.mdm.setTouchscreenActionMode(...(mode as [number])));
      };
  }

  constructor(readonly baseVm: DeviceParent) {
    Container.fillInjectionsOf(this);
    const { device, mdm, model, scanner, transponder } = this;
    const publicUri = this.file.getPublicUri();
    this.externalStorageDirectory = publicUri ? `${publicUri}/` : '';
    this.bluetoothLocalName = this.bluetooth.getOwnDeviceName();
    this.phoneImei = mdm.getDeviceInfo().phoneImei;
    addConstants(this, deviceFacts, device);
    updateObservables(this, memoryFacts, device);

    const showTime = () => updateObservables(this, timeFacts, device);
    const showScanner = () => updateObservables(this, scannerFacts, scanner);
    const showTransponder = () => updateObservables(this, transponderFacts, transponder);
    const showAgent = () => updateObservables(this, agentFacts, mdm);
    for (const showFacts of [showTime, showScanner, showTransponder, showAgent]) showFacts();
    subscribe(baseVm, model.timeChangedEvent.add, model.timeChangedEvent.remove, showTime);
    const { addScannerReadyStatusListener, removeScannerReadyStatusListener } = scanner;
    subscribe(baseVm, addScannerReadyStatusListener, removeScannerReadyStatusListener, showScanner);
    baseVm.subscriptions.push(
      transponder.onInfoChanged(showTransponder),
      mdm.onDeviceInfoChanged(showAgent),
      mdm.onHardwareKey((key) => this.onHardwareKey(key)),
    );
    const { addVelocityScriptIntentListener, removeVelocityScriptIntentListener } = device;
    subscribe(baseVm, addVelocityScriptIntentListener, removeVelocityScriptIntentListener, (intent) =>
      this.velocityScriptIntent.dispatch(intent),
    );
    subscribe(baseVm, device.addPhoneEventListener, device.removePhoneEventListener, (event) =>
      baseVm.onPhoneEvent?.(event),
    );
  }

  setDebuggingModeEnabled(): true {
    return runInBackground(this.device.setDebuggingModeEnabled(true));
  }

  setDebuggingModeDisabled(): true {
    return runInBackground(this.device.setDebuggingModeEnabled(false));
  }

  setScreenAutoRotateMode(enabled: boolean): true {
    return runInBackground(this.mdm.setScreenAutoRotateEnabled(enabled));
  }

  setScreenOrientation(orientation: RequestedScreenOrientation): true {
    return runInBackground(this.device.setRequestedScreenOrientation(orientation));
  }

  /** Restores the screen orientation of the settings. */
  setDefaultScreenOrientation(): true {
    return runInBackground(this.device.setDefaultRequestedScreenOrientation());
  }

  setVolume(stream: string, volume: number, showUI?: boolean, playSound?: boolean): true {
    return runInBackground(this.audio.setVolume(stream, volume, showUI, playSound));
  }

  setVolumeUp(stream: string, showUI?: boolean, playSound?: boolean): true {
    return this.setVolume(stream, VOLUME_STEP_UP, showUI, playSound);
  }

  setVolumeDown(stream: string, showUI?: boolean, playSound?: boolean): true {
    return this.setVolume(stream, VOLUME_STEP_DOWN, showUI, playSound);
  }

  transponderOn(): true {
    return runInBackground(this.transponder.setPowerEnabled(true));
  }

  transponderOff(): true {
    return runInBackground(this.transponder.setPowerEnabled(false));
  }

  /**
   * @param duration in milliseconds
   * @param amplitude 1 to 255; for any other value, the device chooses it
   */
  vibrate(duration?: number, amplitude = 0): true {
    const isUsable = amplitude >= 1 && amplitude <= 255;
    return runInBackground(
      this.device.vibrate(duration || DEFAULT_VIBRATION, isUsable ? amplitude : undefined),
    );
  }

  suspendDevice(): true {
    return runInBackground(this.mdm.suspend());
  }

  rebootDevice(): true {
    return runInBackground(this.mdm.reboot());
  }

  wifiTetheringOn(): true {
    return runInBackground(this.startTethering());
  }

  wifiTetheringOff(): true {
    return runInBackground(this.mdm.setWifiTethering(false));
  }

  enableAirplaneMode(): void {
    runInBackground(this.mdm.setAirplaneModeEnabled(true));
  }

  disableAirplaneMode(): void {
    runInBackground(this.mdm.setAirplaneModeEnabled(false));
  }

  toggleFlashlight(): void {
    this.moxCamera.toggleFlashlight();
  }

  getIntoForeground(): void {
    runInBackground(this.device.getIntoForeground());
  }

  saveLogcatToFile(): void {
    runInBackground(this.device.saveLogcatToFile());
  }

  isInForeground(): boolean {
    return this.device.getActivityState() === IN_FOREGROUND;
  }

  isNFCReaderOnBack(): boolean {
    return this.deviceTypeId !== TYPE_WITH_FRONT_READER;
  }

  getMdmDeviceNo(): string {
    return this.mdm.getDeviceInfo().deviceNo;
  }

  isStoreVersion(): boolean {
    return this.store.isAvailable();
  }

  async getStoreDeviceNo(): Promise<string> {
    return this.store.isAvailable() ? this.store.getDeviceNo() : '';
  }

  /** Asks for permissions. Returns whether all of them are granted. */
  async requestPermissions(names: OneOrMore<string>): Promise<boolean> {
    const answers = await this.device.requestAppPermissions([...listOf(names)]);
    return listOf(names).every((name) => answers[name] === 'granted');
  }

  async enableNFCReader(
    options: { type: string },
    callback: (reading: NfcReading) => unknown,
  ): Promise<void> {
    if (this.nfc.isAvailable()) await this.nfc.enableReader(options, callback);
  }

  async disableNFCReader(): Promise<void> {
    if (this.nfc.isAvailable()) await this.nfc.disableReader();
  }

  /** Makes the device answer NFC readers as if it were a card. */
  async enableNFCHCE(options: { type: string; data: unknown }): Promise<void> {
    if (this.nfc.isAvailable()) await this.nfc.enableHCE(options);
  }

  async disableNFCHCE(): Promise<void> {
    if (this.nfc.isAvailable()) await this.nfc.disableHCE();
  }

  printPdfDocument(uri: string): Promise<unknown> {
    return this.printer.print(uri);
  }

  measureDimension(): Promise<OpaqueRecord> {
    return this.dimensioning.measure();
  }

  async readDirectory(uri: string): Promise<{ uri: string; name: string; isFile: boolean }[]> {
    const entries = await this.file.readDirectory(uri);
    return entries.map(({ name, type }) => ({ uri: `${uri}/${name}`, name, isFile: type === 'file' }));
  }

  /** Notifies the driver, unless this app is in the foreground. */
  async showBackgroundNotification(type: string): Promise<void> {
    if (this.isInForeground()) return;
    const translate = (key: string) => this.languageModule.translate(key);
    const message = translate(`controlChannel.notifications.${type}.message`);
    if (this.mdSettings.getSettings('core.overlay.enabled')) {
      const buttons = { openButton: translate('overlay.open'), closeButton: translate('overlay.close') };
      await this.overlay.showOverlay({ text: message, ...buttons });
    } else if (this.notification.isAvailable()) {
      const title = translate(`controlChannel.notifications.${type}.title`);
      await this.notification.showNotification(type, title, message);
    }
  }

  private onHardwareKey(key: HardwareKey): void {
    const { keyCode, keyAction, scanCode, repeatCount, systemTimeInMillis, symbolicKeyName } = key;
    this.baseVm.onHardwareKeyEvent?.(
      keyCode,
      keyAction,
      scanCode,
      repeatCount,
      systemTimeInMillis,
      symbolicKeyName,
    );
  }

  /** Shares the connection of the device by Wi-Fi. Throws if the key is too short, because then others could use it. */
  private async startTethering(): Promise<void> {
    const { networkName, key } = this.mdSettings.getSettings('core.radio.tethering');
    if (key.length < SHORTEST_TETHERING_KEY)
      throw new Error('Wi-Fi tethering needs a key (setting "core.radio.tethering.key")');
    await this.mdm.setWifiTethering(true, networkName, key);
  }
}
