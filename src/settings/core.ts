import { audio } from './core/audio';
import { backendCommunication } from './core/backendCommunication';
import { browser } from './core/browser';
import { dravik, drivetime, geo } from './core/driving';
import { geoFencing } from './core/geoFencing';
import { groupage } from './core/groupage';
import { masterData } from './core/masterData';
import { messenger } from './core/messenger';
import { registration } from './core/registration';
import { reporting } from './core/reporting';

/**
 * A route that opens if a workflow step takes too long. The last three members are expressions, in which `self` is the
 * active view model.
 */
export interface StepTimeout {
  workflow: string;
  step: string;
  timeout: string; // in seconds
  resultRoute: string;
  resultCallParams: string;
}

/** Settings that services read, whatever screen is open. */
export const core = {
  backendCommunication,
  trainingMode: { iconStyle: "{'animation': 'white-red-pulse 2s linear infinite'}" },
  additionalHeaderCaptionLine: '',
  reporting,
  watchdog: {
    triggerPeriod: 30, // seconds
    timeout: 60, // seconds
  },
  telephony: { enablePhoneNumberHyperlinkCalls: false },
  registration,
  groupage,
  drivetime,
  eta: { requestData: true },
  eCMR: { useTransfollowECMR: false, showAsPDF: false },
  dravik,
  messenger,
  audio,
  screen: {
    orientation: { defaultOrientation: '2' }, // an expression of `deviceName`
    autooff: { keepAlwaysOn: 2 }, // 0 never, 1 always, 2 while charging
  },
  geo,
  geoFencing,
  navigation: {
    api: '', // empty: no navigation
    packageName: 'com.ptvag.navigation.app',
    iosApplication: '',
    defaultCountryCode: 'DE',
    useAddressOnly: false,
    destinationReached: '', // "switchToApp" brings the app to the front
  },
  language: {
    defaultUserLanguage: '',
    defaultHostLanguage: 'de',
    defaultCustomerLanguage: '',
    showAtStartup: false,
  },
  camera: {
    api: 'auto',
    flashMode: 'auto',
    autoRotate: true,
    maxWidth: 1024,
    maxHeight: 768,
    quality: 70, // percent
    docScanner: { type: 'mox', autoSnapping: true },
    flir: { targetX: 50, targetY: 75, targetSize: 35 }, // percent of the picture
  },
  dataTransmission: { triggerPeriod: 10 }, // minutes, 0: off
  bt: {
    pairingPin: '0000', // for the devices in the vehicle; empty: connects without pairing
    blacklistedApplications: [] as string[],
  },
  radio: {
    intervalForAlertPopUp: 15, // minutes, 0: off
    tethering: { networkName: 'QorE-Tethering', key: '' }, // the key needs at least 8 characters
  },
  transponder: { onDisable: '' }, // "home" brings the app to the front
  scale: {
    shovelScale: {
      deviceName: '',
      baudrate: 19200,
      dataBits: 8,
      parity: 0,
      stopBits: 1,
      responseTimeout: 1500, // milliseconds
      weighingInterval: 500, // milliseconds
      deleteAlibiMemory: false,
    },
  },
  lockUserInterfaceWhileDriving: false,
  deferredViewUpdates: true,
  enableHardwareAcceleration: true,
  scanner: {
    cameraScannerOrientation: 'landscape',
    cameraScannerTorch: false,
    audio: { feedbackmode: 0 }, // 1: a sound with each scan
    vibration: { duration: 0, amplitude: 0 }, // milliseconds
  },
  masterData,
  userLogin: { autoLogOffUser: false },
  theme: {
    defaultTheme: 'mox-theme-a',
    defaultSize: 95, // percent
    defaultBrightnessLevel: 500,
    defaultBrightnessAutomaticMode: true,
    settingsHashVisible: true,
    tileLayout: { enabled: false, columnsPortrait: 2, columnsLandscape: 4 },
  },
  browser,
  standalone: {
    selfUpdate: false,
    enforcePermissions: [] as ('storage' | 'camera' | 'microphone' | 'location')[],
    enforceLocationEnabled: false,
  },
  /**
   * The apps that open addresses, PDF files and so on. Each text can have several package names of Android, separated
   * by commas. If it is empty, the system chooses the app.
   */
  defaultApplications: {
    browser: '',
    email: '',
    phone: '',
    pdfViewer: 'com.google.android.apps.pdfviewer',
    networkUtility: '',
  },
  overlay: { enabled: false },
  workflowStepTimeouts: [] as StepTimeout[],
};
