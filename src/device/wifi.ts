/*
 * Mirrors the state of the Wi-Fi adapter, the access point, the connection and the signal, and
 * passes news to Reporting and to listeners. The first values come from one read during
 * initialize, later ones from two plugin events, and both ways use the same two handlers. A state
 * is split into three parts, which are compared with the stored values one by one. Listeners that
 * need the first values must subscribe before initialize.
 */
import type { NetworkPlugin, WifiConnection, WifiSignal, WifiState } from '../../platform/plugins';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

/**
 * Serves as the connection until a state arrives, and its keys are the list of properties that
 * isSameConnection compares.
 */
const noConnection: WifiConnection = {
  state: 'unknown',
  ssid: '',
  bssid: '',
  ipAddress: '',
  netmask: '',
  gwAddress: '',
  dns1Address: '',
  dns2Address: '',
};

/**
 * Compares by value, because an equal connection may arrive as a new object. A property that
 * noConnection lacks does not count as a change.
 */
const isSameConnection = (a: WifiConnection, b: WifiConnection): boolean =>
  (Object.keys(noConnection) as (keyof WifiConnection)[]).every((name) => a[name] === b[name]);

/** The Wi-Fi adapter, its connection, and the device's own access point. */
@Service()
export class WiFi {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly onWifiStateChangedEmitter = new TypedEventEmitter<string>();
  readonly onWifiStateChanged = this.onWifiStateChangedEmitter.event;
  private readonly onWifiApStateChangedEmitter = new TypedEventEmitter<string>();
  readonly onWifiApStateChanged = this.onWifiApStateChangedEmitter.event;
  private readonly onConnectionChangedEmitter = new TypedEventEmitter<WifiConnection>();
  readonly onConnectionChanged = this.onConnectionChangedEmitter.event;
  private readonly onSignalStrengthChangedEmitter = new TypedEventEmitter<WifiSignal>();
  readonly onSignalStrengthChanged = this.onSignalStrengthChangedEmitter.event;

  private state = 'unknown';
  private apState = 'unknown';
  private connection = noConnection;
  private signal: WifiSignal = { level: -1, speed: -1 };

  readonly getState = () => this.state;
  readonly getApState = () => this.apState;
  readonly getConnectionState = () => this.connection.state;
  readonly getConnectionSsid = () => this.connection.ssid;
  readonly getConnectionBssid = () => this.connection.bssid;
  readonly getConnectionIpAddress = () => this.connection.ipAddress;
  readonly getConnectionNetmask = () => this.connection.netmask;
  readonly getConnectionGwAddress = () => this.connection.gwAddress;
  readonly getConnectionDns1Address = () => this.connection.dns1Address;
  readonly getConnectionDns2Address = () => this.connection.dns2Address;
  readonly getSignalStrength = () => this.signal.level;
  readonly getSignalSpeed = () => this.signal.speed;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param entry the plugin of the network, which also reports on Wi-Fi */
  async initialize(entry?: NetworkPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    if (!plugin) return;
    const onState = (state: WifiState) => this.onStateEvent(state);
    const onSignal = (signal: WifiSignal) => this.onSignalEvent(signal);
    // Listens before the read, so that a change is not missed while the read is under way.
    listenTo(plugin, { 'wifi-state': onState, 'wifi-signal-strength': onSignal });
    await plugin
      .getWifiState()
      .then(({ state, signalStrength }) => {
        onState(state);
        onSignal(signalStrength);
      })
      .catch(ignoreError);
  }

  /**
   * The parts are handled in turn, so a listener of an earlier part still finds the old values of
   * the later ones: when the adapter goes to "disabled", getConnectionSsid can still return the
   * old name during the state event.
   */
  private onStateEvent({ state, apState, connection }: WifiState): void {
    if (state !== this.state) {
      // Reported before the assignment, because the old state is part of the report. The
      // assignment in turn precedes the event, so that getState returns the new state in a
      // listener.
      this.reportChange('wifi adapter state', 'enabled', this.state, state);
      this.state = state;
      this.reporting.updateWifiEnabledStatus(state);
      this.onWifiStateChangedEmitter.emit(state);
    }
    if (apState !== this.apState) {
      this.reportChange('wifi access point state', 'enabled', this.apState, apState);
      this.apState = apState;
      this.onWifiApStateChangedEmitter.emit(apState);
    }
    if (!isSameConnection(connection, this.connection)) {
      // A new DNS address while connected gives "connected" as both the old and the new state, so
      // it is logged at the normal level.
      this.reportChange('wifi connection state', 'connected', this.connection.state, connection.state, [
        ['ssid', connection.ssid],
        ['bssid', connection.bssid],
        ['local IP', connection.ipAddress],
        ['netmask', connection.netmask],
        ['gateway', connection.gwAddress],
        ['DNS1', connection.dns1Address],
        ['DNS2', connection.dns2Address],
      ]);
      this.connection = connection;
      this.reporting.updateWifiConnectionStatus(connection.state);
      this.onConnectionChangedEmitter.emit(connection);
    }
  }

  private onSignalEvent(signal: WifiSignal): void {
    // Not compared with the last signal: a repeated level of 3 gives a second event, too.
    this.signal = signal;
    this.reporting.updateWifiSignalStrength(signal.level);
    this.onSignalStrengthChangedEmitter.emit(signal);
  }

  /**
   * Logs when a state such as "enabled" is reached or left. Steps between other states, such as from "disabling" to
   * "disabled", are only logged as details.
   */
  private reportChange(text: string, goal: string, before: string, now: string, details: LogValue[] = []) {
    // "unknown" to "enabled" contains the goal and gives NORMAL, while "unknown" to "disabled"
    // gives VERBOSE.
    const level = [before, now].includes(goal) ? ReportingLevel.NORMAL : ReportingLevel.VERBOSE;
    this.reporting.report(level, 'communication', 'device/wifi', 'onStateEvent', text, [
      ['before', before],
      ['now', now],
      ...details,
    ]);
  }
}
