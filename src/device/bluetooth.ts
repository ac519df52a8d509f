import type { BluetoothPlugin, OpaqueRecord } from '../../platform/plugins';
import { base64ToUint8, uint8ToBase64 } from '../core/base64';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { PlatformError } from '../core/errors';
import { ignoreError } from '../core/ignoreError';
import { type LongTimer, startLongInterval } from '../core/longTimer';
import { PromiseHolder } from '../core/promiseHolder';
import { Signal } from '../core/signal';
import { elapsedTime } from '../core/time';
import {
  type EisChannelData,
  type EisEventData,
  labelChannelData,
  labelEventData,
  readChannelData,
  readEventData,
} from './bluetooth/boxData';
import type { PeerName } from './bluetooth/peerKinds';
import {
  AUDIO_CONNECTED,
  ConnectState,
  type Peer,
  type Peers,
  PowerState,
  powerStateToText,
} from './bluetooth/peers';
import { createState } from './bluetooth/state';
import { type BluetoothEvent, getTransition } from './bluetooth/stateMachine';
import { describeStatus } from './bluetooth/statusTree';
import type { Call, FoundDevice } from './bluetooth/transition';
import { requirePlugin, wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

const TICK = 5000;

/** Events of the plugin for which it is enough to call `getTransition`. */
const stateMachineEvents = [
  'adapterState',
  'searchStarted',
  'foundDevice',
  'searchCancelled',
  'searchFinished',
  'deviceBondLost',
  'pairingResult',
  'dravikConnectResult',
  'dravikConnectionLost',
  'dravikInfo',
  'pelluxCarboxConnectResult',
  'pelluxCarboxConnectionLost',
  'headsetConnectResult',
  'headsetConnectionLost',
  'headsetConnectionState',
] as const;

type PeerState = [started: number, connected: number, deviceName: string, deviceAddress: string];

/** The Bluetooth adapter, and the devices that the app stays connected with. */
@Service()
export class Bluetooth {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly powerStateChanged = new Signal<[state: PowerState, ownAddress: string]>();
  readonly addPowerStateChangedListener = this.powerStateChanged.add;
  readonly removePowerStateChangedListener = this.powerStateChanged.remove;
  private readonly scanModeChanged = new Signal<[scanMode: number]>();
  readonly addScanModeChangedListener = this.scanModeChanged.add;
  readonly removeScanModeChangedListener = this.scanModeChanged.remove;
  private readonly deviceSearchResult = new Signal<[count: number, devices: FoundDevice[]]>();
  readonly addDeviceSearchResultListener = this.deviceSearchResult.add;
  readonly removeDeviceSearchResultListener = this.deviceSearchResult.remove;

  private readonly dravikState = new Signal<
    [...PeerState, hardwareId: number, softwareVersion: string, availableChannels: number]
  >();
  readonly addDravikStateListener = this.dravikState.add;
  readonly removeDravikStateListener = this.dravikState.remove;
  private readonly truckDataAvailable = new Signal<[vin: string, registrationNumber: string]>();
  readonly addTruckDataAvailableListener = this.truckDataAvailable.add;
  readonly removeTruckDataAvailableListener = this.truckDataAvailable.remove;
  private readonly eisChannelData = new Signal<EisChannelData>();
  readonly addEisChannelDataListener = this.eisChannelData.add;
  readonly removeEisChannelDataListener = this.eisChannelData.remove;
  private readonly eisEventData = new Signal<EisEventData>();
  readonly addEisEventDataListener = this.eisEventData.add;
  readonly removeEisEventDataListener = this.eisEventData.remove;

  private readonly pelluxCarboxState = new Signal<PeerState>();
  readonly addPelluxCarboxStateListener = this.pelluxCarboxState.add;
  readonly removePelluxCarboxStateListener = this.pelluxCarboxState.remove;
  private readonly pelluxCarboxData = new Signal<[bytes: Uint8Array]>();
  readonly addPelluxCarboxDataListener = this.pelluxCarboxData.add;
  readonly removePelluxCarboxDataListener = this.pelluxCarboxData.remove;
  private readonly headsetState = new Signal<
    [...PeerState, connectionState: number, audioConnectionState: number]
  >();
  readonly addHeadsetStateListener = this.headsetState.add;
  readonly removeHeadsetStateListener = this.headsetState.remove;

  private plugin?: BluetoothPlugin;
  private state = createState();
  private timer?: LongTimer;
  private ownName = '';
  private genericPairing?: { address: string; holder: PromiseHolder };

  get peers() {
    return this.state.peers;
  }

  readonly getOwnDeviceAddress = () => this.state.ownAddress;
  readonly getOwnDeviceName = () => this.ownName;
  readonly getPowerState = () => this.state.power;
  readonly powerStateToText = powerStateToText;
  readonly isAnySearchEnabled = () => this.state.isSearchAllowed;

  /**
   * Returns -1 if the adapter is not on, 1 if the access to the box was started (`startDravikAccess`), and 0 if it was
   * not. The next two functions do the same for the other devices.
   */
  readonly isDravikStarted = () => this.isStarted(this.peers.dravik);
  readonly isPelluxCarboxStarted = () => this.isStarted(this.peers.pelluxCarbox);
  readonly isHeadsetStarted = () => this.isStarted(this.peers.headset);
  /**
   * Returns -2 if the adapter is not on, -1 if the access was not started, 0 if the box is not connected, 1 if it is
   * connected but sends no current data, and 2 if its data are current. The next two functions do the same for the other
   * devices. They return 2 for a connected carbox, and for a headset whose audio is connected.
   */
  readonly isDravikConnected = () => this.isConnected(this.peers.dravik, this.peers.dravik.isEisDataCurrent);
  readonly isPelluxCarboxConnected = () => this.isConnected(this.peers.pelluxCarbox, true);
  readonly isHeadsetConnected = () => {
    const { headset } = this.peers;
    return this.isConnected(headset, headset.active.audioConnectionState === AUDIO_CONNECTED);
  };

  // The getters below return values only while the device is connected.
  readonly getDravikDeviceName = () => (this.isDravikConnected() > 0 ? this.peers.dravik.deviceName : '');
  readonly getDravikDeviceAddress = () =>
    this.isDravikConnected() > 0 ? this.peers.dravik.deviceAddress : '';
  readonly getDravikHardwareId = () => (this.isDravikConnected() > 0 ? this.peers.dravik.hardwareId : -1);
  /** A bit mask. */
  readonly getDravikAvailableChannels = () =>
    this.isDravikConnected() > 0 ? this.peers.dravik.availableChannels : 0;
  readonly getDravikSoftwareVersion = () => this.peers.dravik.softwareVersion;
  readonly getPelluxCarboxDeviceName = () =>
    this.isPelluxCarboxConnected() > 0 ? this.peers.pelluxCarbox.deviceName : '';
  readonly getPelluxCarboxDeviceAddress = () =>
    this.isPelluxCarboxConnected() > 0 ? this.peers.pelluxCarbox.deviceAddress : '';
  readonly getHeadsetDeviceName = () =>
    this.isHeadsetConnected() > 0 ? this.peers.headset.active.deviceName : '';
  readonly getHeadsetDeviceAddress = () =>
    this.isHeadsetConnected() > 0 ? this.peers.headset.active.deviceAddress : '';

  /** The state of the adapter and the devices, for the back-end. */
  readonly getBluetoothInformations = () => describeStatus(this);

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(entry?: BluetoothPlugin): void {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    this.reporting.updateDravikConnectionStatus(false, 0);
    if (!plugin) return;
    this.timer = startLongInterval(() => this.handle(['tick']), TICK);
    const read = (name: string, reading: Promise<string>, keep: (value: string) => void) =>
      reading
        .then((value) => {
          keep(value ?? '');
          this.report('monitoring', 'initialize', `local bluetooth device ${name}`, [name, value]);
        })
        .catch(ignoreError);
    read('address', plugin.getDeviceAddress(), (address) => this.handle(['adapterState', { address }]));
    read('name', plugin.getDeviceName(), (name) => {
      this.ownName = name;
    });
    for (const name of stateMachineEvents)
      listenTo(plugin, {
        [name]: (record: OpaqueRecord = {}) => this.handle([name, record] as BluetoothEvent),
      });
    listenTo(plugin, {
      dravikTruckInfo: (record) => this.onTruckInfo(record),
      dravikEisData: (record) => this.onChannelData(record),
      dravikEisEventData: (record) => this.onEventData(record),
      pelluxCarboxReceived: (record) => this.onCarboxData(record),
    });
  }

  readonly isAvailable = () => !!this.plugin;

  destroy(): void {
    this.timer?.cancel();
  }

  turnOn(): void {
    this.reportPower('turnOn', 'application turning on bluetooth');
    if (this.state.power !== PowerState.On) this.plugin?.setAdapterEnabled(true).catch(ignoreError);
  }

  turnOff(): void {
    this.reportPower('turnOff', 'application turning off bluetooth');
    if (this.state.power !== PowerState.Off) this.plugin?.setAdapterEnabled(false).catch(ignoreError);
  }

  /** Sets whether the app may search for devices by itself. */
  setAnySearchEnabled(enabled: boolean): void {
    this.handle(['allowSearch', enabled]);
  }

  /** From now on, passes the devices in reach to the listeners after each search. */
  startRemoteDeviceSearch(): void {
    this.handle(['listDevices', true]);
  }

  stopRemoteDeviceSearch(): void {
    this.handle(['listDevices', false]);
  }

  /** Lets other devices find this one for the given time. */
  makeDeviceDiscoverable(seconds: number): void {
    this.plugin?.makeDeviceDiscoverable(seconds).catch(ignoreError);
  }

  removeAllDeviceBonds(): void {
    this.report('bluetooth', 'removeAllDeviceBonds', 'removing all bluetooth bonds');
    this.plugin?.removeAllBonds().catch(ignoreError);
  }

  removeDeviceBondWithDevice(address: string): void {
    const text = 'removing bluetooth bonds with specific address';
    this.report('bluetooth', 'removeBondWithDevice', text, ['address', address]);
    this.plugin?.removeBond(address).catch(ignoreError);
  }

  /** Pairs a device that the app itself does not use. */
  async pairWithGenericDevice(address: string, pin: string): Promise<void> {
    await requirePlugin(this.plugin);
    if (this.genericPairing) {
      if (this.genericPairing.address === address) return this.genericPairing.holder.promise;
      throw new PlatformError('Another generic pairing is already in progress');
    }
    const holder = new PromiseHolder();
    this.genericPairing = { address, holder };
    this.handle(['pairWithGeneric', address, pin]);
    return holder.promise;
  }

  /**
   * Connects with the box of a vehicle, and connects again whenever the connection is lost. Returns false if the access
   * to the box was started before.
   *
   * @param modes the channels to use; the default includes the channels of the tachograph
   * @param eisChannelRate seconds between two records of the tachograph
   */
  startDravikAccess(
    deviceName: string,
    deviceAddress: string,
    pairingPin: string,
    modes = 9,
    eisChannelRate = 5,
  ): boolean {
    return this.startAccess('dravik', { deviceName, deviceAddress, pairingPin, modes, eisChannelRate });
  }

  stopDravikAccess(): true {
    return this.stopAccess('dravik');
  }

  startPelluxCarboxAccess(deviceName: string, deviceAddress: string, pairingPin: string): boolean {
    return this.startAccess('pelluxCarbox', { deviceName, deviceAddress, pairingPin });
  }

  stopPelluxCarboxAccess(): true {
    return this.stopAccess('pelluxCarbox');
  }

  /** Sends the bytes only while the carbox is connected. */
  sendToPelluxCarbox(bytes: Uint8Array): void {
    if (this.peers.pelluxCarbox.connectState === ConnectState.Connected)
      this.plugin?.sendToPelluxCarbox(uint8ToBase64(bytes)).catch(ignoreError);
  }

  startHeadsetAccess(deviceName: string, deviceAddress: string, pairingPin: string): boolean {
    return this.startAccess('headset', { deviceName, deviceAddress, pairingPin });
  }

  stopHeadsetAccess(): true {
    return this.stopAccess('headset');
  }

  startHeadsetUsage(): void {
    this.perform(['startHeadset']);
  }

  stopHeadsetUsage(): void {
    this.perform(['stopHeadset']);
  }

  disconnectFromHeadset(): void {
    this.perform(['disconnectFromHeadset']);
  }

  private startAccess<Name extends PeerName>(name: Name, param: Peers[Name]['param']): boolean {
    if (this.peers[name].isActivated) return false;
    this.handle(['startAccess', name, param]);
    return true;
  }

  private stopAccess(name: PeerName): true {
    this.handle(['stopAccess', name]);
    return true;
  }

  private isStarted({ isActivated }: Peer): number {
    if (this.state.power !== PowerState.On) return -1;
    return isActivated ? 1 : 0;
  }

  private isConnected(peer: Peer, isInUse: boolean): number {
    const started = this.isStarted(peer);
    if (started < 1) return started - 1;
    if (peer.connectState < ConnectState.Connected) return 0;
    return isInUse ? 2 : 1;
  }

  /** Handles an event. Listeners are called last, because they may cause the next event. */
  private handle(event: BluetoothEvent): void {
    const transition = getTransition(this.state, event, elapsedTime());
    this.state = transition.state;
    for (const { level, tags, functionName, text, values } of transition.records)
      this.reporting.report(level, tags, 'device/bluetooth', functionName, text, values);
    for (const call of transition.calls) this.perform(call);
    if (transition.generic) this.endGenericPairing(transition.generic.error);
    if (transition.hasPowerChanged) {
      this.reporting.updateBluetoothPowerStatus(transition.state.power);
      this.powerStateChanged.dispatch(transition.state.power, transition.state.ownAddress);
    }
    if (transition.hasScanModeChanged) this.scanModeChanged.dispatch(transition.state.scanMode);
    for (const name of transition.changed) this.signalState[name]();
    if (transition.found) this.deviceSearchResult.dispatch(transition.found.length, transition.found);
  }

  private perform([operation, ...args]: Call): void {
    if (!this.plugin) return;
    const run = this.plugin[operation] as (...args: unknown[]) => Promise<unknown>;
    run(...args)
      .then(
        (answer) => this.handle(['answered', operation, answer]),
        (error) => this.handle(['refused', operation, error]),
      )
      .catch(ignoreError);
  }

  private readonly signalState: Record<PeerName, () => void> = {
    dravik: () => {
      const { isActivated, connectState, deviceName, deviceAddress, ...box } = this.peers.dravik;
      this.reporting.updateDravikConnectionStatus(isActivated, connectState);
      this.dravikState.dispatch(
        this.isDravikStarted(),
        this.isDravikConnected(),
        deviceName,
        deviceAddress,
        box.hardwareId,
        box.softwareVersion,
        box.availableChannels,
      );
    },
    pelluxCarbox: () => {
      const { deviceName, deviceAddress } = this.peers.pelluxCarbox;
      this.pelluxCarboxState.dispatch(
        this.isPelluxCarboxStarted(),
        this.isPelluxCarboxConnected(),
        deviceName,
        deviceAddress,
      );
    },
    headset: () => {
      const { active } = this.peers.headset;
      this.headsetState.dispatch(
        this.isHeadsetStarted(),
        this.isHeadsetConnected(),
        active.deviceName,
        active.deviceAddress,
        active.connectionState,
        active.audioConnectionState,
      );
    },
  };

  private endGenericPairing(error?: string): void {
    const holder = this.genericPairing?.holder;
    this.genericPairing = undefined;
    if (error) holder?.reject(new PlatformError(error));
    else holder?.resolve();
  }

  private onTruckInfo({ vin, vrn }: OpaqueRecord): void {
    if (vin == null || vrn == null) return;
    this.report(['bluetooth', 'dravik'], '_onBtResult', 'Dravik truck ids', ['VIN', vin], ['VRN ', vrn]);
    this.truckDataAvailable.dispatch(String(vin), String(vrn));
  }

  private onChannelData(record: OpaqueRecord): void {
    const data = readChannelData(record);
    if (!data) return;
    this.handle(['boxData']);
    this.eisChannelData.dispatch(...data);
    const tags = ['bluetooth', 'dravik'];
    const text = 'EIS channel stream data';
    const values = labelChannelData(data);
    this.reporting.report(ReportingLevel.VERBOSE, tags, 'device/bluetooth', '_onBtResult', text, values);
  }

  private onEventData(record: OpaqueRecord): void {
    const data = readEventData(record);
    if (!data) return;
    this.eisEventData.dispatch(...data);
    this.report(['bluetooth', 'dravik'], '_onBtResult', 'EIS event data', ...labelEventData(data));
  }

  private onCarboxData(record: OpaqueRecord): void {
    this.handle(['pelluxCarboxReceived', record]);
    if (typeof record.data === 'string') this.pelluxCarboxData.dispatch(base64ToUint8(record.data));
  }

  private reportPower(functionName: string, text: string): void {
    this.report('bluetooth', functionName, text, ['powerstate', powerStateToText(this.state.power)]);
  }

  private report(tags: string | string[], functionName: string, text: string, ...values: LogValue[]): void {
    this.reporting.report(ReportingLevel.NORMAL, tags, 'device/bluetooth', functionName, text, values);
  }
}
