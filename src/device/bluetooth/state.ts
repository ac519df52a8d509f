import { createPeers, type Peers, PowerState } from './peers';

/** The search, query or pairing that the adapter is working on. Devices can be connected at the same time. */
export enum Work {
  None = 0,
  Search = 1,
  /** A search that has found a wanted device. */
  SuccessfulSearch = 2,
  /** Asks which of the found devices are bonded, which means that they were paired before. */
  PairingQuery = 3,
  Pairing = 4,
  /** Asks whether a wanted device is bonded already, because a bonded device can be connected without a search. */
  FirstQuery = 10,
}

/** Numbers of failures since the last success or reset of the adapter. */
export const noFailures = { searchStart: 0, searchTimeout: 0, pairingStart: 0, pairingTimeout: 0 };

export interface BluetoothState {
  power: PowerState;
  ownAddress: string;
  scanMode: number;
  isSearchAllowed: boolean;
  /** Whether a page shows the devices in reach. */
  isListing: boolean;
  work: Work;
  /** When the work began, by `elapsedTime`. */
  workSince: number;
  /** Milliseconds that the work may take. */
  timeout: number;
  /** Whether more devices are ready to be paired or connected. They wait until the present attempt has ended. */
  hasMoreActions: boolean;
  /** Ticks until the app switches the adapter on; 0 if it leaves the adapter as it is. */
  ticksUntilOn: number;
  pairingDevice: string;
  /** A device that is only paired, not connected. */
  generic?: { address: string; pin: string };
  failures: typeof noFailures;
  peers: Peers;
}

export const createState = (): BluetoothState => ({
  power: PowerState.Unknown,
  ownAddress: '',
  scanMode: -1,
  isSearchAllowed: true,
  isListing: false,
  work: Work.None,
  workSince: 0,
  timeout: 0,
  hasMoreActions: false,
  ticksUntilOn: 0,
  pairingDevice: '',
  failures: noFailures,
  peers: createPeers(),
});

/** Copies all objects that a `Transition` changes in place. */
export const copyState = (state: BluetoothState): BluetoothState => ({
  ...state,
  failures: { ...state.failures },
  peers: {
    dravik: { ...state.peers.dravik },
    pelluxCarbox: { ...state.peers.pelluxCarbox },
    headset: { ...state.peers.headset },
  },
});
