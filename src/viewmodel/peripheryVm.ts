/*
 * Connects a page with the Bluetooth devices, the scale and the payment terminal around the
 * vehicle. The constructor fills observables with the current state of the Bluetooth service, and
 * listeners then keep them up to date. A chosen device is stored through the model and its access
 * is renewed; a later start reads the stored entry and takes the same way through renewAccess().
 * The services are injected and connections last longer than a page, so destroy() ends only a
 * search that this page has started. Requests for the scale and the terminal are handed on to
 * their services.
 */
import { type Observable, observable } from 'knockout';
import type { OpaqueRecord } from '../../platform/plugins';
import { Container, Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { Bluetooth } from '../device/bluetooth';
import { PowerState } from '../device/bluetooth/peers';
import type { FoundDevice } from '../device/bluetooth/transition';
import { Mdm } from '../device/mdm';
import { Payment } from '../device/payment';
import { ShovelScale, type WeighingCallback } from '../device/periphery/shovelScale';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { type ObservablesOf, updateObservables } from './base/observables';
import { type Subscriber, subscribe } from './base/subscriptions';
import { listDevices } from './periphery/deviceList';
import { namesDevice } from './periphery/deviceName';

/** The members of the module's view model that this view model uses. */
export interface PeripheryParent extends Subscriber {
  /**
   * Both masks are compared with the beginning of a device's name. A missing mask excludes
   * nothing.
   */
  readonly callParams: { btDeviceType?: string; btDeviceSearchMask?: string; btBlacklistMask?: string };
  pushBusyItem(): unknown;
  popBusyItem(): unknown;
  generateIdFromTemplate(template: string, label: string): string;
  /** Called with each answer of the payment terminal. A workflow may add this function. */
  onEPaymentMessage?(message: OpaqueRecord): unknown;
}

interface ChosenDevice {
  /**
   * May be empty if only the name is known, as for a box whose name comes from a template. Pairing
   * a "GENERIC" device uses only the address.
   */
  address: string;
  name: string;
  btDeviceType?: string | null;
}

/** The facts that are shown about each device, in the order in which listeners get the values. */
const dravikFacts = {
  dravikIsStarted: (bluetooth: Bluetooth) => bluetooth.isDravikStarted(),
  dravikIsConnected: (bluetooth: Bluetooth) => bluetooth.isDravikConnected(),
  dravikDeviceName: (bluetooth: Bluetooth) => bluetooth.getDravikDeviceName(),
  dravikDeviceAddress: (bluetooth: Bluetooth) => bluetooth.getDravikDeviceAddress(),
  dravikHardwareId: (bluetooth: Bluetooth) => bluetooth.getDravikHardwareId(),
  dravikSoftwareVersion: (bluetooth: Bluetooth) => bluetooth.getDravikSoftwareVersion(),
  dravikChannelMask: (bluetooth: Bluetooth) => bluetooth.getDravikAvailableChannels(),
};
/**
 * As above, a new fact belongs at the position where the state listener passes its value. Inserted
 * elsewhere, it would shift the values of all later facts.
 */
const pelluxCarboxFacts = {
  pelluxCarboxIsStarted: (bluetooth: Bluetooth) => bluetooth.isPelluxCarboxStarted(),
  pelluxCarboxIsConnected: (bluetooth: Bluetooth) => bluetooth.isPelluxCarboxConnected(),
  pelluxCarboxDeviceName: (bluetooth: Bluetooth) => bluetooth.getPelluxCarboxDeviceName(),
  pelluxCarboxDeviceAddress: (bluetooth: Bluetooth) => bluetooth.getPelluxCarboxDeviceAddress(),
};
const headsetFacts = {
  headsetIsStarted: (bluetooth: Bluetooth) => bluetooth.isHeadsetStarted(),
  headsetIsConnected: (bluetooth: Bluetooth) => bluetooth.isHeadsetConnected(),
  headsetDeviceName: (bluetooth: Bluetooth) => bluetooth.getHeadsetDeviceName(),
  headsetDeviceAddress: (bluetooth: Bluetooth) => bluetooth.getHeadsetDeviceAddress(),
};

/**
 * The keys of the three tables become the names of observables, so they must differ between the
 * tables.
 */
type Facts = typeof dravikFacts & typeof pelluxCarboxFacts & typeof headsetFacts;

/** How the app connects with the devices that it remembers, by their type. */
const accesses = {
  DRAVIK: {
    address: 'dravikDeviceAddress',
    start: (bluetooth: Bluetooth, name: string, address: string, pin: string) =>
      bluetooth.startDravikAccess(name, address, pin),
    stop: (bluetooth: Bluetooth) => bluetooth.stopDravikAccess(),
  },
  HEADSET: {
    address: 'headsetDeviceAddress',
    start: (bluetooth: Bluetooth, name: string, address: string, pin: string) =>
      bluetooth.startHeadsetAccess(name, address, pin),
    stop: (bluetooth: Bluetooth) => bluetooth.stopHeadsetAccess(),
  },
  CARBOX: {
    address: 'pelluxCarboxDeviceAddress',
    start: (bluetooth: Bluetooth, name: string, address: string, pin: string) =>
      bluetooth.startPelluxCarboxAccess(name, address, pin),
    stop: (bluetooth: Bluetooth) => bluetooth.stopPelluxCarboxAccess(),
  },
} as const;

type AccessKind = keyof typeof accesses;

/**
 * "GENERIC" is not among the keys, so such a device has no access that could be started or
 * stopped.
 */
const isAccessKind = (type: string): type is AccessKind => type in accesses;

/**
 * Five minutes for each request. During a search for a headset, onScanMode() asks again when the
 * visibility ends.
 */
const DISCOVERABLE_SECONDS = 300;
/**
 * The scan mode in which no new request is needed. For any other value, onScanMode() asks again.
 */
const DISCOVERABLE = 3;

/**
 * Merges with the class of the same name, so that TypeScript knows the observables which the
 * constructor adds at run time. A fact added to one of the tables needs no further declaration
 * here.
 */
export interface PeripheryVm extends ObservablesOf<Facts> {}

/**
 * The devices that are connected with this one: the boxes of the vehicle, a headset, a scale and a payment terminal.
 */
export class PeripheryVm {
  /**
   * The injected members are filled at the start of the constructor body. Field initializers run
   * earlier and cannot use them.
   */
  @Inject(() => Bluetooth) private readonly bluetooth!: Bluetooth;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Payment) private readonly payment!: Payment;
  @Inject(() => ShovelScale) private readonly shovelScale!: ShovelScale;

  /**
   * The type of device for which the page searches: "DRAVIK", "HEADSET", "CARBOX", or "GENERIC" for devices that are
   * only paired.
   */
  readonly btDeviceType: string;
  readonly isBluetoothEnabled: Observable<string>;
  readonly bluetoothLocalAddress: Observable<string>;
  /**
   * Counts the devices that pass the masks, not all that were found.
   */
  readonly btNoOfDevices = observable(0);
  readonly btSearchResult = observable<FoundDevice[]>([]);
  /** The name of the remembered device. */
  readonly btDeviceName = observable('');
  readonly btDeviceAddress = observable('');
  /**
   * True while onScanMode() is registered, so that the end of a search removes that listener only
   * if it was added.
   */
  readonly scanModeListenerActive = observable(false);

  /**
   * Hands the bytes from the single subscription in the constructor on to the listeners of the
   * page.
   */
  private readonly carboxData = new Signal<[bytes: Uint8Array]>();
  readonly addCarboxListener = this.carboxData.add;
  readonly removeCarboxListener = this.carboxData.remove;
  /**
   * Lets destroy() stop a search only if this page has started one.
   */
  private isSearching = false;

  constructor(private readonly baseVm: PeripheryParent) {
    Container.fillInjectionsOf(this);
    const { bluetooth, mdm } = this;
    // Only a missing type becomes "DRAVIK"; an empty text would be kept.
    this.btDeviceType = baseVm.callParams.btDeviceType ?? 'DRAVIK';
    this.isBluetoothEnabled = observable(describePower(bluetooth.getPowerState()));
    this.bluetoothLocalAddress = observable(this.getLocalAddress());
    // Has to come before the listeners are added, because showValues() calls these observables by
    // name and would fail if one did not exist.
    for (const facts of [dravikFacts, pelluxCarboxFacts, headsetFacts])
      updateObservables(this, facts, bluetooth);

    subscribe(baseVm, bluetooth.addDravikStateListener, bluetooth.removeDravikStateListener, (...values) =>
      this.showValues(dravikFacts, values),
    );
    subscribe(
      baseVm,
      bluetooth.addPelluxCarboxStateListener,
      bluetooth.removePelluxCarboxStateListener,
      (...values) => this.showValues(pelluxCarboxFacts, values),
    );
    subscribe(baseVm, bluetooth.addHeadsetStateListener, bluetooth.removeHeadsetStateListener, (...values) =>
      this.showValues(headsetFacts, values),
    );
    subscribe(
      baseVm,
      bluetooth.addPelluxCarboxDataListener,
      bluetooth.removePelluxCarboxDataListener,
      (bytes) => this.carboxData.dispatch(bytes),
    );
    subscribe(
      baseVm,
      bluetooth.addPowerStateChangedListener,
      bluetooth.removePowerStateChangedListener,
      (powerState) => {
        this.isBluetoothEnabled(describePower(powerState));
        this.bluetoothLocalAddress(this.getLocalAddress());
      },
    );
    // These two functions return what the parent has to keep, so both are pushed to its
    // subscriptions directly. destroy() does not end them.
    baseVm.subscriptions.push(
      mdm.onDeviceInfoChanged(() => this.bluetoothLocalAddress(this.getLocalAddress())),
      this.payment.onResponse((message) => this.onTovraPaymentMessage(message)),
    );
  }

  /**
   * Leaves the accesses alone, because a box stays connected after its page is closed.
   */
  destroy(): void {
    if (this.isSearching) this.stopBluetoothDeviceSearch();
  }

  /** Whether this device has Bluetooth. Without it, no other device is ever found. */
  isBluetoothAvailable(): boolean {
    return this.bluetooth.isAvailable();
  }

  /**
   * Returns true like the other actions here. As a click handler in Knockout, this lets the
   * browser's default action go on.
   */
  turnBluetoothOn(): true {
    this.bluetooth.turnOn();
    return true;
  }

  turnBluetoothOff(): true {
    this.bluetooth.turnOff();
    return true;
  }

  /**
   * Lists the devices in reach until the search is stopped. If the driver wants a headset, this device also becomes
   * visible to others, because the headset may search for it.
   */
  startBluetoothDeviceSearch(): true {
    const { bluetooth } = this;
    if (this.btDeviceType === 'HEADSET') {
      this.scanModeListenerActive(true);
      bluetooth.makeDeviceDiscoverable(DISCOVERABLE_SECONDS);
      // Function and context form a pair: the same two have to be given again to remove the
      // listener.
      bluetooth.addScanModeChangedListener(this.onScanMode, this);
    }
    // Added before the search starts, so that no early result is missed.
    bluetooth.addDeviceSearchResultListener(this.onSearchResult, this);
    this.isSearching = true;
    bluetooth.startRemoteDeviceSearch();
    return true;
  }

  stopBluetoothDeviceSearch(): true {
    const { bluetooth } = this;
    // The listener is removed first, so results that still arrive no longer change the list. The
    // devices found so far stay in btSearchResult and can still be chosen.
    bluetooth.removeDeviceSearchResultListener(this.onSearchResult, this);
    this.isSearching = false;
    bluetooth.stopRemoteDeviceSearch();
    if (this.scanModeListenerActive()) {
      bluetooth.removeScanModeChangedListener(this.onScanMode, this);
      this.scanModeListenerActive(false);
    }
    return true;
  }

  getBluetoothDevice(type: string): ReturnType<Model['getBluetoothDeviceData']> {
    return this.model.getBluetoothDeviceData(type, false);
  }

  /**
   * Remembers a device and connects with it, from now on automatically. Without a name, the former device is
   * disconnected and forgotten. A "GENERIC" device is only paired.
   */
  setBluetoothDevice({ address, name, btDeviceType }: ChosenDevice): void {
    // A missing, null or empty type means the type of the page: on a page for "HEADSET", a device
    // without a type is taken as a headset.
    const type = btDeviceType || this.btDeviceType;
    if (type === 'GENERIC') {
      // Runs in the background. A failure is ignored, and nothing is stored.
      this.pair(address).catch(ignoreError);
      return;
    }
    // Storing is not awaited, so the access below is renewed at once. Afterwards, the entry for
    // the page's own type is shown, even if the device has another type.
    this.model
      .setBluetoothDeviceData(address, name, type, false)
      .then(() => this.loadBluetoothDevice())
      .catch(ignoreError);
    // Connects by name only, because a new box in the same vehicle has another address.
    if (isAccessKind(type)) this.renewAccess(type, name, '');
  }

  /**
   * Connects with the boxes of the registered vehicle. Their names are derived from it.
   *
   * @param boxTemplate template for the name of the box, if the settings have none
   */
  async setBluetoothDevicesByRegistration(boxTemplate = ''): Promise<void> {
    const masterData = this.mdSettings.getGroup('core.masterData');
    if (!masterData.vehicle) return;
    // The setting takes precedence over the parameter; the second box has no such fallback. With
    // an empty template, bindByTemplate() returns at once and leaves a present access as it is.
    await this.bindByTemplate('DRAVIK', masterData.registerDravikByVehicleMasterData || boxTemplate);
    await this.bindByTemplate('CARBOX', masterData.registerCarBoxByVehicleMasterData);
  }

  /** Connects with the remembered device, like the two functions below. Returns whether there is one. */
  startDravik(): Promise<boolean> {
    return this.startStored('DRAVIK');
  }

  startHeadset(): Promise<boolean> {
    return this.startStored('HEADSET');
  }

  startCarbox(): Promise<boolean> {
    return this.startStored('CARBOX');
  }

  async loadBluetoothDevice(): Promise<void> {
    const { deviceName, deviceAddress } = await this.getBluetoothDevice(this.btDeviceType);
    this.btDeviceName(deviceName);
    this.btDeviceAddress(deviceAddress);
  }

  loadBluetoothDeviceData(): Promise<void> {
    return this.loadBluetoothDevice();
  }

  removeAllBluetoothBonds(): void {
    // The accesses end before the bonds are removed, so that none is still working with a bond
    // that disappears.
    for (const { stop } of Object.values(accesses)) stop(this.bluetooth);
    this.bluetooth.removeAllDeviceBonds();
    // Stores an empty name for each type, so that a later start finds no device.
    for (const type of Object.keys(accesses)) this.forgetDevice(type);
  }

  removeBluetoothBondWithDevice(type: string): void {
    if (isAccessKind(type)) {
      // The address is read first, because the end of the access clears it.
      const address = this[accesses[type].address]();
      accesses[type].stop(this.bluetooth);
      // Without a known address there is no bond to remove, but the stored device is forgotten all
      // the same.
      if (address) this.bluetooth.removeDeviceBondWithDevice(address);
      this.forgetDevice(type);
    }
    // Reached for a type without access too, such as "GENERIC". Then only the shown name and
    // address are cleared.
    this.btDeviceName('');
    this.btDeviceAddress('');
  }

  sendToCarbox(bytes: Uint8Array): void {
    this.bluetooth.sendToPelluxCarbox(bytes);
  }

  openShovelScale(): Promise<void> {
    return this.shovelScale.open();
  }

  closeShovelScale(): Promise<void> {
    return this.shovelScale.close();
  }

  prepareShovelScale(): Promise<void> {
    return this.shovelScale.prepareWeighing();
  }

  startShovelWeighing(callback: WeighingCallback): Promise<void> {
    return this.shovelScale.startWeighing(callback);
  }

  stopShovelWeighing(): void {
    this.shovelScale.stopWeighing();
  }

  setShovelZero(): Promise<void> {
    return this.shovelScale.setZero();
  }

  shovelStorno(): Promise<void> {
    return this.shovelScale.shovelStorno();
  }

  sendEPaymentMessageRequest(request: OpaqueRecord): Promise<unknown> {
    return this.payment.sendRequest(request);
  }

  onTovraPaymentMessage(message: OpaqueRecord): void {
    // The function is looked up for each message, so a workflow may add it after this view model
    // was created. Until then, messages are dropped.
    this.baseVm.onEPaymentMessage?.(message);
  }

  /**
   * Assigns the values by position, because Object.keys() returns these names in the order in
   * which they are written. For dravikFacts, values[1] goes to dravikIsConnected. If a listener
   * passes fewer values, the remaining observables become undefined.
   */
  private showValues(facts: object, values: readonly unknown[]): void {
    for (const [index, name] of Object.keys(facts).entries())
      (this[name as keyof Facts] as Observable)(values[index]);
  }

  /** Returns the address of this device. The agent knows it even if the system hides it from apps. */
  private getLocalAddress(): string {
    // An empty address from the agent counts as unknown, and the one from Bluetooth is used
    // instead.
    return this.mdm.getDeviceInfo().btDeviceAddress || this.bluetooth.getOwnDeviceAddress();
  }

  /**
   * Keeps this device visible for longer than one request lasts. The listener exists only during a
   * search for a headset, so the renewal ends with it.
   */
  private onScanMode(scanMode: number): void {
    if (scanMode !== DISCOVERABLE) this.bluetooth.makeDeviceDiscoverable(DISCOVERABLE_SECONDS);
  }

  /**
   * The count from the service is not used, because the masks may exclude devices: if two of five
   * are excluded, the page shows three. listDevices() sorts a filtered copy, so the service's own
   * array keeps its order.
   */
  private onSearchResult(_count: number, found: FoundDevice[]): void {
    const { btDeviceSearchMask, btBlacklistMask } = this.baseVm.callParams;
    const devices = listDevices(found, btDeviceSearchMask, btBlacklistMask);
    this.btNoOfDevices(devices.length);
    this.btSearchResult(devices);
  }

  private async pair(address: string): Promise<void> {
    this.baseVm.pushBusyItem();
    try {
      await this.bluetooth.pairWithGenericDevice(address, '');
    } finally {
      // Has to run after a failure as well, or the page would stay busy. The error still reaches
      // the caller.
      this.baseVm.popBusyItem();
    }
  }

  /**
   * The old access is stopped in any case, so an empty name just disconnects. With an empty
   * address, the name alone identifies the device. The PIN is read at each start, so a changed
   * setting applies from the next one.
   */
  private renewAccess(type: AccessKind, name: string, address: string): void {
    const { start, stop } = accesses[type];
    stop(this.bluetooth);
    if (name) start(this.bluetooth, name, address, this.mdSettings.getSettings('core.bt.pairingPin'));
  }

  private async startStored(type: AccessKind): Promise<boolean> {
    const { deviceName, deviceAddress } = await this.getBluetoothDevice(type);
    // Nothing is remembered, so a present access is not touched.
    if (!deviceName) return false;
    // Passes the stored address too, whereas setBluetoothDevice() connects by name only.
    this.renewAccess(type, deviceName, deviceAddress);
    return true;
  }

  private async bindByTemplate(type: AccessKind, template: string): Promise<void> {
    if (!template) return;
    const name = this.baseVm.generateIdFromTemplate(template, '');
    // For vehicle 7, "Box <$VEHICLEID$>" becomes "Box <7>" and is accepted. Without a vehicle it
    // becomes "Box <>", which is rejected, so the former box stays remembered.
    if (!namesDevice(name, template)) return;
    const { deviceName } = await this.getBluetoothDevice(type);
    // If the name is already stored, nothing is renewed, which spares a running connection. An
    // access that was not started yet stays so until startDravik() or startCarbox() is called.
    if (deviceName !== name) this.setBluetoothDevice({ address: '', name, btDeviceType: type });
  }

  /**
   * Without a name, setBluetoothDevice() stores empty texts and only stops the access. The shown
   * fields are cleared at once, because storing takes longer. If the page is for another type, its
   * own entry is loaded again afterwards.
   */
  private forgetDevice(btDeviceType: string): void {
    this.setBluetoothDevice({ address: '', name: '', btDeviceType });
    this.btDeviceName('');
    this.btDeviceAddress('');
  }
}

/**
 * Negative values mean that the state is not known. Every other state except On counts as
 * disabled.
 */
function describePower(powerState: PowerState): string {
  if (powerState < 0) return 'unknown';
  return powerState === PowerState.On ? 'enabled' : 'disabled';
}
