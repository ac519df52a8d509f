/*
 * Chooses the device that is paired or connected next, and handles the outcome of pairings and the
 * loss of bonds. `startNextAction` collects the possible actions in the order of `peerKinds`, with
 * the generic device last, runs the first and notes in `hasMoreActions` whether others wait.
 * `continueActions` picks up from there when an attempt has ended. An action starts only while
 * `state.work` is `Work.None`, so a pairing has to be ended before the next action can start.
 */
import { type PeerKind, peerKinds } from './peerKinds';
import { ConnectState } from './peers';
import { Work } from './state';
import type { Transition } from './transition';

/**
 * Returns the action without running it, so that `startNextAction` can see how many devices are
 * ready before anything changes.
 */
function getActionFor(transition: Transition, kind: PeerKind): (() => void) | undefined {
  const peer = transition.peerOf(kind);
  const { deviceAddress, param } = peer;
  if (!peer.isActivated) return undefined;
  if (peer.connectState === ConnectState.Bonded) return () => transition.connect(kind);
  if (peer.connectState !== ConnectState.Found) return undefined;
  // A box without a PIN goes straight from Found to connecting, and `connectModeOf` then yields 1.
  if (!param.pairingPin && !kind.isAlwaysPaired) return () => transition.connect(kind);
  return () => {
    transition.logPeer(kind, '_onGetBondedDevicesSucceeded', kind.pairingText, [['address', deviceAddress]]);
    transition.startPairing(deviceAddress, param.pairingPin);
    // `giveUpPairing` and `onPairingRefused` pick out the affected devices by this state.
    peer.connectState = ConnectState.Pairing;
  };
}

/**
 * The generic device has no peer and no connect state: it is a candidate for as long as
 * `state.generic` is set.
 */
function getGenericAction(transition: Transition): (() => void) | undefined {
  const { generic } = transition.state;
  if (!generic) return undefined;
  return () => {
    const text = 'start pairing with generic device';
    transition.log('_onGetBondedDevicesSucceeded', text, [['address', generic.address]]);
    transition.startPairing(generic.address, generic.pin);
  };
}

/** Pairs or connects the first device that is ready for it. The other devices wait until this attempt has ended. */
export function startNextAction(transition: Transition): void {
  const { state } = transition;
  state.hasMoreActions = false;
  if (state.work !== Work.None) return;
  // If the activated Dravik is Bonded and the activated headset is Found, Dravik is connected and
  // `hasMoreActions` becomes true for the headset.
  const actions = [...peerKinds.map((kind) => getActionFor(transition, kind)), getGenericAction(transition)];
  const [first, ...others] = actions.filter((action) => action !== undefined);
  first?.();
  state.hasMoreActions = others.length > 0;
}

/**
 * The actions are worked out anew, so a waiting device whose state has changed meanwhile may drop
 * out.
 */
export function continueActions(transition: Transition): void {
  if (transition.state.hasMoreActions) startNextAction(transition);
}

/** Ends the pairing. The device has to be found again before the next attempt. */
export function giveUpPairing(transition: Transition, genericError: string): void {
  const { state } = transition;
  const { pairingDevice } = state;
  if (pairingDevice) transition.call('stopPairingWithDevice', pairingDevice);
  transition.searchAgainAt(ConnectState.Pairing);
  // Without a generic device the left side is undefined, which does not equal an address or the
  // empty text.
  if (state.generic?.address === pairingDevice) transition.endGeneric(genericError);
  endPairing(transition);
}

function endPairing({ state }: Transition): void {
  state.pairingDevice = '';
  state.work = Work.None;
}

export const pairingEvents = {
  pairWithGeneric(transition: Transition, address: string, pin: string): void {
    const { state } = transition;
    state.generic = { address, pin };
    // During other work the request just stays in `state.generic`, where `getGenericAction` finds
    // it later. A second request replaces the first.
    if (state.work === Work.None || state.work === Work.Search) transition.startQuery(Work.PairingQuery);
  },

  pairingResult(transition: Transition, { address, result }: { address?: unknown; result?: unknown }): void {
    const { state } = transition;
    // Drops results that come after the pairing was given up, when the work is no longer Pairing.
    if (state.work !== Work.Pairing || !address || result == null) return;
    const device = ['device', state.pairingDevice] as const;
    if (result !== 1) {
      transition.log('_onGotPairingResult', 'pairing failed', [device]);
      giveUpPairing(transition, 'Generic pairing failed');
      // Has to follow `giveUpPairing`, which sets the work to None; before that, no action would
      // start.
      continueActions(transition);
      return;
    }
    transition.log('_onGotPairingResult', 'pairing successful', [device]);
    state.failures.pairingTimeout = 0;
    endPairing(transition);
    for (const kind of peerKinds) {
      const { isActivated, connectState, deviceAddress } = transition.peerOf(kind);
      // Leaves out devices that are connecting (40) or connected (50) already.
      if (isActivated && connectState < ConnectState.Connecting && deviceAddress === address)
        transition.connect(kind);
    }
    if (state.generic?.address === address) transition.endGeneric();
  },

  deviceBondLost(transition: Transition, { address }: { address?: unknown }): void {
    if (!address) return;
    transition.log('_onGotBondLostSignal', 'lost bond with device', [['device', address]]);
    for (const kind of peerKinds) {
      const peer = transition.peerOf(kind);
      if (peer.deviceAddress !== address) continue;
      transition.logPeer(kind, '_onGotBondLostSignal', `lost bond with ${kind.label}`, [['device', address]]);
      // For a device that is not activated, the lost bond is only logged.
      if (!peer.isActivated) continue;
      if (kind.name === 'dravik') transition.state.peers.dravik.isFastConnectEnabled = false;
      // The headset loses its connection with the bond. A box at Connected (50) keeps it, but at
      // Connecting (40) its attempt is over.
      const isOver = kind.endsWithBond || peer.connectState < ConnectState.Connected;
      if (peer.connectState <= ConnectState.Searching || !isOver) continue;
      transition.searchAgain(kind);
      Object.assign(peer, { deviceName: '', deviceAddress: '', failedConnects: 0 });
    }
  },
};

export function onPairingStarted({ state }: Transition): void {
  state.failures.pairingStart = 0;
}

export function onPairingRefused(transition: Transition): void {
  const { state } = transition;
  if (state.work !== Work.Pairing) return;
  const { pairingDevice } = state;
  // Logs before `giveUpPairing`, which takes the devices out of the Pairing state.
  for (const kind of transition.kindsAt(ConnectState.Pairing))
    transition.logPeer(kind, '_onStartPairingWithDeviceFailed', `pairing with ${kind.label} failed`, [
      ['device', pairingDevice],
    ]);
  giveUpPairing(transition, 'Generic pairing start failed');
  state.failures.pairingStart++;
  if (transition.isTooMany(state.failures.pairingStart, 5, 10))
    transition.resetAdapter('_onStartPairingWithDeviceFailed');
  else continueActions(transition);
}
