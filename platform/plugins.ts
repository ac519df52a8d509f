/**
 * The interfaces of the plugins, with their operations and events. An operation can reject with any value. The device
 * services convert it to a `PlatformError`.
 */
import type { SQLitePlugin } from '../src/device/sqlite/plugin';
import type { ListenerHandle } from './bridge';

/** A plugin that sends events. `E` has the record of each event by its name, or "unknown" if the record is not used. */
export interface EventSource<E> {
  /** Never set. It only lets the compiler infer E. */
  readonly records?: E;
  /**
   * The event name selects the type of the record, so a listener for `timeZoneChanged` gets `{
   * timeZone?: string }` without a cast, and a misspelt name does not compile. Events arrive until
   * `remove` is called on the handle, so a caller that wants to stop listening has to keep it.
   */
  addListener<N extends keyof E & string>(
    eventName: N,
    listener: (record: E[N]) => void,
  ): Promise<ListenerHandle>;
}

/** A record that the app only passes on. Only the native side and the screens that use it know its members. */
export type OpaqueRecord = Record<string, unknown>;

// --- App and device ---

/** Permission names ("storage", "camera", "location" …) with their states. Only "granted" allows the access. */
export type PermissionStates = Record<string, string>;

export interface AppVersion {
  name: string;
  version: string;
  /** In epoch milliseconds, like `lastUpdateTime`. */
  installationTime?: number;
  lastUpdateTime?: number;
}

/**
 * The records of these events are `unknown`: a listener can react to the event, but has to check
 * the record before it reads anything from it.
 */
export interface AppPlugin extends EventSource<{ paused: unknown; resumed: unknown; goBack: unknown }> {
  getVersion(): Promise<AppVersion>;
  setDebuggingEnabled(enabled: boolean): Promise<void>;
  /**
   * In a browser, the names are handled at the same time and an unknown one gets "denied". A
   * prompt without an answer is given up after 5 seconds and the state is read again, so the
   * result can still be "prompt".
   */
  requestPermissions(permissions: string[]): Promise<PermissionStates>;
  /**
   * Reads the states without asking the user. The browser version covers storage, camera,
   * microphone and location but not notifications, so a missing name does not mean a refusal.
   */
  checkPermissions(): Promise<PermissionStates>;
  getIntoForeground(): Promise<void>;
  goToBackground(): Promise<void>;
  terminate(): Promise<void>;
  clearUserData(): Promise<void>;
  /** Returns the local storage that the web view of an older installation had. */
  getLegacyLocalStorage(): Promise<Record<string, string>>;
  clearLegacyLocalStorage(): Promise<void>;
  /** @param point in pixels of the page */
  simulateTouch(point: { x: number; y: number }): Promise<void>;
}

/**
 * Each member can be missing, so callers need a fallback for whatever they show or send.
 */
export interface DeviceInfo {
  typeId?: number;
  manufacturerId?: number;
  uniqueDeviceNo?: string;
  alternativeUniqueDeviceNo?: string;
  serialNo?: string;
  deviceDescription?: string;
  osVersion?: string;
  osBuildNumber?: string;
  osSecurityPatch?: string;
  osKernelVersion?: string;
  cpuCores?: number;
  /** In Hz. */
  cpuFrequency?: number;
  /** In bytes, like `storageSize`. */
  memorySize?: number;
  storageSize?: number;
  memoryClass?: number;
  secondsSinceBoot?: number;
  secondsSinceCreation?: number;
  webViewPackageName?: string;
  webViewVersionName?: string;
}

export type SystemSettingsPage =
  | 'general'
  | 'sound'
  | 'print'
  | 'dataRoaming'
  | 'display'
  | 'date'
  | 'deviceInfo'
  | 'wifi'
  | 'bluetooth'
  | 'applicationDetails'
  | 'accessibility';

interface DeviceEvents {
  timeChanged: unknown;
  /**
   * The zone can be missing, so the event may tell no more than that there was a change.
   */
  timeZoneChanged: { timeZone?: string };
  screenOff: unknown;
  userPresent: unknown;
  velocityIntent: OpaqueRecord;
  callDisconnected: OpaqueRecord;
}

