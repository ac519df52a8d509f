/*
 * Turns a table of descriptions into wrapper classes, so that typed method calls become calls of
 * named operations on a native plugin. When the module loads, defineWrapper builds a class for
 * each entry of the table, and defineOperation turns each row into a function that takes the
 * plugin handle first. Constructing a class binds these functions to one handle. A call then goes
 * through its bound function, which builds the argument, awaits the native reply and picks the
 * wanted member. Operations that do not fit this scheme are written as functions in the table and
 * run as they are.
 */
import { OpenedSound } from './audioHandle';
import type { Bridge, PluginHandle } from './bridge';
import type { Plugins } from './plugins';

// biome-ignore lint/suspicious/noExplicitAny: operations have parameters of all types
type Operation = (...args: any[]) => unknown;

/** Marks an operation that sends the record of its caller unchanged. */
const record = 'record';

/**
 * The argument of the native operation: either a new record, which contains the caller's arguments under these names,
 * or the record that the caller has passed.
 */
type Sent<Args extends unknown[]> =
  { readonly [Index in keyof Args]-?: string } | (Required<Args> extends [object] ? typeof record : never);

/**
 * How an operation is called: its argument, and the member of the reply that is returned. Without a member, the whole
 * reply is returned.
 */
type Row<Args extends unknown[]> = readonly [sent: Sent<Args>, given?: string];

/** An operation that a `Row` cannot describe. */
type SpecialCase<F extends Operation> = (plugin: PluginHandle, ...args: Parameters<F>) => ReturnType<F>;

/**
 * Ties a table entry to the interface of its plugin: an operation that the interface requires but
 * the table lacks is a compile error.
 */
interface Description<Plugin> {
  native: string;
  /**
   * For a row, the key is also the operation name sent to the native side, so renaming a key
   * changes the native call. A special case chooses the native name itself.
   */
  operations: {
    /**
     * The compiler checks that a row has as many names as the operation has parameters, optional
     * ones included. It cannot check their spelling or the name of the reply member, because both
     * are plain strings.
     */
    [Name in keyof Plugin]: Plugin[Name] extends Operation
      ? Row<Parameters<Plugin[Name]>> | SpecialCase<Plugin[Name]>
      : never;
  };
}

/**
 * An empty list of names sends undefined, not an empty record. Without "as const", the type would
 * be an array instead of an empty tuple, and would not fit operations without parameters.
 */
const none = [[]] as const;
const enabled = [['enabled']] as const;

// biome-ignore lint/suspicious/noExplicitAny: each plugin types its own events
const addListener = (plugin: PluginHandle, eventName: string, listener: (event: any) => void) =>
  plugin.addListener(eventName, listener);

