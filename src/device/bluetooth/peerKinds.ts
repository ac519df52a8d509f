import { type Peer, type Peers, unknownBox } from './peers';
import type { Call } from './transition';

export type PeerName = keyof Peers;

interface PeerKind {
  name: PeerName;
  /** This text and the next five are for the log. */
  tag: string;
  label: string;
  id: string;
  startFunction: string;
  pairingText: string;
  connectingText: string;
  /** Whether the device is paired even if it has no PIN. Other devices without a PIN are connected without pairing. */
  isAlwaysPaired?: boolean;
  /** Whether the bond is removed after several failed connections in a row. */
  losesBond?: boolean;
  /** Whether the connection ends when the bond is lost. */
  endsWithBond?: boolean;
  /** The values of the device after the connection has ended. */
  unknown: object;
  connect(peers: Peers): Call;
  disconnect: Call;
  /** Calls that are made when the access to the device is started, and when it is stopped. */
  onStart?: Call;
  onStop?: Call;
}

/** Returns 1 to connect without pairing, else 0. */
const connectModeOf = ({ param }: Peer): number => (param.pairingPin ? 0 : 1);

/** The devices, in the order in which they are paired and connected. */
export const peerKinds: readonly PeerKind[] = [
  {
    name: 'dravik',
    tag: 'dravik',
    label: 'Dravik',
    id: 'Dravik',
    startFunction: 'startDravikAccess',
    pairingText: 'start pairing with dravik',
    connectingText: 'connecting to Dravik',
    losesBond: true,
    unknown: unknownBox,
    connect: ({ dravik }) => {
      const { modes, eisChannelRate } = dravik.param;
      return ['connectToDravik', dravik.deviceAddress, modes, eisChannelRate, connectModeOf(dravik)];
    },
    disconnect: ['disconnectFromDravik'],
  },
  {
    name: 'pelluxCarbox',
    tag: 'pellux',
    label: 'Pellux Carbox',
    id: 'PelluxCarbox',
    startFunction: 'startpelluxCarboxAccess',
    pairingText: 'start pairing with Pellux Carbox',
    connectingText: 'connecting to Pellux box',
    losesBond: true,
    unknown: { lastDataTimestamp: -1 },
    connect: ({ pelluxCarbox }) => [
      'connectToPelluxCarbox',
      pelluxCarbox.deviceAddress,
      connectModeOf(pelluxCarbox),
    ],
    disconnect: ['disconnectFromPelluxCarbox'],
  },
  {
    name: 'headset',
    tag: 'headset',
    label: 'headset',
    id: 'Headset',
    startFunction: 'startHeadsetAccess',
    pairingText: 'start pairing with headset',
    connectingText: 'connecting to headset',
    isAlwaysPaired: true,
    endsWithBond: true,
    unknown: {},
    connect: ({ headset }) => ['connectToHeadset', headset.deviceAddress],
    disconnect: ['disconnectFromHeadset'],
    onStart: ['startHeadset'],
    onStop: ['stopHeadset'],
  },
];

export const kindOf = (name: PeerName): PeerKind => peerKinds.find((kind) => kind.name === name)!;
export type { PeerKind };
