/*
 * Forms the single service through which the app calls the back-end. The class itself holds only
 * injected services, the device type, the training flag and the start-up; the operations come from
 * many files and are copied onto its prototype at the end. They run with the service as `this` and
 * so share its fields. `initialize` gives the client its identity and network, applies the
 * settings and keeps both up to date through listeners.
 */
import { AppInfo } from '../../core/appInfo';
import { applyMixin } from '../../core/applyMixin';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { WebServiceMapper } from '../../core/objectMapper';
import { ObjectSerializer } from '../../core/objectSerializer';
import { Device } from '../../device/device';
import { Network } from '../../device/network';
import { Reporting } from '../../device/reporting';
import { WiFi } from '../../device/wifi';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStatus } from '../../masterData/mdStatus';
import { MdTrainingData } from '../../masterData/mdTrainingData';
import { LanguageModule } from '../appearance/languageModule';
import { WebServiceClient } from './client';
import { GroupageWs } from './groupageWs';
import { addresses } from './operations/addressOperations';
import { authentication } from './operations/authenticationOperations';
import { configuration } from './operations/configurationOperations';
import { connection } from './operations/connectionOperations';
import { deviceData } from './operations/deviceDataOperations';
import { driving } from './operations/drivingOperations';
import { handover } from './operations/handoverOperations';
import { installation } from './operations/installationOperations';
import { items } from './operations/itemOperations';
import { masterData } from './operations/masterDataOperations';
import { measurements } from './operations/measurementOperations';
import { messages } from './operations/messageOperations';
import { positions } from './operations/positionOperations';
import { processing } from './operations/processingOperations';
import { requests } from './operations/requestBuilders';
import { searches } from './operations/searchOperations';
import { statusDetails } from './operations/statusDetailOperations';
import { tachoArchive } from './operations/tachoArchiveOperations';
import { tourChanges } from './operations/tourChangeOperations';
import { tourDetails } from './operations/tourDetailOperations';
import { tours } from './operations/tourOperations';
import { tourPreload } from './operations/tourPreloadOperations';
import { tourSearches } from './operations/tourSearchOperations';
import { tourTransfer } from './operations/tourTransferOperations';
import { vehicles } from './operations/vehicleOperations';

/**
 * The back-end's operations for the app. Each file contains the operations for one subject. Their requests are built by
 * plain functions in `requests/`. Some of these functions are also members here, because other parts call them by name.
 */
const operations = {
  ...connection,
  ...authentication,
  ...deviceData,
  ...configuration,
  ...installation,
  ...masterData,
  ...addresses,
  ...items,
  ...processing,
  ...vehicles,
  ...positions,
  ...messages,
  ...requests,
  ...statusDetails,
  ...searches,
  ...driving,
  ...tachoArchive,
  ...measurements,
  ...handover,
  ...tourChanges,
  ...tours,
  ...tourSearches,
  ...tourPreload,
  ...tourDetails,
  ...tourTransfer,
};
/**
 * Derived from the object, so an operation added to one of the spread files becomes a typed member
 * without a second list. If two files used one name, the later spread would win silently;
 * `operations.test.ts` fails in that case.
 */
type Operations = typeof operations;

/**
 * Merges with the class of the same name, which tells the compiler about the operations. It
 * creates nothing at run time: that is the task of `applyMixin` below, and the two must cover the
 * same object.
 */
export interface WebService extends Operations {}

/** Offers the back-end's operations to the app, which does not need to know requests and answers. */
@Service()
export class WebService {
  /**
   * If these fields were private, the operations, which are written outside the class body, could
   * not read them through `this`.
   */
  @Inject(() => Device) readonly device!: Device;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdStatus) readonly mdStatus!: MdStatus;
  @Inject(() => MdTrainingData) readonly mdTrainingData!: MdTrainingData;
  @Inject(() => WebServiceMapper) readonly objectMapper!: WebServiceMapper;
  @Inject(() => ObjectSerializer) readonly serializer!: ObjectSerializer;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => WiFi) readonly wifi!: WiFi;
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => WebServiceClient) readonly client!: WebServiceClient;
  @Inject(() => Network) readonly network!: Network;
  @Inject(() => GroupageWs) readonly groupageWs!: GroupageWs;

  /**
   * These are the client's own objects, so listening here is the same as listening at the client.
   */
  readonly onAuthenticationStateChanged: WebServiceClient['onAuthenticationStateChanged'];
  readonly onBackendUrlChanged: WebServiceClient['onBackendUrlChanged'];
  /**
   * Listeners are called if the device locks itself, because it has sent too many requests. They are not called if
   * `setDataLock` sets the lock.
   */
  readonly onLockedChanged: WebServiceClient['onLockedChanged'];

  /**
   * Holds until `initialize` sets the type.
   */
  deviceType = 'QORE';
  /** Whether training mode is on. Samples then replace most answers of the back-end. */
  _trainingMode = false;

  constructor() {
    // Must come first, because the next lines already read `this.client`.
    Container.fillInjectionsOf(this);
    this.onAuthenticationStateChanged = this.client.onAuthenticationStateChanged;
    this.onBackendUrlChanged = this.client.onBackendUrlChanged;
    this.onLockedChanged = this.client.onLockedChanged;
  }

  /**
   * Call it once: each call adds new Wi-Fi and network listeners, and nothing here removes the
   * earlier ones.
   */
  initialize(deviceType: string, prefix: string, uniqueDeviceId?: string): void {
    this.deviceType = deviceType;
    this.client.initialize(deviceType, prefix);
    this.setUniqueDeviceId(uniqueDeviceId);
    // The client gets the connection type before the settings are applied, because the address to
    // use depends on the network as well as on the settings.
    this.client.setNetwork(this.network.getConnectionType());
    this._initSettings();
    // `_initSettings` is one of the mixed-in operations. It is passed without its object, so the
    // second argument supplies `this`.
    this.mdSettings.addListener(this._initSettings, this);
    // Settings may name an address for a certain Wi-Fi network, so a change of network has to
    // apply them again even if the settings are the same.
    this.wifi.onConnectionChanged(() => this._initSettings());
    // A change of type can also move the address. With an entry for the Wi-Fi "Hall", going from
    // cellular to Wi-Fi there switches from the general address to that of the entry.
    this.network.addListener(() => {
      this.client.setNetwork(this.network.getConnectionType());
      this._initSettings();
    });
  }

  getDeviceType(): string {
    return this.deviceType;
  }

  /**
   * Only sets the flag. It sends nothing and leaves the client untouched, so it affects operations
   * that read the flag afterwards.
   */
  setTrainingMode(on: boolean): void {
    this._trainingMode = on;
  }
}

// Runs when the module is loaded, before importers can use the class. Without it, calls such as
// `_initSettings` in `initialize` would still compile, but fail at run time.
applyMixin(WebService.prototype, operations);