export interface DevicePlugin extends EventSource<DeviceEvents> {
  getDeviceIdentifierLibVersion(): Promise<string>;
  getDeviceInfo(): Promise<DeviceInfo>;
  openSystemSettings(type: SystemSettingsPage): Promise<void>;
  setHardwareAccelerationEnabled(enabled: boolean): Promise<void>;
  setKeepScreenOnEnabled(enabled: boolean): Promise<void>;
  setScreenBrightnessLevel(level: number): Promise<void>;
  setScreenOrientation(orientation: number): Promise<void>;
  installPackage(uri: string): Promise<void>;
  killBackgroundProcesses(packageName: string): Promise<void>;
  launchPackage(request: { packageName: string; packageNames: string[]; extras?: unknown }): Promise<void>;
  /**
   * Unlike `launchPackage`, which requires both the single package name and the list, this can do
   * without either.
   */
  launchUri(request: {
    uri: string;
    mimeType?: string;
    packageName?: string;
    packageNames?: string[];
  }): Promise<void>;
  /**
   * The two named members are checked by the compiler. Further ones pass unchecked, because the
   * record is opaque apart from them.
   */
  launchQorBrowser(request: OpaqueRecord & { profileName: string; url: string }): Promise<void>;
  vibrate(request: { duration: number; amplitude?: number }): Promise<void>;
  launchProglovePairing(): Promise<void>;
  saveLogcat(): Promise<void>;
}

/** The ids of the device, as the agent that manages it reports them. */
export interface MdmDeviceInfo {
  /**
   * Required here but optional in `DeviceInfo`, like the other ids that both records have. A
   * `DeviceInfo` therefore cannot be passed where this record is expected.
   */
  typeId: number;
  manufacturerId: number;
  uniqueDeviceNo: string;
  serialNo: string;
  phoneImei: string;
  phoneImsi: string;
  phoneSimCardId: string;
  wifiMacAddress: string;
  btDeviceAddress: string;
  lumoBleTagId: string;
  deviceNo: string;
}

/**
 * Comes both from `getState` and with the `state` event, so the same function can handle the first
 * reading and later changes.
 */
export interface MdmState {
  installed: boolean;
  versionName: string;
  versionCode: number;
  activeState: number;
  connectionState: number;
  webServicesAuthState: number;
  webServicesServerVersion: string;
  firewallState: number;
  deviceAdminState: number;
  deviceOwnerAppState: number;
  accessibilityServiceState: number;
  configurationLabel: string;
  webServicesUrl: string;
}

export interface NotificationsCount {
  sms: number;
  voiceCall: number;
  vadevaVura: number;
}

export interface HardwareKey {
  keyCode: number;
  /** 0 down, 1 up, 2 multiple. */
  keyAction: number;
  scanCode: number;
  repeatCount: number;
  systemTimeInMillis: number;
  symbolicKeyName: string;
}

/**
 * The names start with capitals, unlike those of the other records here. They are part of the
 * message, so renaming them would compile but no longer match what arrives. A missing member is
 * undefined and so counts as false in a condition.
 */
export interface UpdateConstraints {
  WhenCurrentProcessingFinished?: boolean;
  WhenEmployeeUnregistered?: boolean;
  WhenTourEnded?: boolean;
}

export interface UpdateRequest {
  /** 1: the agent waits for the app to allow the update. */
  pendingState: number;
  constraints: UpdateConstraints;
}

interface MdmEvents {
  deviceInfo: MdmDeviceInfo;
  state: MdmState;
  rebootRecommended: unknown;
  lowBattery: { status: number };
  hwKey: HardwareKey;
  updateRequest: UpdateRequest;
  topMostApp: { packageName: string };
  notificationsCount: NotificationsCount;
}

/**
 * Shared by `startQorEUpdate` and `startMdmUpdate`, so a change of its members affects both.
 */
interface AgentUpdate {
  deviceNo: string;
  downloadUrl: string;
  version?: string;
}