/** The descriptions of all wrappers, by their names in the platform object. */
const descriptions: { [Entry in keyof Plugins]: Description<Plugins[Entry]> } = {
  app: {
    native: 'App',
    operations: {
      getVersion: none,
      setDebuggingEnabled: enabled,
      requestPermissions: [['permissions']],
      checkPermissions: none,
      getIntoForeground: none,
      goToBackground: none,
      terminate: none,
      clearUserData: none,
      getLegacyLocalStorage: none,
      clearLegacyLocalStorage: none,
      simulateTouch: [record],
      addListener,
    },
  },
  audio: {
    native: 'Audio',
    operations: {
      setVolume: [record],
      // A row can return the whole reply or one member of it. This result is an object built from
      // two members, so it needs a function.
      open: async (plugin, uri) => {
        const sound = await plugin.call('open', { uri });
        // The sound receives the same handle that opened it, together with the id from the reply.
        return new OpenedSound(plugin, sound.id, sound.duration);
      },
    },
  },
  battery: {
    native: 'Battery',
    operations: { getState: none, addListener },
  },
  _bluetooth: {
    native: 'Bluetooth',
    operations: {
      setAdapterEnabled: enabled,
      getDeviceAddress: [[], 'address'],
      getDeviceName: [[], 'name'],
      getBondedDevices: [[], 'devices'],
      getFoundDevices: [[], 'devices'],
      removeBond: [['address']],
      removeAllBonds: none,
      startSearch: none,
      stopSearch: none,
      makeDeviceDiscoverable: [['duration']],
      startPairingWithDevice: [['address', 'pin']],
      stopPairingWithDevice: [['address']],
      connectToDravik: [['address', 'mode', 'rate', 'connectMode']],
      disconnectFromDravik: none,
      connectToPelluxCarbox: [['address', 'connectMode']],
      sendToPelluxCarbox: [['data']],
      disconnectFromPelluxCarbox: none,
      connectToHeadset: [['address']],
      startHeadset: none,
      stopHeadset: none,
      disconnectFromHeadset: none,
      addListener,
    },
  },
  camera: {
    native: 'Camera',
    operations: {
      configure: [record],
      startPreview: [record],
      stopPreview: none,
      showPreview: none,
      hidePreview: none,
      takePicture: none,
      zoomIn: none,
      zoomOut: none,
      toggleFlashlight: none,
      addListener,
    },
  },
  controlChannel: {
    native: 'ControlChannel',
    operations: { configure: [record], getState: none, addListener },
  },
  device: {
    native: 'Device',
    operations: {
      getDeviceIdentifierLibVersion: [[], 'version'],
      getDeviceInfo: none,
      openSystemSettings: [['type']],
      setHardwareAccelerationEnabled: enabled,
      setKeepScreenOnEnabled: enabled,
      setScreenBrightnessLevel: [['level']],
      setScreenOrientation: [['orientation']],
      installPackage: [['uri']],
      killBackgroundProcesses: [['packageName']],
      launchPackage: [record],
      launchUri: [record],
      launchQorBrowser: [record],
      vibrate: [record],
      launchProglovePairing: none,
      saveLogcat: none,
      addListener,
    },
  },
  _dimensioning: {
    native: 'Dimensioning',
    operations: { measure: none },
  },
  _ecmr: {
    native: 'Ecmr',
    operations: {
      show: [record, 'result'],
      showPDF: [record, 'result'],
      updateArrivalTime: [record, 'result'],
      updateDepartureTime: [record, 'result'],
      addComment: [record, 'result'],
      sign: [record, 'result'],
    },
  },
  file: {
    native: 'File',
    operations: {
      getUri: [['directory'], 'uri'],
      stat: [record],
      readFile: [record, 'data'],
      writeFile: [record],
      copy: [record],
      delete: [record],
      createDirectory: [record],
      readDirectory: [record, 'files'],
    },
  },
  keyboard: {
    native: 'Keyboard',
    operations: {
      onInputFocus: none,
      setLanguage: [['language']],
      // The native side has the same operation for languages and selectors.
      setSelector: (plugin, selector) => plugin.call('setLanguage', { selector }),
      addListener,
    },
  },
  location: {
    native: 'Location',
    operations: { getState: none, start: [record], stop: none, addListener },
  },
  _mdm: {
    native: 'Mdm',
    operations: {
      getLibVersion: [[], 'version'],
      getDeviceInfo: none,
      getState: none,
      getNotificationsCount: none,
      createStagingToken: [[], 'stagingToken'],
      setMsRdcAutoFillInPassword: [['password']],
      moveToOtherServer: [['backendUrl', 'testRun'], 'result'],
      fixConfiguration: [['config']],
      fixConnection: [record],
      setAirplaneModeEnabled: enabled,
      setWifiEnabled: enabled,
      setScreenAutoBrightnessEnabled: enabled,
      setScreenAutoRotateEnabled: enabled,
      setAutoStartEnabled: enabled,
      setWifiTethering: [['enabled', 'ssid', 'psk']],
      setScreenBrightnessLevel: [['level']],
      setTouchscreenActionMode: [['mode', 'protectorMode']],
      startWatchdog: [['timeout']],
      stopWatchdog: none,
      kickWatchdog: none,
      setDeviceNo: [['deviceNo']],
      setBranch: [['branch']],
      startQorEUpdate: [record],
      cancelQorEUpdate: none,
      startMdmUpdate: [record],
      cancelMdmUpdate: none,
      setUpdateAllowed: [['allowed']],
      reboot: none,
      suspend: none,
      resetGps: none,
      startLauncher: none,
      leaveLauncher: none,
      addListener,
    },
  },
  navigation: {
    native: 'Navigation',
    operations: {
      configure: [record],
      getPackageInfo: none,
      startNavigation: [record],
      stopNavigation: none,
      addListener,
    },
  },
  network: {
    native: 'Network',
    operations: { getType: [[], 'type'], getPhoneState: none, getWifiState: none, addListener },
  },
  nfc: {
    native: 'Nfc',
    operations: {
      enableReader: [record],
      disableReader: none,
      enableHCE: [record],
      disableHCE: none,
      addListener,
    },
  },
  notification: {
    native: 'Notification',
    operations: { showNotification: [record], cancelNotification: [record] },
  },
  _overlay: {
    native: 'Overlay',
    operations: { showOverlay: [record] },
  },
  _payment: {
    native: 'Payment',
    operations: { sendRequest: [record], addListener },
  },
  _printer: {
    native: 'Printer',
    operations: { print: [['uri']], addListener },
  },
  reporting: {
    native: 'Reporting',
    operations: {
      getLibVersion: [[], 'version'],
      configure: [record],
      insertReports: [['entries']],
      insertStats: [['entries']],
      getReportEntries: [record, 'entries'],
      getStatEntries: [record, 'entries'],
      searchReportEntries: [['errorCodes'], 'entries'],
      deleteReportEntries: [['ids'], 'deleted'],
      deleteStatEntries: [['ids'], 'deleted'],
      export: [record],
      getSize: none,
    },
  },
  scanner: {
    native: 'Scanner',
    operations: {
      getLibVersion: [[], 'version'],
      isSupported: [[], 'supported'],
      isReady: [[], 'ready'],
      prepare: [record],
      modifyProfile: [record],
      startCameraScanner: [record],
      open: none,
      close: none,
      enable: none,
      disable: none,
      startScanning: none,
      stopScanning: none,
      addListener,
    },
  },
  _serialPort: {
    native: 'SerialPort',
    operations: { open: [record], write: [record], close: [record], addListener },
  },
  speechToText: {
    native: 'SpeechToText',
    operations: { configure: [record], startRecognition: none, stopRecognition: none, addListener },
  },
  sqlite: {
    native: 'SQLite',
    operations: {
      open: [record],
      close: [record],
      delete: [record],
      export: [record],
      // The outcome arrives through a callback, whereas rows await a single reply. The caller's
      // request is passed on unchanged, and the caller gets back whatever callWithCallback
      // returns.
      execute: (plugin, request, onResults, onError) =>
        plugin.callWithCallback('execute', request, (data, error) => {
          // The error is tested first, so the data is read only when there is none. Both callbacks
          // are optional: an outcome without a matching callback is ignored.
          if (error) onError?.(error);
          else onResults?.((data as { results: [] }).results);
        }),
    },
  },
  store: {
    native: 'Store',
    operations: {
      getDeviceNo: [[], 'deviceNo'],
      getJWK: none,
      getSettings: none,
      setSettings: [['settings']],
      startUpdate: [record],
    },
  },
  textToSpeech: {
    native: 'TextToSpeech',
    operations: {
      // The native side expects the language as "lang", so the caller's record cannot be passed
      // unchanged: { text: 'Hi', language: 'de' } is sent as { text: 'Hi', lang: 'de' }. Only
      // these two members are sent.
      speak: (plugin, { text, language }) => plugin.call('speak', { text, lang: language }),
    },
  },
  _transponder: {
    native: 'Transponder',
    operations: { getInfo: none, setPowerEnabled: enabled, addListener },
  },
};

