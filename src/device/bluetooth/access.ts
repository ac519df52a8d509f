import type { PassedOn } from '../../../platform/plugins';
import { ReportingLevel } from '../logRecord';
import { continueActions } from './pairing';
import { kindOf, type PeerKind, type PeerName } from './peerKinds';
import { ConnectState, type Peers, unknownBox } from './peers';
import type { Turn } from './turn';

/**
 * After this many failed connections in a row, the bond may be damaged. It is removed, and the device is paired again.
 */
const MOST_FAILED_CONNECTS = 3;
const SUCCESS = 1;

function failConnect(turn: Turn, kind: PeerKind): void {
  const peer = turn.peerOf(kind);
  turn.searchAgain(kind);
  turn.changed.add(kind.name);
  if (!kind.losesBond || ++peer.failedConnects < MOST_FAILED_CONNECTS) return;
  peer.failedConnects = 0;
  turn.call('removeBond', peer.deviceAddress);
}

export function onConnectRefused(turn: Turn, name: PeerName, error: unknown): void {
  const kind = kindOf(name);
  if (turn.peerOf(kind).isActivated) {
    const text = `connect to ${kind.label} failed`;
    turn.logPeer(kind, `_onConnectTo${kind.id}Failed`, text, [['error', error]]);
    failConnect(turn, kind);
  }
  continueActions(turn);
}

/** Handles an event of a connection. */
type ConnectionEvent = (turn: Turn, record: PassedOn) => void;

const onConnectResult =
  (name: PeerName): ConnectionEvent =>
  (turn, { address, result }) => {
    const kind = kindOf(name);
    const peer = turn.peerOf(kind);
    turn.changed.add(name);
    if (name === 'dravik') Object.assign(peer, unknownBox);
    if (!address || result == null) return;
    turn.logPeer(kind, '_onBtResult', `${kind.label} connect result`, [
      ['device', address],
      ['result', result],
    ]);
    if (peer.isActivated) {
      const isConnected = result === SUCCESS;
      const text = isConnected ? 'successfully connected to' : 'failed to connect to';
      turn.logPeer(kind, `_onGotConnectTo${kind.id}Result`, `${text} ${kind.label}`, [
        ['address', address],
        ['name', peer.deviceName],
      ]);
      if (isConnected) Object.assign(peer, { connectState: ConnectState.Connected, failedConnects: 0 });
      else failConnect(turn, kind);
    }
    continueActions(turn);
  };

const onConnectionLost =
  (name: PeerName): ConnectionEvent =>
  (turn, { address }) => {
    const kind = kindOf(name);
    const peer = turn.peerOf(kind);
    turn.changed.add(name);
    if (name === 'dravik') Object.assign(peer, unknownBox);
    if (!address) return;
    turn.logPeer(kind, '_onBtResult', `${kind.label} connection lost`, [['device', address]]);
    if (!peer.isActivated) return;
    turn.logPeer(kind, `_onGotConnectionTo${kind.id}Lost`, `lost connection to ${kind.label}`, [
      ['address', address],
    ]);
    turn.searchAgain(kind);
    peer.failedConnects = 0;
    if (name === 'dravik') turn.state.peers.dravik.isFastConnectEnabled = true;
  };

export const accessEvents = {
  /** Starts the access to a device that has none yet. */
  startAccess<Name extends PeerName>(turn: Turn, name: Name, param: Peers[Name]['param']): void {
    const kind = kindOf(name);
    turn.searchAgain(kind);
    Object.assign(turn.peerOf(kind), { param, isActivated: true, deviceName: '', deviceAddress: '' });
    if (name === 'dravik') turn.state.peers.dravik.isFastConnectEnabled = true;
    if (kind.onStart) turn.call(...kind.onStart);
    turn.changed.add(name);
    turn.logPeer(kind, kind.startFunction, `starting ${kind.label} access`, [
      ['name', param.deviceName],
      ['address', param.deviceAddress],
    ]);
    turn.turnOnSoon();
  },

  stopAccess(turn: Turn, name: PeerName): void {
    const kind = kindOf(name);
    const peer = turn.peerOf(kind);
    if (!peer.isActivated) return;
    if (peer.connectState >= ConnectState.Connecting) turn.call(...kind.disconnect);
    turn.searchAgain(kind);
    Object.assign(peer, { isActivated: false, deviceName: '', deviceAddress: '', failedConnects: 0 });
    if (name === 'dravik') turn.state.peers.dravik.isFastConnectEnabled = false;
    if (kind.onStop) turn.call(...kind.onStop);
    turn.changed.add(name);
    turn.logPeer(kind, `stop${kind.id}Access`, `stopped ${kind.label} access`);
  },

  dravikConnectResult: onConnectResult('dravik'),
  pelluxCarboxConnectResult: onConnectResult('pelluxCarbox'),
  headsetConnectResult: onConnectResult('headset'),
  dravikConnectionLost: onConnectionLost('dravik'),
  pelluxCarboxConnectionLost: onConnectionLost('pelluxCarbox'),
  headsetConnectionLost: onConnectionLost('headset'),

  dravikInfo(turn: Turn, { hwid, swversion, channels }: PassedOn): void {
    const { dravik } = turn.state.peers;
    if (hwid != null && swversion != null) {
      turn.logPeer(kindOf('dravik'), '_onBtResult', 'Dravik ids', [
        ['HW id', hwid],
        ['SW version ', swversion],
      ]);
      Object.assign(dravik, { hardwareId: hwid, softwareVersion: swversion });
    }
    if (channels != null) Object.assign(dravik, { availableChannels: channels, isEisDataCurrent: false });
    turn.changed.add('dravik');
  },

  /** Called when the box has sent data of the vehicle. */
  boxData(turn: Turn): void {
    const { dravik } = turn.state.peers;
    if (!dravik.isEisDataCurrent) turn.changed.add('dravik');
    Object.assign(dravik, { lastEisDataTime: turn.now, isEisDataCurrent: true });
  },

  pelluxCarboxReceived(turn: Turn, { data, timestamp }: PassedOn): void {
    if (typeof timestamp !== 'number') return;
    const { pelluxCarbox } = turn.state.peers;
    const last = pelluxCarbox.lastDataTimestamp;
    if (last >= 0 && timestamp < last)
      turn.records.push({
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
    pelluxCarbox.lastDataTimestamp = timestamp;
  },

  headsetConnectionState(turn: Turn, { address, name, connected, audio }: PassedOn): void {
    if (!address || name === null) return;
    turn.state.peers.headset.active = {
      deviceName: String(name ?? ''),
      deviceAddress: String(address),
      connectionState: Number(connected ?? -1),
      audioConnectionState: Number(audio ?? -1),
    };
    turn.changed.add('headset');
  },
};