export interface MdmPlugin extends EventSource<MdmEvents> {
  getLibVersion(): Promise<string>;
  getDeviceInfo(): Promise<MdmDeviceInfo>;
  getState(): Promise<MdmState>;
  getNotificationsCount(): Promise<NotificationsCount>;
  createStagingToken(): Promise<string>;
  setMsRdcAutoFillInPassword(password: string): Promise<void>;
  /**
   * Sent as a record with `backendUrl` and `testRun`. If there is no reply, the promise resolves
   * with undefined, so check the result before reading from it.
   */
  moveToOtherServer(backendUrl: string, testRun: boolean): Promise<unknown>;
  fixConfiguration(config: OpaqueRecord): Promise<void>;
  fixConnection(request: { backendUrl?: string }): Promise<void>;
  setAirplaneModeEnabled(enabled: boolean): Promise<void>;
  setWifiEnabled(enabled: boolean): Promise<void>;
  setScreenAutoBrightnessEnabled(enabled: boolean): Promise<void>;
  setScreenAutoRotateEnabled(enabled: boolean): Promise<void>;
  setAutoStartEnabled(enabled: boolean): Promise<void>;
  setWifiTethering(enabled: boolean, ssid?: string, psk?: string): Promise<void>;
  setScreenBrightnessLevel(level: number): Promise<void>;
  setTouchscreenActionMode(mode: number, protectorMode?: number): Promise<void>;
  /** The time-out in seconds. */
  startWatchdog(timeout: number): Promise<void>;
  stopWatchdog(): Promise<void>;
  kickWatchdog(): Promise<void>;
  setDeviceNo(deviceNo: string): Promise<void>;
  setBranch(branch: string): Promise<void>;
  startQorEUpdate(request: AgentUpdate): Promise<void>;
  cancelQorEUpdate(): Promise<void>;
  startMdmUpdate(request: AgentUpdate): Promise<void>;
  cancelMdmUpdate(): Promise<void>;
  /**
   * Gives the permission that the agent waits for after an `updateRequest` whose `pendingState` is
   * 1.
   */
  setUpdateAllowed(allowed: boolean): Promise<void>;
  reboot(): Promise<void>;
  suspend(): Promise<void>;
  resetGps(): Promise<void>;
  startLauncher(): Promise<void>;
  leaveLauncher(): Promise<void>;
}

export interface StorePlugin {
  getDeviceNo(): Promise<string>;
  getJWK(): Promise<JsonWebKey>;
  getSettings(): Promise<OpaqueRecord>;
  /**
   * Takes any object, because a value whose type is an interface could not be passed as an
   * `OpaqueRecord`.
   */
  setSettings(settings: object): Promise<void>;
  startUpdate(request: { version: string; force: boolean }): Promise<void>;
}

// --- Storage ---

export type FileEncoding = 'utf-8' | 'base64';

/**
 * Has no `size`, so code that needs it must call `stat` for the entry.
 */
export interface DirectoryEntry {
  name: string;
  type: 'file' | 'directory';
  /** Time of the last change in epoch milliseconds. */
  mtime?: number;
}

/**
 * For a folder, the private files of the browser report size 0 and no `mtime`. Check `type` before
 * treating 0 as an empty file.
 */
export interface FileInfo {
  type: 'file' | 'directory';
  size: number;
  mtime?: number;
}

export interface FilePlugin {
  getUri(directory: 'data' | 'external-data' | 'external-storage'): Promise<string>;
  stat(request: { uri: string }): Promise<FileInfo>;
  /**
   * Returns a string in both encodings. Binary content needs "base64", because decoding arbitrary
   * bytes as UTF-8 loses those that are not valid text.
   */
  readFile(request: { uri: string; encoding: FileEncoding }): Promise<string>;
  /**
   * The encoding describes `data`: with "base64", the text "AQI=" stands for the two bytes 1 and
   * 2, while with "utf-8" it is four characters.
   */
  writeFile(request: { uri: string; encoding: FileEncoding; data: string }): Promise<void>;
  copy(request: { fromUri: string; toUri: string }): Promise<void>;
  delete(request: { uri: string }): Promise<void>;
  createDirectory(request: { uri: string }): Promise<void>;
  readDirectory(request: { uri: string }): Promise<DirectoryEntry[]>;
}

