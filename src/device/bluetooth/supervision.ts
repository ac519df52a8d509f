import type { BluetoothAdapterState } from '../../../platform/plugins';
import { onConnectRefused } from './access';
import { continueActions, giveUpPairing } from './pairing';
import { peerKinds } from './peerKinds';
import { ConnectState, PowerState, powerStateToText } from './peers';
import { noFailures, Work } from './state';
import { LONG_SEARCH, type Transition } from './transition';

/** After this time without a result, an attempt to connect has failed. */
const CONNECT_TIMEOUT = LONG_SEARCH;
/** Ticks until the app tries again to switch the adapter on. */
const TICKS_BETWEEN_SWITCHES = 12;
/**
 * The box sends a record every `eisChannelRate` seconds. Multiplied by this constant, that is the greatest age of the
 * last record in milliseconds: twice the interval, so that one record may be missing.
 */
const MILLISECONDS_PER_RATE = 2000;

function endSilentConnects(transition: Transition): void {
  for (const kind of transition.kindsAt(ConnectState.Connecting))
    if (transition.now - transition.peerOf(kind).connectingSince >= CONNECT_TIMEOUT)
      onConnectRefused(transition, kind.name, 'no result');
}

/**
 * Searches again for devices that wait to be paired or connected although the adapter has nothing to do. Otherwise,
 * they would wait for ever.
 */
function releaseWaiting(transition: Transition): void {
  const { state } = transition;
  if (state.work !== Work.None || transition.kindsAt(ConnectState.Connecting).length > 0) return;
  transition.searchAgainAt(ConnectState.Found, ConnectState.Pairing, ConnectState.Bonded, ConnectState.Ready);
  state.hasMoreActions = false;
}

function endOverdueWork(transition: Transition): void {
  const { state } = transition;
  const { work, failures, pairingDevice } = state;
  const log = (text: string, ...values: [string, unknown][]) =>
    transition.log('_onPeriodicTick', text, values);
  if (work === Work.None || transition.now - state.workSince < state.timeout) return;
  if (work === Work.FirstQuery) {
    log('extra query for bonded devices timed out');
    transition.startSearch();
  } else if (work === Work.PairingQuery) {
    log('query for bonded devices timed out');
    state.work = Work.None;
    transition.searchAgainAt(ConnectState.Found);
  } else if (work === Work.Pairing) {
    log('pairing with device timed out', ['device', pairingDevice]);
    giveUpPairing(transition, 'Generic pairing timed out');
    if (transition.isTooMany(++failures.pairingTimeout, 3, 8)) transition.resetAdapter('_onPeriodicTick');
    else continueActions(transition);
  } else {
    transition.call('stopSearch');
    state.work = Work.None;
    transition.searchAgainAt(ConnectState.Found);
    log('device search timed out', ['time out counter', ++failures.searchTimeout]);
    if (transition.isTooMany(failures.searchTimeout, 3, 8)) transition.resetAdapter('_onPeriodicTick');
  }
}

function switchOnWhenDue(transition: Transition): void {
  const { state } = transition;
  if (state.ticksUntilOn === 0 || --state.ticksUntilOn > 0) return;
  transition.log('_onPeriodicTick', 'turning adapter on (again)', [
    ['powerstate', powerStateToText(state.power)],
  ]);
  transition.call('setAdapterEnabled', true);
  state.ticksUntilOn = TICKS_BETWEEN_SWITCHES;
}

function checkAgeOfBoxData(transition: Transition): void {
  const { dravik } = transition.state.peers;
  if (!dravik.isActivated || !dravik.isEisDataCurrent) return;
  const age = transition.now - dravik.lastEisDataTime;
  const maximum = MILLISECONDS_PER_RATE * dravik.param.eisChannelRate;
  if (age <= maximum) return;
  dravik.isEisDataCurrent = false;
  const values = [['age', age] as const, ['maximum', maximum] as const];
  transition.log('_onPeriodicTick', 'EIS data too old', values, ['dravik']);
  transition.changed.add('dravik');
}

/** Ends all work and all connections, because the adapter is off. */
function endEverything(transition: Transition): void {
  const { state } = transition;
  const { work, pairingDevice, peers } = state;
  if (work === Work.Search || work === Work.SuccessfulSearch) transition.call('stopSearch');
  if (work === Work.Pairing) transition.call('stopPairingWithDevice', pairingDevice);
  Object.assign(state, { work: Work.None, failures: { ...noFailures }, pairingDevice: '' });
  for (const kind of peerKinds) {
    const peer = transition.peerOf(kind);
    if (peer.connectState > ConnectState.Searching) transition.searchAgain(kind);
    Object.assign(peer, { deviceAddress: '', failedConnects: 0 });
  }
  peers.headset.active = { ...peers.headset.active, deviceAddress: '' };
  transition.endGeneric('Adapter was turned off');
}

function followPower(transition: Transition, previous: PowerState, current: PowerState): void {
  const { state } = transition;
  const isFirst = state.power === PowerState.Unknown;
  if (isFirst || previous !== current) {
    transition.log('_onAdapterStateChanged', 'adapter state changed', [
      ['before', powerStateToText(previous)],
      ['now ', powerStateToText(current)],
    ]);
    transition.hasPowerChanged = true;
  }
  const isNeeded = state.isListing || peerKinds.some((kind) => transition.peerOf(kind).isActivated);
  if (isFirst && state.isSearchAllowed && isNeeded) transition.call('setAdapterEnabled', true);
  state.power = current;
  state.hasMoreActions = false;
  for (const { name } of peerKinds) transition.changed.add(name);
  if (current !== PowerState.On) {
    endEverything(transition);
    return;
  }
  state.ticksUntilOn = 0;
  if (transition.isSearchWanted() && state.work === Work.None) transition.startSearch();
}

export const supervisionEvents = {
  tick(transition: Transition): void {
    if (transition.isSearchWanted()) {
      const { state } = transition;
      endSilentConnects(transition);
      releaseWaiting(transition);
      if (state.work !== Work.None) endOverdueWork(transition);
      else if (!state.hasMoreActions && state.power === PowerState.On) transition.startQuery(Work.FirstQuery);
      switchOnWhenDue(transition);
    }
    checkAgeOfBoxData(transition);
  },

  adapterState(transition: Transition, change: BluetoothAdapterState): void {
    const { address, previous, current, previousScanMode, currentScanMode } = change;
    if (address) transition.state.ownAddress = address;
    if (previous != null && current != null) followPower(transition, previous, current);
    if (previousScanMode == null || currentScanMode == null || previousScanMode === currentScanMode) return;
    transition.state.scanMode = currentScanMode;
    transition.hasScanModeChanged = true;
  },

  /** Sets whether the app may search for devices by itself. */
  allowSearch({ state }: Transition, isAllowed: boolean): void {
    state.isSearchAllowed = isAllowed;
  },

  listDevices(transition: Transition, isListing: boolean): void {
    transition.state.isListing = isListing;
    if (isListing) transition.turnOnSoon();
  },
};
