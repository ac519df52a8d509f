import type { BluetoothAdapterState } from '../../../platform/plugins';
import { onConnectRefused } from './access';
import { continueActions, giveUpPairing } from './pairing';
import { peerKinds } from './peerKinds';
import { ConnectState, PowerState, powerStateToText } from './peers';
import { noFailures, Work } from './state';
import { LONG_SEARCH, type Turn } from './turn';

/** After this time without a result, an attempt to connect has failed. */
const LONGEST_CONNECT = LONG_SEARCH;
/** Ticks until the app tries again to switch the adapter on. */
const TICKS_BETWEEN_SWITCHES = 12;
/** Data are too old after twice their interval, so the box may miss one record. */
const MILLISECONDS_PER_RATE = 2000;

function endSilentConnects(turn: Turn): void {
  for (const kind of turn.kindsAt(ConnectState.Connecting))
    if (turn.now - turn.peerOf(kind).connectingSince >= LONGEST_CONNECT)
      onConnectRefused(turn, kind.name, 'no result');
}

/** Searches again for devices that wait although nothing is going on: otherwise they would wait for ever. */
function releaseWaiting(turn: Turn): void {
  const { state } = turn;
  if (state.work !== Work.None || turn.kindsAt(ConnectState.Connecting).length > 0) return;
  turn.searchAgainAt(ConnectState.Found, ConnectState.Pairing, ConnectState.Bonded, ConnectState.Ready);
  state.hasMoreActions = false;
}

function endOverdueWork(turn: Turn): void {
  const { state } = turn;
  const { work, failures, pairingDevice } = state;
  const log = (text: string, ...values: [string, unknown][]) => turn.log('_onPeriodicTick', text, values);
  if (work === Work.None || turn.now - state.workSince < state.patience) return;
  if (work === Work.FirstQuery) {
    log('extra query for bonded devices timed out');
    turn.startSearch();
  } else if (work === Work.PairingQuery) {
    log('query for bonded devices timed out');
    state.work = Work.None;
    turn.searchAgainAt(ConnectState.Found);
  } else if (work === Work.Pairing) {
    log('pairing with device timed out', ['device', pairingDevice]);
    giveUpPairing(turn, 'Generic pairing timed out');
    if (turn.isTooMany(++failures.pairingTimeout, 3, 8)) turn.resetAdapter('_onPeriodicTick');
    else continueActions(turn);
  } else {
    turn.call('stopSearch');
    state.work = Work.None;
    turn.searchAgainAt(ConnectState.Found);
    log('device search timed out', ['time out counter', ++failures.searchTimeout]);
    if (turn.isTooMany(failures.searchTimeout, 3, 8)) turn.resetAdapter('_onPeriodicTick');
  }
}

function switchOnWhenDue(turn: Turn): void {
  const { state } = turn;
  if (state.ticksUntilOn === 0 || --state.ticksUntilOn > 0) return;
  turn.log('_onPeriodicTick', 'turning adapter on (again)', [['powerstate', powerStateToText(state.power)]]);
  turn.call('setAdapterEnabled', true);
  state.ticksUntilOn = TICKS_BETWEEN_SWITCHES;
}

function checkAgeOfBoxData(turn: Turn): void {
  const { dravik } = turn.state.peers;
  if (!dravik.isActivated || !dravik.isEisDataCurrent) return;
  const age = turn.now - dravik.lastEisDataTime;
  const maximum = MILLISECONDS_PER_RATE * dravik.param.eisChannelRate;
  if (age <= maximum) return;
  dravik.isEisDataCurrent = false;
  const values = [['age', age] as const, ['maximum', maximum] as const];
  turn.log('_onPeriodicTick', 'EIS data too old', values, ['dravik']);
  turn.changed.add('dravik');
}

/** Ends all work and all connections, because the adapter is off. */
function endEverything(turn: Turn): void {
  const { state } = turn;
  const { work, pairingDevice, peers } = state;
  if (work === Work.Search || work === Work.FruitfulSearch) turn.call('stopSearch');
  if (work === Work.Pairing) turn.call('stopPairingWithDevice', pairingDevice);
  Object.assign(state, { work: Work.None, failures: { ...noFailures }, pairingDevice: '' });
  for (const kind of peerKinds) {
    const peer = turn.peerOf(kind);
    if (peer.connectState > ConnectState.Searching) turn.searchAgain(kind);
    Object.assign(peer, { deviceAddress: '', failedConnects: 0 });
  }
  peers.headset.active = { ...peers.headset.active, deviceAddress: '' };
  turn.endGeneric('Adapter was turned off');
}

function followPower(turn: Turn, previous: PowerState, current: PowerState): void {
  const { state } = turn;
  const isFirst = state.power === PowerState.Unknown;
  if (isFirst || previous !== current) {
    turn.log('_onAdapterStateChanged', 'adapter state changed', [
      ['before', powerStateToText(previous)],
      ['now ', powerStateToText(current)],
    ]);
    turn.hasPowerChanged = true;
  }
  const isNeeded = state.isListing || peerKinds.some((kind) => turn.peerOf(kind).isActivated);
  if (isFirst && state.isSearchAllowed && isNeeded) turn.call('setAdapterEnabled', true);
  state.power = current;
  state.hasMoreActions = false;
  for (const { name } of peerKinds) turn.changed.add(name);
  if (current !== PowerState.On) {
    endEverything(turn);
    return;
  }
  state.ticksUntilOn = 0;
  if (turn.isSearchWanted() && state.work === Work.None) turn.startSearch();
}

export const supervisionEvents = {
  tick(turn: Turn): void {
    if (turn.isSearchWanted()) {
      const { state } = turn;
      endSilentConnects(turn);
      releaseWaiting(turn);
      if (state.work !== Work.None) endOverdueWork(turn);
      else if (!state.hasMoreActions && state.power === PowerState.On) turn.startQuery(Work.FirstQuery);
      switchOnWhenDue(turn);
    }
    checkAgeOfBoxData(turn);
  },

  adapterState(turn: Turn, change: BluetoothAdapterState): void {
    const { address, previous, current, previousScanMode, currentScanMode } = change;
    if (address) turn.state.ownAddress = address;
    if (previous != null && current != null) followPower(turn, previous, current);
    if (previousScanMode == null || currentScanMode == null || previousScanMode === currentScanMode) return;
    turn.state.scanMode = currentScanMode;
    turn.hasScanModeChanged = true;
  },

  /** Sets whether the app may search for devices by itself. */
  allowSearch({ state }: Turn, isAllowed: boolean): void {
    state.isSearchAllowed = isAllowed;
  },

  listDevices(turn: Turn, isListing: boolean): void {
    turn.state.isListing = isListing;
    if (isListing) turn.turnOnSoon();
  },
};