export interface ReportingQuery {
  /** Whole seconds since the epoch, inclusive, like `maxTimestamp`. 0 means no limit. */
  minTimestamp: number;
  /**
   * Date.now() has to be divided by 1000 and cut: 1,742,375,567,049 becomes 1,742,375,567. As both
   * limits are inclusive, equal ones select a whole second.
   */
  maxTimestamp: number;
  offset: number;
  /** 0 means no limit. */
  count: number;
  ascending: boolean;
}

// biome-ignore lint/suspicious/noExplicitAny: log and statistics own the form of their records
type StoredEntry = any;

/**
 * In a browser, the operations go to the database under the name "Reporting", apart from
 * `getLibVersion`, which is answered at once because the start needs it.
 */
export interface ReportingPlugin {
  /**
   * The browser version cuts everything from the first hyphen, so "1.2.3-build4" would be returned
   * as "1.2.3".
   */
  getLibVersion(): Promise<string>;
  /** Ages in seconds, size in bytes. */
  configure(limits: { maxReportTime: number; maxStatTime: number; maxFileSize: number }): Promise<void>;
  insertReports(entries: object[]): Promise<void>;
  insertStats(entries: object[]): Promise<void>;
  getReportEntries(query: ReportingQuery): Promise<StoredEntry[]>;
  getStatEntries(query: ReportingQuery): Promise<StoredEntry[]>;
  searchReportEntries(errorCodes: string[]): Promise<StoredEntry[]>;
  deleteReportEntries(ids: number[]): Promise<number>;
  deleteStatEntries(ids: number[]): Promise<number>;
  /**
   * The browser version fetches the whole content from the database before it writes the file, so
   * a failing database leaves the file untouched.
   */
  export(request: { uri: string }): Promise<void>;
  getSize(): Promise<unknown>;
}

// --- Network, position, power ---

export interface WifiConnection {
  state: string;
  ssid: string;
  bssid: string;
  ipAddress: string;
  netmask: string;
  gwAddress: string;
  dns1Address: string;
  dns2Address: string;
}

export interface WifiState {
  state: string;
  apState: string;
  connection: WifiConnection;
}

export interface WifiSignal {
  level: number;
  speed: number;
}

export interface PhoneState {
  airplaneMode: boolean;
  mobileData: boolean;
  dataRoaming: boolean;
  sim: { state: string; operatorId: string; operatorName: string };
  /**
   * The network that serves the phone now. Its operator can differ from the one in `sim`, for
   * example while roaming.
   */
  service: {
    state: string;
    operatorId: string;
    operatorName: string;
    roaming: boolean;
    manualSelection: boolean;
  };
  connection: {
    state: string;
    networkType: string;
    networkApn: string;
    ipAddress: string;
    gwAddress: string;
    dns1Address: string;
    dns2Address: string;
  };
}

/**
 * The names are those sent by the plugin, hyphens included. State and signal strength are separate
 * events, so a listener for one does not hear of changes in the other.
 */
interface NetworkEvents {
  type: { type: string };
  'wifi-state': WifiState;
  'wifi-signal-strength': WifiSignal;
  'phone-state': PhoneState;
  'phone-signal-strength': { level: number };
}

export interface NetworkPlugin extends EventSource<NetworkEvents> {
  /**
   * Returns the bare text, whereas the `type` event wraps it in a record.
   */
  getType(): Promise<string>;
  /**
   * Combines what `phone-state` and `phone-signal-strength` deliver separately, so a caller can
   * start from a full picture and then follow the events.
   */
  getPhoneState(): Promise<{ state: PhoneState; signalStrength: { level: number } }>;
  getWifiState(): Promise<{ state: WifiState; signalStrength: WifiSignal }>;
}

export interface BatteryState {
  present: boolean;
  /** In percent. */
  level: number;
  status: string;
  plugged: string;
  health: string;
  temperature: number;
  voltage: number;
}

/**
 * The event carries the same record as `getState`, so a display can read the state once and then
 * replace it with each event.
 */
export interface BatteryPlugin extends EventSource<{ state: BatteryState }> {
  getState(): Promise<BatteryState>;
}

export interface LocationState {
  providerState: string;
  enabledState: string;
  activityState: string;
  timeToFirstFix: number;
}

