import { type PeerKind, peerKinds } from './peerKinds';
import { ConnectState } from './peers';
import { Work } from './state';
import type { Turn } from './turn';

function getActionFor(turn: Turn, kind: PeerKind): (() => void) | undefined {
  const peer = turn.peerOf(kind);
  const { deviceAddress, param } = peer;
  if (!peer.isActivated) return undefined;
  if (peer.connectState === ConnectState.Bonded) return () => turn.connect(kind);
  if (peer.connectState !== ConnectState.Found) return undefined;
  if (!param.pairingPin && !kind.isAlwaysPaired) return () => turn.connect(kind);
  return () => {
    turn.logPeer(kind, '_onGetBondedDevicesSucceeded', kind.pairingText, [['address', deviceAddress]]);
    turn.startPairing(deviceAddress, param.pairingPin);
    peer.connectState = ConnectState.Pairing;
  };
}

function getGenericAction(turn: Turn): (() => void) | undefined {
  const { generic } = turn.state;
  if (!generic) return undefined;
  return () => {
    const text = 'start pairing with generic device';
    turn.log('_onGetBondedDevicesSucceeded', text, [['address', generic.address]]);
    turn.startPairing(generic.address, generic.pin);
  };
}

/** Pairs or connects the first device that is ready for it. The others wait until that has ended. */
export function startNextAction(turn: Turn): void {
  const { state } = turn;
  state.hasMoreActions = false;
  if (state.work !== Work.None) return;
  const actions = [...peerKinds.map((kind) => getActionFor(turn, kind)), getGenericAction(turn)];
  const [first, ...others] = actions.filter((action) => action !== undefined);
  first?.();
  state.hasMoreActions = others.length > 0;
}

export function continueActions(turn: Turn): void {
  if (turn.state.hasMoreActions) startNextAction(turn);
}

/** Ends the pairing. The device has to be found again before the next attempt. */
export function giveUpPairing(turn: Turn, genericError: string): void {
  const { state } = turn;
  const { pairingDevice } = state;
  if (pairingDevice) turn.call('stopPairingWithDevice', pairingDevice);
  turn.searchAgainAt(ConnectState.Pairing);
  if (state.generic?.address === pairingDevice) turn.endGeneric(genericError);
  endPairing(turn);
}

function endPairing({ state }: Turn): void {
  state.pairingDevice = '';
  state.work = Work.None;
}

export const pairingEvents = {
  pairWithGeneric(turn: Turn, address: string, pin: string): void {
    const { state } = turn;
    state.generic = { address, pin };
    if (state.work === Work.None || state.work === Work.Search) turn.startQuery(Work.PairingQuery);
  },

  pairingResult(turn: Turn, { address, result }: { address?: unknown; result?: unknown }): void {
    const { state } = turn;
    if (state.work !== Work.Pairing || !address || result == null) return;
    const device = ['device', state.pairingDevice] as const;
    if (result !== 1) {
      turn.log('_onGotPairingResult', 'pairing failed', [device]);
      giveUpPairing(turn, 'Generic pairing failed');
      continueActions(turn);
      return;
    }
    turn.log('_onGotPairingResult', 'pairing successful', [device]);
    state.failures.pairingTimeout = 0;
    endPairing(turn);
    for (const kind of peerKinds) {
      const { isActivated, connectState, deviceAddress } = turn.peerOf(kind);
      if (isActivated && connectState < ConnectState.Connecting && deviceAddress === address)
        turn.connect(kind);
    }
    if (state.generic?.address === address) turn.endGeneric();
  },

  deviceBondLost(turn: Turn, { address }: { address?: unknown }): void {
    if (!address) return;
    turn.log('_onGotBondLostSignal', 'lost bond with device', [['device', address]]);
    for (const kind of peerKinds) {
      const peer = turn.peerOf(kind);
      if (peer.deviceAddress !== address) continue;
      turn.logPeer(kind, '_onGotBondLostSignal', `lost bond with ${kind.label}`, [['device', address]]);
      if (!peer.isActivated) continue;
      if (kind.name === 'dravik') turn.state.peers.dravik.isFastConnectEnabled = false;
      const isOver = kind.endsWithBond || peer.connectState < ConnectState.Connected;
      if (peer.connectState <= ConnectState.Searching || !isOver) continue;
      turn.searchAgain(kind);
      Object.assign(peer, { deviceName: '', deviceAddress: '', failedConnects: 0 });
    }
  },
};

export function onPairingStarted({ state }: Turn): void {
  state.failures.pairingStart = 0;
}

export function onPairingRefused(turn: Turn): void {
  const { state } = turn;
  if (state.work !== Work.Pairing) return;
  const { pairingDevice } = state;
  for (const kind of turn.kindsAt(ConnectState.Pairing))
    turn.logPeer(kind, '_onStartPairingWithDeviceFailed', `pairing with ${kind.label} failed`, [
      ['device', pairingDevice],
    ]);
  giveUpPairing(turn, 'Generic pairing start failed');
  state.failures.pairingStart++;
  if (turn.isTooMany(state.failures.pairingStart, 5, 10))
    turn.resetAdapter('_onStartPairingWithDeviceFailed');
  else continueActions(turn);
}
