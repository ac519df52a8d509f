/*
 * Keeps the last known state of the mobile radio, answers getters from it without asking the
 * plugin, and tells listeners what changed. `initialize` subscribes to the plugin and then reads
 * the state once; both ways lead through `onStateEvent` and `onSignalEvent`. A phone state is
 * split into its parts, and each part is compared with the stored one, stored, logged and emitted,
 * in this order. An unchanged part stops at the comparison. The signal strength skips comparison
 * and log.
 */
import type { NetworkPlugin, PhoneState } from '../../platform/plugins';
import { deepEquals } from '../core/deepEquals';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

/**
 * These names are keys of both `PhoneState` and `switches`, so `followSwitch` can read the new and
 * the old value by one name.
 */
type PhoneSwitch = 'airplaneMode' | 'mobileData' | 'dataRoaming';

/** The signal strength; -1 if unknown. */
interface PhoneSignal {
  level: number;
}

/**
 * Blanks the name in a copy, so that two services that differ only in the name compare as equal.
 * The stored objects stay unchanged.
 */
const withoutOperatorName = (service: PhoneState['service']) => ({ ...service, operatorName: '' });

/** The mobile radio: its switches, the SIM card, the network that it found, and the data connection. */
@Service()
export class Phone {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /**
   * For each part, the emitter is private and only its `event` is public: others subscribe, while
   * emitting is left to this class.
   */
  private readonly onAirplaneModeEnabledChangedEmitter = new TypedEventEmitter<boolean>();
  readonly onAirplaneModeEnabledChanged = this.onAirplaneModeEnabledChangedEmitter.event;
  private readonly onMobileDataEnabledChangedEmitter = new TypedEventEmitter<boolean>();
  readonly onMobileDataEnabledChanged = this.onMobileDataEnabledChangedEmitter.event;
  private readonly onDataRoamingEnabledChangedEmitter = new TypedEventEmitter<boolean>();
  readonly onDataRoamingEnabledChanged = this.onDataRoamingEnabledChangedEmitter.event;
  private readonly onSimChangedEmitter = new TypedEventEmitter<PhoneState['sim']>();
  readonly onSimChanged = this.onSimChangedEmitter.event;
  private readonly onServiceChangedEmitter = new TypedEventEmitter<PhoneState['service']>();
  readonly onServiceChanged = this.onServiceChangedEmitter.event;
  private readonly onConnectionChangedEmitter = new TypedEventEmitter<PhoneState['connection']>();
  readonly onConnectionChanged = this.onConnectionChangedEmitter.event;
  private readonly onSignalStrengthChangedEmitter = new TypedEventEmitter<PhoneSignal>();
  readonly onSignalStrengthChanged = this.onSignalStrengthChangedEmitter.event;

  /** null: not known yet. */
  private readonly switches: Record<PhoneSwitch, boolean | null> = {
    airplaneMode: null,
    mobileData: null,
    dataRoaming: null,
  };
  /**
   * The initial values of this and the next two fields also serve as the first "before". A first
   * reading that equals them counts as unchanged and emits nothing.
   */
  private sim: PhoneState['sim'] = { state: 'unknown', operatorId: '', operatorName: '' };
  private service: PhoneState['service'] = {
    state: 'unknown',
    operatorId: '',
    operatorName: '',
    roaming: false,
    manualSelection: false,
  };
  private connection: PhoneState['connection'] = {
    state: 'unknown',
    networkType: 'unknown',
    networkApn: '',
    ipAddress: '',
    gwAddress: '',
    dns1Address: '',
    dns2Address: '',
  };
  /**
   * Replaced as a whole by each signal event, so -1 remains only until the first one.
   */
  private signal: PhoneSignal = { level: -1 };

  /**
   * The getters of the switches return null before the first reading, so a caller that tests for
   * "off" must compare with false.
   */
  readonly isAirplaneModeEnabled = () => this.switches.airplaneMode;
  readonly isMobileDataEnabled = () => this.switches.mobileData;
  /** Whether roaming is allowed. `isServiceRoaming` returns whether the phone uses it. */
  readonly isRoamingEnabled = () => this.switches.dataRoaming;
  /**
   * The getters look up the field at each call, because the follow methods replace the whole
   * object. A returned value is a snapshot and does not change later.
   */
  readonly getSimState = () => this.sim.state;
  readonly getSimOperatorId = () => this.sim.operatorId;
  readonly getSimOperatorName = () => this.sim.operatorName;
  readonly getServiceState = () => this.service.state;
  readonly getServiceOperatorId = () => this.service.operatorId;
  readonly getServiceOperatorName = () => this.service.operatorName;
  readonly isServiceRoaming = () => this.service.roaming;
  readonly isServiceManualSelection = () => this.service.manualSelection;
  readonly getSignalStrength = () => this.signal.level;
  readonly getConnectionState = () => this.connection.state;
  readonly getConnectionType = () => this.connection.networkType;
  readonly getConnectionApn = () => this.connection.networkApn;
  readonly getConnectionIpAddress = () => this.connection.ipAddress;
  readonly getConnectionGwAddress = () => this.connection.gwAddress;
  readonly getConnectionDns1Address = () => this.connection.dns1Address;
  readonly getConnectionDns2Address = () => this.connection.dns2Address;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param entry the plugin of the network, which also reports on the phone */
  async initialize(entry?: NetworkPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    // Without a plugin there is nothing to follow: the getters keep their initial values, and no
    // event is emitted.
    if (!plugin) return;
    // The first reading and the later events share these handlers. A reading that repeats what an
    // event has already brought therefore emits no second change, except for the signal strength.
    const onState = (state: PhoneState) => this.onStateEvent(state);
    const onSignal = (signal: PhoneSignal) => this.onSignalEvent(signal);
    // Subscribes before reading, so that a change during the reading is not missed.
    listenTo(plugin, { 'phone-state': onState, 'phone-signal-strength': onSignal });
    // Awaited, so that the getters have their first values when `initialize` resolves. A failed
    // reading is ignored and `initialize` still resolves; later events can fill in the state.
    await plugin
      .getPhoneState()
      .then(({ state, signalStrength }) => {
        onState(state);
        onSignal(signalStrength);
      })
      .catch(ignoreError);
  }