export interface LocationFix {
  systemTime: number;
  time: number;
  /** Whether this is a new position, not the last known one. */
  live: boolean;
  latitude: number;
  longitude: number;
  /**
   * Optional like the values below it. Compare with undefined instead of testing for truth,
   * because 0 is a valid altitude, speed and bearing.
   */
  altitude?: number;
  /** In m/s. */
  speed?: number;
  bearing?: number;
  /** In m. */
  accuracy?: number;
  satellites?: number;
}

/**
 * Positions come as `location` events, not as the result of `start`. `state` events describe the
 * provider and have no coordinates.
 */
export interface LocationPlugin extends EventSource<{ state: LocationState; location: LocationFix }> {
  getState(): Promise<LocationState>;
  start(options: { powerSavingEnabled: boolean }): Promise<void>;
  stop(): Promise<void>;
}

export interface ControlChannelState {
  state: string;
  webSocketUrl: string;
  hostAddress: string;
}

export interface ControlChannelServer {
  /**
   * The literal leaves room for other modes, but at present the compiler accepts no other value.
   */
  mode: 'webSocket';
  webSocketUrl: string;
  networkType?: 'wifi';
  networkName?: string;
}

export interface ControlChannelMessage {
  /** The subject of the push, such as "ORDER". */
  RecType?: string;
  /** A record, or the JSON text of one. */
  RecData?: unknown;
}

/**
 * Adding `performance.now()` to `serverTimeOffset` gives the time of the back-end:
 * 1,742,375,500,000 plus 67,049 is 1,742,375,567,049. That sum does not jump when somebody changes
 * the clock of the device, but the offset is of no use after a restart of the page, where
 * `performance.now()` begins at 0 again.
 */
export interface ControlChannelConfiguration {
  servers: ControlChannelServer[];
  /** The key that proves the identity of the device. */
  jwk: JsonWebKey | undefined;
  uniqueDeviceNo: string;
  deviceNo: string;
  /** The back-end's time minus `performance.now()`. Missing if the clock of the device is right. */
  serverTimeOffset?: number;
  /** Titles and messages of notifications, by their kind. */
  translations: object;
}

interface ControlChannelEvents {
  state: ControlChannelState;
  message: ControlChannelMessage;
}

export interface ControlChannelPlugin extends EventSource<ControlChannelEvents> {
  configure(configuration: ControlChannelConfiguration): Promise<void>;
  getState(): Promise<ControlChannelState>;
}

export interface NavigationPlugin
  extends EventSource<{ license: { navigationDeviceId: string }; destinationReached: unknown }> {
  configure(config: OpaqueRecord): Promise<void>;
  getPackageInfo(): Promise<{ packageName: string; versionName: string }>;
  /**
   * Without a `target`, the call still has to say whether to simulate.
   */
  startNavigation(request: { target?: object; simulate: boolean }): Promise<void>;
  stopNavigation(): Promise<void>;
}

// --- Reading codes, pictures and cards ---

/** A code that was read. */
export interface Scan {
  /** The symbology. */
  type: string;
  data: string;
}

/**
 * Codes arrive as `scan` events and not as results of `startScanning` or `startCameraScanner`, so
 * add the listener before starting.
 */
export interface ScannerPlugin extends EventSource<{ scan: Scan; providerReady: unknown }> {
  getLibVersion(): Promise<string>;
  /**
   * False in a browser, as is `isReady`. `startCameraScanner` works there all the same, so this
   * must not decide whether the camera is offered.
   */
  isSupported(): Promise<boolean>;
  isReady(): Promise<boolean>;
  prepare(request: { audioFeedbackMode: unknown; config: unknown }): Promise<void>;
  modifyProfile(request: { config: unknown }): Promise<void>;
  /**
   * In a browser this resolves after the code was read or typed and its `scan` event was sent. If
   * reading fails, it rejects and sends no event.
   */
  startCameraScanner(request: {
    orientation: unknown;
    torchButton: unknown;
    torchEnabled: unknown;
  }): Promise<void>;
  open(): Promise<void>;
  close(): Promise<void>;
  enable(): Promise<void>;
  disable(): Promise<void>;
  startScanning(): Promise<void>;
  stopScanning(): Promise<void>;
}

