/*
 * Follows the access to each device from start to stop and handles what comes back from its
 * connection: refused calls, connect results, lost connections and received data. `advance` runs
 * one handler for each event, and the handler works on the `Transition` it gets: it changes the
 * peers there, requests calls and adds log records. Refused calls and failed results of an
 * activated device meet in `failConnect`, which sets the device back to searching and counts
 * failures. `continueActions` then gives waiting devices their turn.
 */
import type { OpaqueRecord } from '../../../platform/plugins';
import { ReportingLevel } from '../logRecord';
import { continueActions } from './pairing';
import { kindOf, type PeerKind, type PeerName } from './peerKinds';
import { ConnectState, type Peers, unknownBox } from './peers';
import type { Transition } from './transition';

/**
 * After this many failed connections in a row, the bond with the device may be damaged. The app then removes the bond
 * and pairs the device again.
 */
const MOST_FAILED_CONNECTS = 3;
/**
 * Compared strictly, so any other result that is not null counts as a failed connection.
 */
const SUCCESS = 1;

function failConnect(transition: Transition, kind: PeerKind): void {
  const peer = transition.peerOf(kind);
  transition.searchAgain(kind);
  transition.changed.add(kind.name);
  // For the headset, which has no `losesBond`, the `||` returns before the counter is raised. For
  // the boxes, the first and second failure return here (1 < 3, 2 < 3), and the third goes on to
  // remove the bond.
  if (!kind.losesBond || ++peer.failedConnects < MOST_FAILED_CONNECTS) return;
  // Starts a new row, so the next removal again takes three failures.
  peer.failedConnects = 0;
  transition.call('removeBond', peer.deviceAddress);
}

/**
 * A refusal for a device that is no longer activated is neither logged nor counted, but waiting
 * devices still get their turn.
 */
export function onConnectRefused(transition: Transition, name: PeerName, error: unknown): void {
  const kind = kindOf(name);
  if (transition.peerOf(kind).isActivated) {
    const text = `connect to ${kind.label} failed`;
    transition.logPeer(kind, `_onConnectTo${kind.id}Failed`, text, [['error', error]]);
    failConnect(transition, kind);
  }
  continueActions(transition);
}

/** Handles an event of a connection. */
type ConnectionEvent = (transition: Transition, record: OpaqueRecord) => void;

/**
 * Builds the handler for one device. A result for a device that is not activated is logged, but
 * leaves its connect state and its failure count alone.
 */
const onConnectResult =
  (name: PeerName): ConnectionEvent =>
  (transition, { address, result }) => {
    const kind = kindOf(name);
    const peer = transition.peerOf(kind);
    transition.changed.add(name);
    // Ids and channels of an earlier connection must not outlive it; `dravikInfo` fills them in
    // again. `lastEisDataTime` is not part of `unknownBox` and stays.
    if (name === 'dravik') Object.assign(peer, unknownBox);
    if (!address || result == null) return;
    transition.logPeer(kind, '_onBtResult', `${kind.label} connect result`, [
      ['device', address],
      ['result', result],
    ]);
    if (peer.isActivated) {
      const isConnected = result === SUCCESS;
      const text = isConnected ? 'successfully connected to' : 'failed to connect to';
      transition.logPeer(kind, `_onGotConnectTo${kind.id}Result`, `${text} ${kind.label}`, [
        ['address', address],
        ['name', peer.deviceName],
      ]);
      // A success ends the row: after two failures it sets the count to 0, and three new failures
      // are needed before the bond is removed.
      if (isConnected) Object.assign(peer, { connectState: ConnectState.Connected, failedConnects: 0 });
      else failConnect(transition, kind);
    }
    continueActions(transition);
  };

const onConnectionLost =
  (name: PeerName): ConnectionEvent =>
  (transition, { address }) => {
    const kind = kindOf(name);
    const peer = transition.peerOf(kind);
    transition.changed.add(name);
    if (name === 'dravik') Object.assign(peer, unknownBox);
    // Without an address, only the values of the box are reset; the connect state stays as it is.
    if (!address) return;
    transition.logPeer(kind, '_onBtResult', `${kind.label} connection lost`, [['device', address]]);
    if (!peer.isActivated) return;
    transition.logPeer(kind, `_onGotConnectionTo${kind.id}Lost`, `lost connection to ${kind.label}`, [
      ['address', address],
    ]);
    transition.searchAgain(kind);
    // A lost connection is no failed attempt, so it clears the count instead of raising it.
    peer.failedConnects = 0;
    // Lets the next first query try the box without a search. `startWithBonded` reads this flag
    // and clears it.
    if (name === 'dravik') transition.state.peers.dravik.isFastConnectEnabled = true;
  };

/**
 * Each key is the name of an event in `advance`, and the parameters after `transition` are its
 * details.
 */