  /**
   * The parts are handled one after the other, and listeners run in between. A listener of the
   * airplane mode that calls `getSimState` still gets the state from before this event.
   */
  private onStateEvent(state: PhoneState): void {
    this.followSwitch('airplaneMode', state, 'airplane mode', this.onAirplaneModeEnabledChangedEmitter);
    this.followSwitch('mobileData', state, 'mobile data', this.onMobileDataEnabledChangedEmitter);
    this.followSwitch('dataRoaming', state, 'data roaming', this.onDataRoamingEnabledChangedEmitter);
    this.followSim(state.sim);
    this.followService(state.service);
    this.followConnection(state.connection);
  }

  /**
   * Emits for every signal event, even if the level is the same. Listeners that need real changes
   * must compare for themselves.
   */
  private onSignalEvent(signal: PhoneSignal): void {
    this.signal = signal;
    this.reporting.updatePhoneSignalStrength(signal.level);
    this.onSignalStrengthChangedEmitter.emit(signal);
  }

  private followSwitch(
    name: PhoneSwitch,
    { [name]: now }: PhoneState,
    label: string,
    emitter: TypedEventEmitter<boolean>,
  ): void {
    const before = this.switches[name];
    // The stored value is null at first, so the first reading counts as a change even if the
    // switch is off: null to false emits false.
    if (now === before) return;
    this.switches[name] = now;
    this.report(`${label} enabled state changed`, [
      ['before', before],
      ['now', now],
    ]);
    // The statistics take all three switches at once, so the new value must be stored before. A
    // first reading of false, true, false passes on (false, null, null), then (false, true, null),
    // then (false, true, false).
    const { airplaneMode, mobileData, dataRoaming } = this.switches;
    this.reporting.updatePhoneSwitchesStates(airplaneMode, mobileData, dataRoaming);
    emitter.emit(now);
  }

  private followSim(sim: PhoneState['sim']): void {
    const before = this.sim;
    // Compares by content, because an event may bring a new object with the same values.
    if (deepEquals(sim, before)) return;
    // Stored before the event is emitted, so that a listener that calls a getter gets the new
    // card.
    this.sim = sim;
    this.report('SIM card state changed', [
      ['before', before.state],
      ['now', sim.state],
      ['operator id', sim.operatorId],
      ['operator name', sim.operatorName],
    ]);
    this.onSimChangedEmitter.emit(sim);
  }

  private followService(service: PhoneState['service']): void {
    const before = this.service;
    if (deepEquals(service, before)) return;
    this.service = service;
    // Something did change, or the method would have returned above. If the services are equal
    // without their names, the name is all that changed: "One" to "Two" on the same operator id is
    // logged as VERBOSE, but a change of `roaming` as NORMAL. Listeners are called in both cases.
    const isOnlyRenamed = deepEquals(withoutOperatorName(service), withoutOperatorName(before));
    this.report(
      'WWAN service state changed',
      [
        ['before', before.state],
        ['state', service.state],
        ['operator id', service.operatorId],
        ['operator name', service.operatorName],
        ['roaming', service.roaming],
        ['manual', service.manualSelection],
      ],
      isOnlyRenamed ? ReportingLevel.VERBOSE : ReportingLevel.NORMAL,
    );
    this.onServiceChangedEmitter.emit(service);
  }

  private followConnection(connection: PhoneState['connection']): void {
    const before = this.connection;
    // Any differing field counts, so a new IP address alone is logged and emitted although the
    // state stays "connected".
    if (deepEquals(connection, before)) return;
    this.connection = connection;
    this.report('WWAN data connection state changed', [
      ['before', before.state],
      ['now', connection.state],
      ['network type', connection.networkType],
      ['APN', connection.networkApn],
      ['local IP', connection.ipAddress],
      ['Gateway', connection.gwAddress],
      ['DNS1', connection.dns1Address],
      ['DNS2', connection.dns2Address],
    ]);
    // The statistics get only the state and the network type, not the addresses.
    this.reporting.updatePhoneNetworkConnectionStatus(connection.state, connection.networkType);
    this.onConnectionChangedEmitter.emit(connection);
  }

  /**
   * The function name is fixed, because the callers are the follow methods, which run only from
   * `onStateEvent`.
   */
  private report(text: string, values: LogValue[], level = ReportingLevel.NORMAL): void {
    this.reporting.report(level, 'communication', 'device/phone', 'onStateEvent', text, values);
  }
}