/**
 * The event `takePicture` and the method of the same name are different things: the picture is in
 * the result of the method, while the record of the event is not used.
 */
export interface CameraPlugin extends EventSource<{ takePicture: unknown; previewLost: unknown }> {
  configure(config: OpaqueRecord): Promise<void>;
  startPreview(rect: { x: number; y: number; width: number; height: number; fill: boolean }): Promise<void>;
  stopPreview(): Promise<void>;
  showPreview(): Promise<void>;
  hidePreview(): Promise<void>;
  takePicture(): Promise<{ image: string }>;
  zoomIn(): Promise<void>;
  zoomOut(): Promise<void>;
  toggleFlashlight(): Promise<void>;
}

/** A card or tag that was read. */
export interface NfcReading {
  type: string;
  id: string;
  /**
   * Its form is left open, so check it before use.
   */
  data: unknown;
}

/**
 * Enabling the reader returns nothing that was read. Cards and tags arrive as `read` events.
 */
export interface NfcPlugin extends EventSource<{ read: NfcReading }> {
  enableReader(options: OpaqueRecord & { type: string }): Promise<void>;
  disableReader(): Promise<void>;
  enableHCE(options: { type: string; data: unknown }): Promise<void>;
  disableHCE(): Promise<void>;
}

export interface TransponderInfo {
  deviceName: string;
  vendorId: number;
  productId: number;
  manufacturerName: string;
  productName: string;
  serialNumber: string;
}

/**
 * `getInfo` and the event deliver the same record, so one function can handle both.
 */
export interface TransponderPlugin extends EventSource<{ info: TransponderInfo }> {
  getInfo(): Promise<TransponderInfo>;
  setPowerEnabled(enabled: boolean): Promise<void>;
}

export interface DimensioningPlugin {
  measure(): Promise<OpaqueRecord>;
}

// --- Sound, speech, keyboard ---

/** An opened sound. */
export interface AudioHandle {
  /**
   * Tells the sounds apart. The plugin sends "ended" for all of them with an id, and a handle with
   * id 5 ignores the event for id 4.
   */
  readonly id: number;
  readonly duration: number;
  play(options?: { loop?: boolean }): Promise<void>;
  pause(): Promise<void>;
  stop(): Promise<void>;
  /**
   * Sends the id to the plugin and ends the events of this sound, so listeners are not called
   * afterwards.
   */
  close(): Promise<void>;
  /** Calls the listener when this sound has ended, whatever the name of the event is. */
  addListener(eventName: string, listener: () => void): Promise<ListenerHandle>;
}

/**
 * Not an `EventSource`, because the end of a sound is reported by its own handle.
 */
export interface AudioPlugin {
  setVolume(options: {
    stream: string;
    volume: number;
    showUI?: boolean;
    playSound?: boolean;
  }): Promise<void>;
  /**
   * Also takes a relative path such as "media/popup.mp3". The handle belongs to the caller, who
   * has to close it.
   */
  open(uri: string): Promise<AudioHandle>;
}

export interface SpeechToTextPlugin extends EventSource<{ speechRecognized: { text: string } }> {
  /**
   * Call this before `startRecognition`. The browser version reads the language when a recognition
   * starts, so a change during one has no effect until the next start, which can also be the
   * restart after a silence.
   */
  configure(request: { language: string }): Promise<void>;
  /**
   * In a browser this resolves when listening has begun, not when something was said: the texts
   * follow as events. A second call while it runs changes nothing.
   */
  startRecognition(): Promise<void>;
  /**
   * The browser version does not wait for the end, so a last text can still arrive after this.
   */
  stopRecognition(): Promise<void>;
}

export interface TextToSpeechPlugin {
  /**
   * The plugin receives `language` under the name `lang`. In a browser the promise stays open
   * until the text has been spoken, so awaiting it puts texts one after the other.
   */
  speak(request: { text: string; language: string }): Promise<void>;
}

