import {
  ChangeCounter,
  type Fields,
  Positions,
  Samples,
  TimedState,
  toSeconds,
  UNKNOWN,
} from './runtimeFigures';

/** Returns undefined for an unknown state, which is neither 1 nor 0. */
const isOne = (state: number) => (state === 1 ? true : state === 0 ? false : undefined);
const isAtLeast = (lowest: number) => (state: number) => state >= lowest;

/**
 * Each state with the names of its fields in the record (the state, the seconds up, the seconds down) and with its
 * condition for "up".
 */
const createTimedStates = () => ({
  activity: new TimedState('activityState', 'activityForegroundSecs', 'activityBackgroundSecs', isOne),
  bluetoothPower: new TimedState('btPowerState', 'btPoweredUpSecs', 'btPoweredDownSecs', isAtLeast(3)),
  boxConnection: new TimedState('zkxConnState', 'zkxConnUpSecs', 'zkxConnDownSecs', isAtLeast(50)),
  wifiAdapter: new TimedState('wifiEnabledState', 'wifiEnabledYesSecs', 'wifiEnabledNoSecs', isOne),
  wifiConnection: new TimedState('wifiConnState', 'wifiConnUpSecs', 'wifiConnDownSecs', isOne),
  mobileData: new TimedState(
    'phoneNetworkConnState',
    'phoneNetworkConnUpSecs',
    'phoneNetworkConnDownSecs',
    isAtLeast(3),
  ),
  controlChannel: new TimedState('ctrlChanConnState', 'ctrlChanConnUpSecs', 'ctrlChanConnDownSecs', isOne),
});

const adapterStates: Record<string, number> = { enabled: 1, enabling: 0, disabling: 0, disabled: 0 };
const wifiStates: Record<string, number> = { connected: 1, suspended: 0, connecting: 0, disconnected: 0 };
const mobileDataStates: Record<string, number> = {
  connected: 3,
  suspended: 2,
  connecting: 1,
  disconnected: 0,
};
const gpsProviderStates: Record<string, number> = { enabled: 1, disabled: 0 };

const toSwitch = (isOn: boolean | null): number => (isOn === null ? UNKNOWN : Number(isOn));

/**
 * Collects how the device behaves: how long the app was in the foreground and the connections were up, how often that
 * changed, how strong the signals were and how good the positions. `takeRecord` ends one period and begins the next.
 */
export class RuntimeStatusCollector {
  private periodStart = Date.now();
  private readonly timed = createTimedStates();
  private readonly boxActivation = new ChangeCounter('zkxActivatedState');
  private readonly airplaneMode = new ChangeCounter('phoneAirplaneModeState');
  private readonly mobileDataSwitch = new ChangeCounter('phoneMobileDataEnabledState');
  private readonly dataRoaming = new ChangeCounter('phoneDataRoamingEnabledState');
  private readonly gpsProvider = new ChangeCounter('geoGpsProviderEnabledState');
  private readonly wifiLevel = new Samples('wifiLevel', (level) => level >= 0);
  /** 99 stands for an unknown level. */
  private readonly phoneLevel = new Samples('phoneLevel', (level) => level >= 0 && level <= 30);
  private readonly heapUsed = new Samples('heapUsed', undefined, Math.trunc);
  private readonly heapFree = new Samples('heapFree', undefined, Math.trunc);
  private readonly positions = new Positions();
  private networkTypeName = '';
  private memory = {
    total: 0,
    available: 0,
    memoryClass: 0,
    lowMemoryThreshold: 0,
    isLow: 0 as number | boolean,
  };

  /** @param state 1 foreground, 0 background */
  updateRuntimeActivityStatus(state: number): void {
    this.timed.activity.report(state);
  }

  updateBluetoothPowerStatus(adapterState: number): void {
    this.timed.bluetoothPower.report(adapterState);
  }

  updateDravikConnectionStatus(isActivated: number | boolean, connectState: number): void {
    this.boxActivation.report(isActivated ? 1 : 0);
    this.timed.boxConnection.report(connectState);
  }

  updateWifiEnabledStatus(state: string): void {
    this.timed.wifiAdapter.report(adapterStates[state] ?? UNKNOWN);
  }

  updateWifiConnectionStatus(state: string): void {
    this.timed.wifiConnection.report(wifiStates[state] ?? UNKNOWN);
  }

  updateWifiSignalStrength(level: number): void {
    this.wifiLevel.add(level);
  }

  /** null: not known yet */
  updatePhoneSwitchesStates(
    airplaneMode: boolean | null,
    mobileData: boolean | null,
    dataRoaming: boolean | null,
  ): void {
    this.airplaneMode.report(toSwitch(airplaneMode));
    this.mobileDataSwitch.report(toSwitch(mobileData));
    this.dataRoaming.report(toSwitch(dataRoaming));
  }

  updatePhoneSignalStrength(level: number): void {
    this.phoneLevel.add(level);
  }

  updatePhoneNetworkConnectionStatus(state: string, networkTypeName: string): void {
    this.timed.mobileData.report(mobileDataStates[state] ?? UNKNOWN);
    this.networkTypeName = networkTypeName;
  }

  /** @param state 1 up, 0 down */
  updateControlChannelConnectionStatus(state: number): void {
    this.timed.controlChannel.report(state);
  }

  updateMemoryValues(
    heapUsed: number,
    heapFree: number,
    total: number,
    available: number,
    memoryClass: number,
    lowMemoryThreshold: number,
    isLow: number | boolean,
  ): void {
    this.heapUsed.add(heapUsed);
    this.heapFree.add(heapFree);
    this.memory = { total, available, memoryClass, lowMemoryThreshold, isLow };
  }

  updateGeoLocationGpsProviderEnabled(state: string): void {
    this.gpsProvider.report(gpsProviderStates[state] ?? UNKNOWN);
  }

  addGeoLocationStatus(...position: Parameters<Positions['add']>): void {
    this.positions.add(...position);
  }

  /** Returns the record of the period that ends now. The back-end reads its fields by their names. */
  takeRecord(): Fields {
    const now = Date.now();
    const startOfPeriod = toSeconds(this.periodStart);
    const timeCovered = toSeconds(now - this.periodStart);
    this.periodStart = now;
    const { timed, memory } = this;
    return {
      startOfPeriod,
      timeCovered,
      ...timed.activity.take(),
      ...timed.bluetoothPower.take(),
      ...this.boxActivation.take(),
      ...timed.boxConnection.take(),
      ...timed.wifiAdapter.take(),
      ...timed.wifiConnection.take(),
      ...this.wifiLevel.take(timed.wifiConnection.isUp()),
      ...this.airplaneMode.take(),
      ...this.mobileDataSwitch.take(),
      ...this.dataRoaming.take(),
      ...this.phoneLevel.take(timed.mobileData.isUp()),
      phoneNetworkType: UNKNOWN,
      phoneNetworkTypeName: this.networkTypeName,
      ...timed.mobileData.take(),
      ...timed.controlChannel.take(),
      ...this.heapUsed.take(true),
      ...this.heapFree.take(true),
      memRamTotal: memory.total,
      memRamAvail: memory.available,
      ...this.positions.takeCounters(),
      ...this.gpsProvider.take(),
      zkxConnLastState: 0,
      memRamMemClass: memory.memoryClass,
      memRamLowMemThreshold: memory.lowMemoryThreshold,
      memRamIsLowMem: memory.isLow,
      ...this.positions.takeQualities(),
    };
  }
}