export const accessEvents = {
  /** Starts the access to a device: from now on, the app searches for the device and connects with it. */
  startAccess<Name extends PeerName>(transition: Transition, name: Name, param: Peers[Name]['param']): void {
    const kind = kindOf(name);
    transition.searchAgain(kind);
    // `param` holds what to look for; the name and address beside it hold what was found, so they
    // start empty.
    Object.assign(transition.peerOf(kind), { param, isActivated: true, deviceName: '', deviceAddress: '' });
    if (name === 'dravik') transition.state.peers.dravik.isFastConnectEnabled = true;
    if (kind.onStart) transition.call(...kind.onStart);
    transition.changed.add(name);
    transition.logPeer(kind, kind.startFunction, `starting ${kind.label} access`, [
      ['name', param.deviceName],
      ['address', param.deviceAddress],
    ]);
    transition.turnOnSoon();
  },

  stopAccess(transition: Transition, name: PeerName): void {
    const kind = kindOf(name);
    const peer = transition.peerOf(kind);
    if (!peer.isActivated) return;
    // The states are ordered, so this covers Connecting (40) and Connected (50). Up to Ready (30)
    // there is no connection to end.
    if (peer.connectState >= ConnectState.Connecting) transition.call(...kind.disconnect);
    transition.searchAgain(kind);
    // Once `isActivated` is false, late results for this device no longer change its connect
    // state.
    Object.assign(peer, { isActivated: false, deviceName: '', deviceAddress: '', failedConnects: 0 });
    if (name === 'dravik') transition.state.peers.dravik.isFastConnectEnabled = false;
    if (kind.onStop) transition.call(...kind.onStop);
    transition.changed.add(name);
    transition.logPeer(kind, `stop${kind.id}Access`, `stopped ${kind.label} access`);
  },

  dravikConnectResult: onConnectResult('dravik'),
  pelluxCarboxConnectResult: onConnectResult('pelluxCarbox'),
  headsetConnectResult: onConnectResult('headset'),
  dravikConnectionLost: onConnectionLost('dravik'),
  pelluxCarboxConnectionLost: onConnectionLost('pelluxCarbox'),
  headsetConnectionLost: onConnectionLost('headset'),

  // The ids and the channels are taken over separately, so a record with channels alone keeps the
  // known ids. The ids count only as a pair.
  dravikInfo(transition: Transition, { hwid, swversion, channels }: OpaqueRecord): void {
    const { dravik } = transition.state.peers;
    if (hwid != null && swversion != null) {
      transition.logPeer(kindOf('dravik'), '_onBtResult', 'Dravik ids', [
        ['HW id', hwid],
        ['SW version ', swversion],
      ]);
      Object.assign(dravik, { hardwareId: hwid, softwareVersion: swversion });
    }
    // Data received before the new channels no longer counts as current; the next `boxData` sets
    // the flag again.
    if (channels != null) Object.assign(dravik, { availableChannels: channels, isEisDataCurrent: false });
    transition.changed.add('dravik');
  },

  /** Called when the box has sent data of the vehicle. */
  boxData(transition: Transition): void {
    const { dravik } = transition.state.peers;
    // Has to be read before the flag is set below. Only the step from outdated to current is a
    // change; further data just moves the time.
    if (!dravik.isEisDataCurrent) transition.changed.add('dravik');
    Object.assign(dravik, { lastEisDataTime: transition.now, isEisDataCurrent: true });
  },

  pelluxCarboxReceived(transition: Transition, { data, timestamp }: OpaqueRecord): void {
    if (typeof timestamp !== 'number') return;
    const { pelluxCarbox } = transition.state.peers;
    // This is -1 until data has arrived, so the first record is not reported. With 500 here,
    // another 500 passes and 499 is logged.
    const last = pelluxCarbox.lastDataTimestamp;
    if (last >= 0 && timestamp < last)
      transition.records.push({
        level: ReportingLevel.CRITICAL,
        tags: ['bluetooth', 'pellux'],
        functionName: '_onBtResult',
        text: 'Received data from Pellux Carbox with unexpected timestamp',
        values: [
          ['pelluxDataTimestamp', timestamp],
          ['pelluxLastReceivedDataTimestamp', last],
          ['encodedRxData', data],
        ],
      });
    // Stored even if it went back, so one jump is reported once: after 500 and 100, a 101 is
    // compared with 100.
    pelluxCarbox.lastDataTimestamp = timestamp;
  },

  headsetConnectionState(transition: Transition, { address, name, connected, audio }: OpaqueRecord): void {
    // A `name` of null drops the record, while a missing one is accepted and becomes an empty
    // text.
    if (!address || name === null) return;
    transition.state.peers.headset.active = {
      deviceName: String(name ?? ''),
      deviceAddress: String(address),
      connectionState: Number(connected ?? -1),
      audioConnectionState: Number(audio ?? -1),
    };
    transition.changed.add('headset');
  },
};