export interface KeyboardPlugin extends EventSource<{ keyboardVisible: unknown; keyboardHidden: unknown }> {
  onInputFocus(): Promise<void>;
  setLanguage(language: string): Promise<void>;
  /**
   * Sent with the operation `setLanguage`, like a language, but in the member `selector`. Null is
   * passed on as a value and not left out.
   */
  setSelector(selector: string | null): Promise<void>;
}

// --- Messages to the driver outside the app ---

export interface NotificationPlugin {
  /**
   * `type` identifies the notification: in a browser, a second one with the same type closes the
   * first. The call rejects there if the user has not allowed notifications.
   */
  showNotification(request: { type: string; title: string; message: string }): Promise<void>;
  /**
   * In a browser this does nothing if no notification of the type is shown.
   */
  cancelNotification(request: { type: string }): Promise<void>;
}

export interface OverlayPlugin {
  showOverlay(request: { text: string; openButton: string; closeButton: string }): Promise<void>;
}

// --- Connected devices and apps ---

/**
 * A change of the adapter: either of its power, from 0 (off) to 3 (on), or of its scan mode, which decides whether
 * other devices can find it.
 */
export interface BluetoothAdapterState {
  /**
   * Missing when the record is about the scan mode. Compare with undefined, because 0 is a real
   * value: turning the adapter fully on from off ends with `current` 3, and turning it off ends
   * with `current` 0.
   */
  previous?: number;
  current?: number;
  /** The address of the adapter itself. */
  address?: string;
  previousScanMode?: number;
  currentScanMode?: number;
}

type BluetoothEvent =
  | 'searchStarted'
  | 'foundDevice'
  | 'searchCancelled'
  | 'searchFinished'
  | 'deviceBondLost'
  | 'pairingResult'
  | 'dravikConnectResult'
  | 'dravikConnectionLost'
  | 'dravikInfo'
  | 'dravikTruckInfo'
  | 'dravikEisData'
  | 'dravikEisEventData'
  | 'pelluxCarboxConnectResult'
  | 'pelluxCarboxConnectionLost'
  | 'pelluxCarboxReceived'
  | 'headsetConnectResult'
  | 'headsetConnectionLost'
  | 'headsetConnectionState';

/**
 * Gives every name in the union an opaque record and describes `adapterState` in detail. A new
 * event needs its name in the union, or `addListener` does not accept it.
 */
interface BluetoothEvents extends Record<BluetoothEvent, OpaqueRecord> {
  adapterState: BluetoothAdapterState;
}

export interface BluetoothPlugin extends EventSource<BluetoothEvents> {
  setAdapterEnabled(enabled: boolean): Promise<void>;
  /**
   * The plugin replies with a record, from which the wrapper returns the member `address`.
   */
  getDeviceAddress(): Promise<string>;
  getDeviceName(): Promise<string>;
  getBondedDevices(): Promise<OpaqueRecord[]>;
  getFoundDevices(): Promise<OpaqueRecord[]>;
  removeBond(address: string): Promise<void>;
  removeAllBonds(): Promise<void>;
  startSearch(): Promise<void>;
  stopSearch(): Promise<void>;
  /** @param duration in seconds */
  makeDeviceDiscoverable(duration: number): Promise<void>;
  /**
   * Sent as a record with `address` and `pin`. The pin is a text, so that leading zeros as in
   * "0123" are kept.
   */
  startPairingWithDevice(address: string, pin: string): Promise<void>;
  stopPairingWithDevice(address: string): Promise<void>;
  /**
   * The promise has no value, so it does not tell the outcome. Events such as
   * `dravikConnectResult` carry a record.
   */
  connectToDravik(address: string, mode: unknown, rate: unknown, connectMode: unknown): Promise<void>;
  disconnectFromDravik(): Promise<void>;
  connectToPelluxCarbox(address: string, connectMode: unknown): Promise<void>;
  sendToPelluxCarbox(data: unknown): Promise<void>;
  disconnectFromPelluxCarbox(): Promise<void>;
  connectToHeadset(address: string): Promise<void>;
  startHeadset(): Promise<void>;
  stopHeadset(): Promise<void>;
  disconnectFromHeadset(): Promise<void>;
}