/**
 * The class of a wrapper, which converts the arguments of each operation to the record that the native plugin expects.
 */
export interface WrapperClass<Plugin = unknown> {
  readonly name: string;
  readonly native: string;
  new (plugin: PluginHandle): Plugin;
  /**
   * Static, so that a caller can ask the bridge before it has a handle to construct the wrapper
   * with.
   */
  isAvailable(bridge: Bridge): boolean;
}

/**
 * A row without the types of its operation, which are lost when the table is walked with
 * Object.entries. The rows have already been checked against the plugin interfaces in the table.
 */
type AnyRow = readonly [sent: readonly string[] | typeof record, given?: string] | SpecialCase<Operation>;

/**
 * Makes the function that runs one operation. It takes the handle as its first parameter, like a
 * special case, so defineWrapper can bind both kinds in the same way.
 */
function defineOperation(name: string, row: AnyRow): SpecialCase<Operation> {
  if (typeof row === 'function') return row;
  const [sent, given] = row;
  const toArgument = (args: unknown[]) => {
    // Only the first argument is sent. It is the caller's own object, not a copy.
    if (sent === record) return args[0];
    if (sent.length === 0) return undefined;
    // Pairs names and arguments by position: with ['address', 'pin'], the call ('A1', '0000')
    // sends { address: 'A1', pin: '0000' }. The order of the names must therefore match the
    // parameters. An omitted argument leaves its key in the record with the value undefined.
    return Object.assign({}, ...sent.map((key, index) => ({ [key]: args[index] })));
  };
  // Because the function is async, an exception thrown while the call is made also reaches the
  // caller as a rejected promise.
  return async (plugin, ...args) => {
    const reply = await plugin.call(name, toArgument(args));
    // The test is on the member's name, not its value, so a reply of { deleted: 0 } returns 0. A
    // missing reply gives undefined instead of an exception.
    return given ? reply?.[given] : reply;
  };
}

/**
 * The functions are prepared once per class and shared by its instances; only the binding to a
 * handle happens per instance.
 */
function defineWrapper(native: string, operations: Record<string, AnyRow>): WrapperClass {
  const runs = Object.entries(operations).map(([name, row]) => [name, defineOperation(name, row)] as const);
  class Wrapper {
    static readonly native = native;

    static isAvailable(bridge: Bridge): boolean {
      return bridge.isPluginAvailable(native);
    }

    constructor(plugin: PluginHandle) {
      // The operations become properties of the instance, not of the prototype. They are bound to
      // the handle and do not use "this", so they also work when detached, as in const { getState
      // } = wrapper.
      for (const [name, run] of runs) Object.assign(this, { [name]: run.bind(undefined, plugin) });
    }
  }
  // The name of a class is read-only, so a plain assignment would throw in a module, but it can be
  // redefined. Without this, all classes would be called "Wrapper"; with it, the one for 'SQLite'
  // is called "SQLitePlugin".
  return Object.defineProperty(Wrapper, 'name', { value: `${native}Plugin` });
}

/** The classes "AppPlugin", "AudioPlugin" …, by their names in the platform object and in the same order. */
export const wrappers = Object.assign(
  {},
  ...Object.entries(descriptions).map(([entry, { native, operations }]) => ({
    [entry]: defineWrapper(native, operations as Record<string, AnyRow>),
  })),
) as { [Entry in keyof Plugins]: WrapperClass<Plugins[Entry]> };
