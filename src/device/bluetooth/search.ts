import type { PassedOn } from '../../../platform/plugins';
import { startNextAction } from './pairing';
import { ConnectState, type Peer } from './peers';
import { Work } from './state';
import { type FoundDevice, LONG_SEARCH, type Turn } from './turn';

/** Whether this is the wanted device, by its address or the beginning of its name. */
function matches({ param }: Peer, { address, name }: FoundDevice): boolean {
  const { deviceAddress, deviceName } = param;
  if (deviceAddress && deviceAddress === address) return true;
  return !!deviceName && name.toLowerCase().startsWith(deviceName.toLowerCase());
}

const isSearching = ({ state }: Turn): boolean =>
  state.work === Work.Search || state.work === Work.FruitfulSearch;

const readDevices = (devices: readonly PassedOn[]): FoundDevice[] =>
  devices.map(({ address, name, rssi }) => ({
    address: String(address ?? ''),
    name: String(name ?? ''),
    ...(rssi != null && { rssi: rssi as string | number }),
  }));

const takeOver = (peer: Peer, { address, name }: FoundDevice, connectState: ConnectState) =>
  Object.assign(peer, { deviceAddress: address, deviceName: name, connectState });

export const searchEvents = {
  searchStarted(turn: Turn): void {
    turn.logDetail('_onSearchStarted', 'device search started');
    if (isSearching(turn)) turn.state.patience = LONG_SEARCH;
  },

  foundDevice(turn: Turn, record: PassedOn): void {
    if (!record.address) return;
    const [device] = readDevices([record]) as [FoundDevice];
    const { address, name } = device;
    const { state } = turn;
    turn.logDetail('_onFoundRemoteDevice', 'found device', [
      ['address', address],
      ['name', name],
    ]);
    for (const kind of turn.kindsAt(ConnectState.Searching, ConnectState.Bonded)) {
      const peer = turn.peerOf(kind);
      if (peer.connectState === ConnectState.Bonded) {
        if (peer.deviceAddress === address) takeOver(peer, device, ConnectState.Ready);
      } else if (name && matches(peer, device)) {
        takeOver(peer, device, ConnectState.Found);
        state.work = Work.FruitfulSearch;
      }
    }
    if (state.generic?.address === address) state.work = Work.FruitfulSearch;
  },

  searchCancelled(turn: Turn): void {
    if (!isSearching(turn)) return;
    turn.log('_onSearchCancelled', 'search cancelled');
    turn.state.work = Work.None;
    turn.searchAgainAt(ConnectState.Found);
  },

  searchFinished(turn: Turn): void {
    if (!isSearching(turn)) return;
    const { state } = turn;
    Object.assign(state.failures, { searchStart: 0, searchTimeout: 0 });
    // The adapter works, so it does not have to be switched on.
    state.ticksUntilOn = 0;
    turn.logDetail('_onSearchFinished', 'device search finished');
    turn.call('getFoundDevices');
    if (state.work === Work.FruitfulSearch) {
      turn.startQuery(Work.PairingQuery);
      return;
    }
    const [ready] = turn.kindsAt(ConnectState.Ready);
    if (ready) turn.connect(ready);
    turn.endGeneric('Generic pairing device was not found');
    state.work = Work.None;
  },
};

export function onSearchRefused(turn: Turn, error: unknown): void {
  const { state } = turn;
  if (state.work !== Work.Search) return;
  state.work = Work.None;
  const counter = ++state.failures.searchStart;
  turn.log('_onStartSearchFailed', 'device search start failed', [
    ['counter', counter],
    ['error', error],
  ]);
  // The errors [1] and [2] mean that the adapter is busy, not that it is broken.
  if (/^\[[12]\]/.test((error as Error | undefined)?.message ?? '')) return;
  if (turn.isTooMany(counter, 5, 10))
    turn.resetAdapter('_onStartSearchFailed', { searchStart: 0, searchTimeout: 0 });
}

/** Called with the devices of the last search. */
export function onFoundDevices(turn: Turn, answer: PassedOn[] | undefined): void {
  if (!turn.state.isListing || !answer) return;
  const functionName = '_onGetRecentlyFoundDevicesSucceeded';
  const devices = readDevices(answer);
  turn.logDetail(functionName, 'last device search info', [['number', devices.length]]);
  for (const { address, name } of devices)
    turn.logDetail(functionName, 'last search found device', [
      ['address', address],
      ['name', name],
    ]);
  turn.found = devices;
}

export function onBondedDevices(turn: Turn, answer: PassedOn[] | undefined): void {
  const { work } = turn.state;
  const devices = answer && readDevices(answer);
  const functionName = '_onGetBondedDevicesSucceeded';
  if (work !== Work.PairingQuery && work !== Work.FirstQuery) {
    turn.logDetail(functionName, 'getBondedDevices succeeded');
    return;
  }
  if (devices) {
    const step = work === Work.FirstQuery ? ' (1st step query)' : '';
    turn.logDetail(functionName, `bonded devices found${step}`, [['number', devices.length]]);
    for (const [index, { address, name }] of devices.entries())
      turn.logDetail(functionName, 'bonded device', [
        ['index', index],
        ['address', address],
        ['name', name],
      ]);
  }
  if (work === Work.PairingQuery) startWithFound(turn, devices ?? []);
  else startWithBonded(turn, devices);
}

function startWithFound(turn: Turn, bonded: FoundDevice[]): void {
  const { state } = turn;
  state.work = Work.None;
  const isBonded = (address: string) => bonded.some((device) => device.address === address);
  for (const kind of turn.kindsAt(ConnectState.Found)) {
    const peer = turn.peerOf(kind);
    if (isBonded(peer.deviceAddress)) peer.connectState = ConnectState.Bonded;
  }
  if (state.generic && isBonded(state.generic.address)) turn.endGeneric();
  startNextAction(turn);
}

/** Connects devices that are bonded already, and searches for the others. */
function startWithBonded(turn: Turn, bonded: FoundDevice[] | undefined): void {
  const { dravik, headset } = turn.state.peers;
  const candidates: [Peer, FoundDevice[]][] = [
    // Boxes of former vehicles may be bonded too, so only the first device is tried: the one that was bonded last.
    [dravik, dravik.isFastConnectEnabled ? (bonded ?? []).slice(0, 1) : []],
    [headset, bonded ?? []],
  ];
  dravik.isFastConnectEnabled = false;
  // Without an answer, the search starts after a timeout (`endOverdueWork`).
  if (!bonded) return;
  for (const [peer, devices] of candidates) {
    if (!peer.isActivated || peer.connectState !== ConnectState.Searching) continue;
    const device = devices.find((candidate) => matches(peer, candidate));
    if (device) takeOver(peer, device, ConnectState.Ready);
  }
  for (const kind of turn.kindsAt(ConnectState.Ready)) turn.connect(kind);
  turn.startSearch();
}

export function onBondedDevicesRefused(turn: Turn, error: unknown): void {
  const { state } = turn;
  turn.log('_onGetBondedDevicesFailed', 'getBondedDevices failed', [
    ['state', state.work],
    ['error', error],
  ]);
  if (state.work === Work.FirstQuery) turn.startSearch();
  if (state.work !== Work.PairingQuery) return;
  state.work = Work.None;
  turn.searchAgainAt(ConnectState.Found);
}
