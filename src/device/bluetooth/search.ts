/*
 * Finds the wanted devices, among the bonded ones or by a search, and passes them on to be paired
 * or connected. The first query (`Work.FirstQuery`) connects known devices at once and then starts
 * a search. A successful search leads to a second query (`Work.PairingQuery`), which tells bonded
 * devices from new ones before `startNextAction` takes over. Between these steps, `connectState`
 * keeps how far each device has come, and `state.work` tells which step is running, so that most
 * answers to an earlier step can be dropped.
 */
import type { OpaqueRecord } from '../../../platform/plugins';
import { startNextAction } from './pairing';
import { ConnectState, type Peer } from './peers';
import { Work } from './state';
import { type FoundDevice, LONG_SEARCH, type Transition } from './transition';

/** Whether the found device is the wanted one. Compares its address, or the beginning of its name. */
function matches({ param }: Peer, { address, name }: FoundDevice): boolean {
  const { deviceAddress, deviceName } = param;
  // A different address does not rule the device out, since its name may still match.
  if (deviceAddress && deviceAddress === address) return true;
  // Every text starts with the empty text, so an empty wanted name must not be compared. The case
  // is ignored: a wanted "Box" matches "box 12".
  return !!deviceName && name.toLowerCase().startsWith(deviceName.toLowerCase());
}

/**
 * A successful search is still running: a device was found, but the search has yet to finish or be
 * cancelled.
 */
const isSearching = ({ state }: Transition): boolean =>
  state.work === Work.Search || state.work === Work.SuccessfulSearch;

/**
 * Missing addresses and names become empty texts, while a missing `rssi` is left out altogether,
 * because spreading `false` adds nothing.
 */
const readDevices = (devices: readonly OpaqueRecord[]): FoundDevice[] =>
  devices.map(({ address, name, rssi }) => ({
    address: String(address ?? ''),
    name: String(name ?? ''),
    ...(rssi != null && { rssi: rssi as string | number }),
  }));

const setFoundDevice = (peer: Peer, { address, name }: FoundDevice, connectState: ConnectState) =>
  Object.assign(peer, { deviceAddress: address, deviceName: name, connectState });

export const searchEvents = {
  searchStarted(transition: Transition): void {
    transition.logDetail('_onSearchStarted', 'device search started');
    // If other work is running, its timeout must not be replaced.
    if (isSearching(transition)) transition.state.timeout = LONG_SEARCH;
  },

  foundDevice(transition: Transition, record: OpaqueRecord): void {
    if (!record.address) return;
    const [device] = readDevices([record]) as [FoundDevice];
    const { address, name } = device;
    const { state } = transition;
    transition.logDetail('_onFoundRemoteDevice', 'found device', [
      ['address', address],
      ['name', name],
    ]);
    for (const kind of transition.kindsAt(ConnectState.Searching, ConnectState.Bonded)) {
      const peer = transition.peerOf(kind);
      if (peer.connectState === ConnectState.Bonded) {
        // The device is bonded and has now been seen, so it can be connected without pairing. The
        // work stays as it is, because no further query is needed for this device.
        if (peer.deviceAddress === address) setFoundDevice(peer, device, ConnectState.Ready);
      } else if (name && matches(peer, device)) {
        // Needs a name, even if the address is the wanted one. Whether the device is bonded is
        // settled later, in `startWithFound`.
        setFoundDevice(peer, device, ConnectState.Found);
        state.work = Work.SuccessfulSearch;
      }
    }
    // The generic device is recognised by its address alone. Marking the search as successful
    // keeps `searchFinished` from ending the request as not found.
    if (state.generic?.address === address) state.work = Work.SuccessfulSearch;
  },

  searchCancelled(transition: Transition): void {
    if (!isSearching(transition)) return;
    transition.log('_onSearchCancelled', 'search cancelled');
    transition.state.work = Work.None;
    // The query that follows a finished search will not come, so devices at Found must not be left
    // waiting for it.
    transition.searchAgainAt(ConnectState.Found);
  },

  searchFinished(transition: Transition): void {
    if (!isSearching(transition)) return;
    const { state } = transition;
    Object.assign(state.failures, { searchStart: 0, searchTimeout: 0 });
    // The adapter works, so it does not have to be switched on.
    state.ticksUntilOn = 0;
    transition.logDetail('_onSearchFinished', 'device search finished');
    // The answer goes to `onFoundDevices` and serves the list of devices only; the steps below do
    // not depend on it.
    transition.call('getFoundDevices');
    if (state.work === Work.SuccessfulSearch) {
      transition.startQuery(Work.PairingQuery);
      return;
    }
    const [ready] = transition.kindsAt(ConnectState.Ready);
    if (ready) transition.connect(ready);
    // Reached only if the search was not marked as successful, so the generic device has not
    // turned up in it.
    transition.endGeneric('Generic pairing device was not found');
    state.work = Work.None;
  },
};

