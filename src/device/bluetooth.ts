import type { BluetoothAdapterState, BluetoothPlugin } from '../../platform/plugins';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import type { EisChannelData, EisEventData } from './bluetooth/boxData';
import { AUDIO_CONNECTED, ConnectState, createPeers, type Peer, PowerState } from './bluetooth/peers';
import { describeStatus } from './bluetooth/statusTree';
import { wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

const powerStateTexts: Record<number, string | undefined> = {
  [PowerState.Off]: 'off',
  [PowerState.TurningOff]: 'turning off',
  [PowerState.TurningOn]: 'turning on',
  [PowerState.On]: 'on',
};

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
  private readonly truckDataAvailable = new Signal<[vin: string, registrationNumber: string]>();
  readonly addTruckDataAvailableListener = this.truckDataAvailable.add;
  readonly removeTruckDataAvailableListener = this.truckDataAvailable.remove;
  private readonly eisChannelData = new Signal<EisChannelData>();
  readonly addEisChannelDataListener = this.eisChannelData.add;
  readonly removeEisChannelDataListener = this.eisChannelData.remove;
  private readonly eisEventData = new Signal<EisEventData>();
  readonly addEisEventDataListener = this.eisEventData.add;
  readonly removeEisEventDataListener = this.eisEventData.remove;

  private readonly dravikState = new Signal<[started: number, connected: number]>();
  readonly addDravikStateListener = this.dravikState.add;
  readonly removeDravikStateListener = this.dravikState.remove;

  readonly peers = createPeers();
  private plugin?: BluetoothPlugin;
  private readonly own = { address: '', name: '' };
  private powerState = PowerState.Unknown;
  private isSearchEnabled = true;

  readonly getOwnDeviceAddress = () => this.own.address;
  readonly getOwnDeviceName = () => this.own.name;
  readonly getPowerState = () => this.powerState;
  readonly powerStateToText = (state: number) => powerStateTexts[state] ?? 'unknown';
  readonly isAnySearchEnabled = () => this.isSearchEnabled;

  /** -1: the adapter is not on, 0: nobody wants the device, 1: somebody does. So for all devices. */
  readonly isDravikStarted = () => this.isStarted(this.peers.dravik);
  readonly isPelluxCarboxStarted = () => this.isStarted(this.peers.pelluxCarbox);
  readonly isHeadsetStarted = () => this.isStarted(this.peers.headset);
  /**
   * -2: the adapter is not on, -1: nobody wants the device, 0: not connected, 1: connected, 2: in use, which is to say
   * that its data are current or its audio is connected. So for all devices.
   */
  readonly isDravikConnected = () => this.isConnected(this.peers.dravik, this.peers.dravik.isEisDataCurrent);
  readonly isPelluxCarboxConnected = () => this.isConnected(this.peers.pelluxCarbox, true);
  readonly isHeadsetConnected = () => {
    const { headset } = this.peers;
    return this.isConnected(headset, headset.active.audioConnectionState === AUDIO_CONNECTED);
  };

  // What follows is known of a connected device alone.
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

  /** What the back-end learns of the adapter and of the devices. */
  readonly getBluetoothInformations = () => describeStatus(this);

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(entry?: BluetoothPlugin): void {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    this.reporting.updateDravikConnectionStatus(false, 0);
    if (!plugin) return;
    const keep = (name: 'address' | 'name', reading: Promise<string>) =>
      reading
        .then((value) => {
          this.own[name] = value ?? '';
          this.report('monitoring', 'initialize', `local bluetooth device ${name}`, [name, value]);
        })
        .catch(ignoreError);
    keep('address', plugin.getDeviceAddress());
    keep('name', plugin.getDeviceName());
    listenTo(plugin, { adapterState: (change) => this.onAdapterStateChanged(change) });
  }

  turnOn(): void {
    this.reportPower('turnOn', 'application turning on bluetooth');
    if (this.powerState !== PowerState.On) this.plugin?.setAdapterEnabled(true).catch(ignoreError);
  }

  turnOff(): void {
    this.reportPower('turnOff', 'application turning off bluetooth');
    if (this.powerState !== PowerState.Off) this.plugin?.setAdapterEnabled(false).catch(ignoreError);
  }

  /** While it is off, the app looks for no device by itself. */
  setAnySearchEnabled(enabled: boolean): void {
    this.isSearchEnabled = enabled;
  }

  /** Other devices find this one for so many seconds. */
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

  private isStarted({ isActivated }: Peer): number {
    if (this.powerState !== PowerState.On) return -1;
    return isActivated ? 1 : 0;
  }

  private isConnected(peer: Peer, isInUse: boolean): number {
    const started = this.isStarted(peer);
    if (started < 1) return started - 1;
    if (peer.connectState < ConnectState.Connected) return 0;
    return isInUse ? 2 : 1;
  }

  private onAdapterStateChanged(change: BluetoothAdapterState): void {
    const { address, previous, current, previousScanMode, currentScanMode } = change;
    if (address) this.own.address = address;
    if (previous !== undefined && current !== undefined) this.followPower(previous, current);
    if (
      previousScanMode !== undefined &&
      currentScanMode !== undefined &&
      previousScanMode !== currentScanMode
    )
      this.scanModeChanged.dispatch(currentScanMode);
  }

  private followPower(previous: PowerState, current: PowerState): void {
    const isFirst = this.powerState === PowerState.Unknown;
    this.powerState = current;
    if (previous === current && !isFirst) return;
    this.report(
      'bluetooth',
      '_onAdapterStateChanged',
      'adapter state changed',
      ['before', this.powerStateToText(previous)],
      ['now ', this.powerStateToText(current)],
    );
    this.reporting.updateBluetoothPowerStatus(current);
    this.powerStateChanged.dispatch(current, this.own.address);
    this.dravikState.dispatch(this.isDravikStarted(), this.isDravikConnected());
  }

  private reportPower(functionName: string, text: string): void {
    const powerState = this.powerStateToText(this.powerState);
    this.report('bluetooth', functionName, text, ['powerstate', powerState]);
  }

  private report(tag: string, functionName: string, text: string, ...values: LogValue[]): void {
    this.reporting.report(ReportingLevel.NORMAL, tag, 'device/bluetooth', functionName, text, values);
  }
}
