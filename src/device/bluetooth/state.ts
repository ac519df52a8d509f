import { createPeers, type Peers, PowerState } from './peers';

/** What goes on: one search, query or pairing at a time. Connections are made beside it. */
export enum Work {
  None = 0,
  Search = 1,
  /** A wanted device has been found. */
  FruitfulSearch = 2,
  /** Which of the found devices are bonded? */
  PairingQuery = 3,
  Pairing = 4,
  /** Is a wanted device bonded already? Then it needs no search. */
  FirstQuery = 10,
}

/** What has failed since the last success or reset of the adapter. */
export const noFailures = { searchStart: 0, searchTimeout: 0, pairingStart: 0, pairingTimeout: 0 };

export interface BluetoothState {
  power: PowerState;
  ownAddress: string;
  scanMode: number;
  isSearchAllowed: boolean;
  /** A page lists the devices around. */
  isListing: boolean;
  work: Work;
  /** As `elapsedTime` counts. */
  workSince: number;
  /** Milliseconds that the work may take. */
  patience: number;
  /** Other devices wait until the connection that is being made has ended. */
  hasMoreActions: boolean;
  /** Ticks until the adapter is switched on; 0: it is left as it is. */
  ticksUntilOn: number;
  pairingDevice: string;
  /** A device that is to be paired and no more. */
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
  patience: 0,
  hasMoreActions: false,
  ticksUntilOn: 0,
  pairingDevice: '',
  failures: noFailures,
  peers: createPeers(),
});

/** As deep as anything is changed in place. */
export const copyState = (state: BluetoothState): BluetoothState => ({
  ...state,
  failures: { ...state.failures },
  peers: {
    dravik: { ...state.peers.dravik },
    pelluxCarbox: { ...state.peers.pelluxCarbox },
    headset: { ...state.peers.headset },
  },
});