interface SerialPortEvents {
  /**
   * Base64, and without the name of the port. One event is whatever part of the stream has
   * arrived, so a message can be spread over several events and the listener has to join them.
   */
  read: { data: string };
  /**
   * Does not mean that the port is closed. After a transmission error, the browser version goes on
   * with a new stream.
   */
  error: { deviceName: string; error: unknown };
  close: { deviceName: string };
}

/**
 * `deviceName` is the key for the later calls: the browser version rejects `write` and `close` for
 * a name that is not open. It does not use the name to find the port, which is the one the user
 * has allowed or now chooses.
 */
export interface SerialPortPlugin extends EventSource<SerialPortEvents> {
  open(request: {
    deviceName: string;
    baudrate: number;
    dataBits: number;
    /**
     * In a browser an index: 0 is none, 1 is odd and 2 is even. Other values are treated as none.
     */
    parity: unknown;
    stopBits: number;
  }): Promise<void>;
  /**
   * Takes bytes as base64, so "AQI=" sends 1 and 2. Plain text has to be encoded first.
   */
  write(request: { deviceName: string; data: string }): Promise<void>;
  /**
   * The browser version first ends the reading and then closes the port. The `close` event is sent
   * last, before the promise resolves.
   */
  close(request: { deviceName: string }): Promise<void>;
}

export interface PrinterPlugin extends EventSource<{ state: OpaqueRecord }> {
  print(uri: string): Promise<void>;
}

export interface PaymentPlugin extends EventSource<{ response: OpaqueRecord }> {
  /**
   * On iOS the record passes through JSON, so a `Date` arrives as an ISO text and a function is
   * lost. Values that JSON can hold arrive alike on all platforms.
   */
  sendRequest(request: OpaqueRecord): Promise<OpaqueRecord>;
}

/** Electronic consignment notes; times are ISO 8601 texts. */
export interface EcmrPlugin {
  show(request: { documentId: string }): Promise<unknown>;
  showPDF(request: { documentId: string }): Promise<unknown>;
  updateArrivalTime(request: {
    documentId: string;
    isLoading: boolean;
    arrivalTime: string;
  }): Promise<unknown>;
  updateDepartureTime(request: {
    documentId: string;
    isLoading: boolean;
    departureTime: string;
  }): Promise<unknown>;
  addComment(request: { documentId: string; text: string }): Promise<unknown>;
  /**
   * Takes a list, unlike the other operations, so several notes can be signed in one call.
   */
  sign(request: { documentIds: string[]; driverName: string; isLoading: boolean }): Promise<unknown>;
}

/** All plugins by their names in the platform object, in the same order. */
export interface Plugins {
  app: AppPlugin;
  audio: AudioPlugin;
  battery: BatteryPlugin;
  _bluetooth: BluetoothPlugin;
  camera: CameraPlugin;
  controlChannel: ControlChannelPlugin;
  device: DevicePlugin;
  _dimensioning: DimensioningPlugin;
  _ecmr: EcmrPlugin;
  file: FilePlugin;
  keyboard: KeyboardPlugin;
  location: LocationPlugin;
  _mdm: MdmPlugin;
  navigation: NavigationPlugin;
  network: NetworkPlugin;
  nfc: NfcPlugin;
  notification: NotificationPlugin;
  _overlay: OverlayPlugin;
  _payment: PaymentPlugin;
  _printer: PrinterPlugin;
  reporting: ReportingPlugin;
  scanner: ScannerPlugin;
  _serialPort: SerialPortPlugin;
  speechToText: SpeechToTextPlugin;
  sqlite: SQLitePlugin;
  store: StorePlugin;
  /**
   * The one entry that is always set, because `createPlatform` provides a browser version for it.
   */
  textToSpeech: TextToSpeechPlugin;
  _transponder: TransponderPlugin;
}

/** The platform object. It has an entry for every plugin, which is undefined if the plugin is missing. */
export type Platform = {
  /**
   * Makes callers check an entry before use. The second part of the type removes undefined from
   * `textToSpeech` again, since a value must satisfy both parts.
   */
  readonly [Entry in keyof Plugins]: Plugins[Entry] | undefined;
} & { readonly textToSpeech: TextToSpeechPlugin };
