import type { BluetoothPlugin, EventSource } from '../../../platform/plugins';
import { type LogValue, ReportingLevel } from '../logRecord';
import { type PeerKind, type PeerName, peerKinds } from './peerKinds';
import { ConnectState, type Peer, PowerState, powerStateToText } from './peers';
import { type BluetoothState, copyState, noFailures, Work } from './state';

export type Operation = Exclude<keyof BluetoothPlugin, keyof EventSource<unknown>>;
export type Call = { [Name in Operation]: [Name, ...Parameters<BluetoothPlugin[Name]>] }[Operation];

export interface FoundDevice {
  address: string;
  name: string;
  /** The strength of its signal. */
  rssi?: string | number;
}

interface Entry {
  level: ReportingLevel;
  tags: readonly string[];
  functionName: string;
  text: string;
  values: readonly LogValue[];
}

const SECOND = 1000;
const SHORT_SEARCH = 15 * SECOND;
export const LONG_SEARCH = 59 * SECOND;
const QUERY = 29 * SECOND;

/** The result of one event: the new state, and the calls, log records and signals that follow. */
export class Transition {
  readonly state: BluetoothState;
  readonly calls: Call[] = [];
  readonly records: Entry[] = [];
  /** The devices whose listeners get the new state. */
  readonly changed = new Set<PeerName>();
  hasPowerChanged = false;
  hasScanModeChanged = false;
  /** The devices that the last search has found, if a page shows them. */
  found?: FoundDevice[];
  /**
   * The outcome of `pairWithGenericDevice`, set when the pairing has ended. Contains an error if the pairing has
   * failed.
   */
  generic?: { error?: string };

  constructor(
    before: BluetoothState,
    readonly now: number,
  ) {
    this.state = copyState(before);
  }

  call(...call: Call): void {
    this.calls.push(call);
  }

  log(functionName: string, text: string, values: readonly LogValue[] = [], tags = ['bluetooth']): void {
    this.records.push({ level: ReportingLevel.NORMAL, tags, functionName, text, values });
  }

  /** Logs something that only matters when somebody looks for a fault. */
  logDetail(functionName: string, text: string, values: readonly LogValue[] = []): void {
    this.records.push({
      level: ReportingLevel.VERBOSE,
      tags: ['bluetooth'],
      functionName,
      text,
      values,
    });
  }

  logPeer(kind: PeerKind, functionName: string, text: string, values: readonly LogValue[] = []): void {
    this.log(functionName, text, values, ['bluetooth', kind.tag]);
  }

  peerOf({ name }: PeerKind): Peer {
    return this.state.peers[name];
  }

  /** Returns the devices that are in one of these states. Leaves out devices whose access was not started. */
  kindsAt(...states: ConnectState[]): PeerKind[] {
    return peerKinds.filter((kind) => {
      const { isActivated, connectState } = this.peerOf(kind);
      return isActivated && states.includes(connectState);
    });
  }

  begin(work: Work, timeout: number): void {
    Object.assign(this.state, { work, timeout, workSince: this.now });
  }

  startSearch(): void {
    this.call('startSearch');
    this.begin(Work.Search, SHORT_SEARCH);
  }

  startQuery(work: Work.PairingQuery | Work.FirstQuery): void {
    this.call('getBondedDevices');
    this.begin(work, QUERY);
  }

  startPairing(address: string, pin: string): void {
    this.call('startPairingWithDevice', address, pin);
    this.state.pairingDevice = address;
    this.begin(Work.Pairing, QUERY);
  }

  connect(kind: PeerKind): void {
    const { peers } = this.state;
    const { deviceAddress } = this.peerOf(kind);
    const call = kind.connect(peers);
    const values: LogValue[] = [['device', deviceAddress]];
    if (call[0] === 'connectToDravik')
      values.push(['modes', call[2]], ['securityMode', call[4]], ['eis channel rate', call[3]]);
    this.logPeer(kind, `_connectTo${kind.id}`, kind.connectingText, values);
    this.calls.push(call);
    Object.assign(this.peerOf(kind), {
      connectState: ConnectState.Connecting,
      connectingSince: this.now,
    });
  }

  /** Forgets the connection of a device, which then has to be found again. */
  searchAgain(kind: PeerKind): void {
    Object.assign(this.peerOf(kind), { connectState: ConnectState.Searching }, kind.unknown);
  }

  /**
   * Forgets the connections of all devices in these states, because the search or pairing that they waited for has
   * ended without a result.
   */
  searchAgainAt(...states: ConnectState[]): void {
    for (const kind of this.kindsAt(...states)) this.searchAgain(kind);
  }

  endGeneric(error?: string): void {
    if (!this.state.generic) return;
    this.state.generic = undefined;
    this.generic = { error };
  }

  isSearchWanted(): boolean {
    const { isSearchAllowed, isListing, generic, peers } = this.state;
    const isWanted = ({ isActivated, connectState }: Peer) =>
      isActivated && connectState <= ConnectState.Connecting;
    return isSearchAllowed && (isListing || !!generic || Object.values(peers).some(isWanted));
  }

  /**
   * Whether so many attempts have failed that the adapter has to be reset. The limit is higher while a device is
   * connected, because a reset would disconnect it.
   */
  isTooMany(failures: number, limit: number, limitWhileConnected: number): boolean {
    return failures >= (this.kindsAt(ConnectState.Connected).length > 0 ? limitWhileConnected : limit);
  }

  /** Switches the adapter off, and soon on again. */
  resetAdapter(functionName: string, failures: Partial<typeof noFailures> = noFailures): void {
    const { state } = this;
    Object.assign(state.failures, failures);
    this.log(functionName, 'turning adapter off (for reset)', [
      ['powerstate', powerStateToText(state.power)],
    ]);
    this.call('setAdapterEnabled', false);
    state.ticksUntilOn = 2;
  }

  turnOnSoon(): void {
    if (this.state.power !== PowerState.On) this.state.ticksUntilOn = 2;
  }
}