export function onSearchRefused(transition: Transition, error: unknown): void {
  const { state } = transition;
  // A refusal that arrives during other work must not end that work.
  if (state.work !== Work.Search) return;
  state.work = Work.None;
  // Counted before the kinds of error are told apart: "[1] busy" raises the counter too, but
  // returns before the limit is checked. "[12] busy" is not taken for a busy adapter, since the
  // bracket has to close after one digit. A finished search sets the counter to 0.
  const counter = ++state.failures.searchStart;
  transition.log('_onStartSearchFailed', 'device search start failed', [
    ['counter', counter],
    ['error', error],
  ]);
  // The errors [1] and [2] mean that the adapter is busy, not that it is broken.
  if (/^\[[12]\]/.test((error as Error | undefined)?.message ?? '')) return;
  if (transition.isTooMany(counter, 5, 10))
    transition.resetAdapter('_onStartSearchFailed', { searchStart: 0, searchTimeout: 0 });
}

/** Called with the devices of the last search. */
export function onFoundDevices(transition: Transition, answer: OpaqueRecord[] | undefined): void {
  // The devices are requested after every finished search, but used only while `isListing` is set.
  if (!transition.state.isListing || !answer) return;
  const functionName = '_onGetRecentlyFoundDevicesSucceeded';
  const devices = readDevices(answer);
  transition.logDetail(functionName, 'last device search info', [['number', devices.length]]);
  for (const { address, name } of devices)
    transition.logDetail(functionName, 'last search found device', [
      ['address', address],
      ['name', name],
    ]);
  transition.found = devices;
}

export function onBondedDevices(transition: Transition, answer: OpaqueRecord[] | undefined): void {
  const { work } = transition.state;
  // Stays undefined if there was no answer, which differs from an empty list: the first query then
  // starts no search here, while the pairing query goes on as if nothing were bonded.
  const devices = answer && readDevices(answer);
  const functionName = '_onGetBondedDevicesSucceeded';
  // An answer that belongs to neither query is only logged and changes no device.
  if (work !== Work.PairingQuery && work !== Work.FirstQuery) {
    transition.logDetail(functionName, 'getBondedDevices succeeded');
    return;
  }
  if (devices) {
    const step = work === Work.FirstQuery ? ' (1st step query)' : '';
    transition.logDetail(functionName, `bonded devices found${step}`, [['number', devices.length]]);
    for (const [index, { address, name }] of devices.entries())
      transition.logDetail(functionName, 'bonded device', [
        ['index', index],
        ['address', address],
        ['name', name],
      ]);
  }
  if (work === Work.PairingQuery) startWithFound(transition, devices ?? []);
  else startWithBonded(transition, devices);
}

function startWithFound(transition: Transition, bonded: FoundDevice[]): void {
  const { state } = transition;
  // Has to come before `startNextAction`, which starts nothing during other work.
  state.work = Work.None;
  const isBonded = (address: string) => bonded.some((device) => device.address === address);
  for (const kind of transition.kindsAt(ConnectState.Found)) {
    const peer = transition.peerOf(kind);
    // `getActionFor` connects a Bonded device directly; one left at Found may have to be paired
    // first.
    if (isBonded(peer.deviceAddress)) peer.connectState = ConnectState.Bonded;
  }
  // A generic device that is bonded already has reached its goal, so the request ends without an
  // error text.
  if (state.generic && isBonded(state.generic.address)) transition.endGeneric();
  startNextAction(transition);
}

/** Connects devices that are bonded already, and searches for the others. */
function startWithBonded(transition: Transition, bonded: FoundDevice[] | undefined): void {
  // Only these two are tried among the bonded devices. The Pellux Carbox is left to the search.
  const { dravik, headset } = transition.state.peers;
  const candidates: [Peer, FoundDevice[]][] = [
    // Boxes of former vehicles may be bonded too, so only the first device is tried: the one that was bonded last.
    [dravik, dravik.isFastConnectEnabled ? (bonded ?? []).slice(0, 1) : []],
    [headset, bonded ?? []],
  ];
  // The flag is good for one query, even one without an answer. A new start of the access or a
  // lost connection sets it again.
  dravik.isFastConnectEnabled = false;
  // Without an answer, the search starts after a timeout (`endOverdueWork`).
  if (!bonded) return;
  for (const [peer, devices] of candidates) {
    // Skips devices that are further along, so that a running connection is not set back to Ready.
    if (!peer.isActivated || peer.connectState !== ConnectState.Searching) continue;
    const device = devices.find((candidate) => matches(peer, candidate));
    if (device) setFoundDevice(peer, device, ConnectState.Ready);
  }
  for (const kind of transition.kindsAt(ConnectState.Ready)) transition.connect(kind);
  transition.startSearch();
}

export function onBondedDevicesRefused(transition: Transition, error: unknown): void {
  const { state } = transition;
  transition.log('_onGetBondedDevicesFailed', 'getBondedDevices failed', [
    ['state', state.work],
    ['error', error],
  ]);
  // The search does not need the bonded devices, so it starts even if the first query has failed.
  if (state.work === Work.FirstQuery) transition.startSearch();
  if (state.work !== Work.PairingQuery) return;
  state.work = Work.None;
  // Without the list, bonded devices cannot be told from new ones, so those at Found are not
  // paired on a guess.
  transition.searchAgainAt(ConnectState.Found);
}
