/** The devices that the app stays connected with, and the state of each connection. */

export enum PowerState {
  Unknown = -1,
  Off = 0,
  TurningOff = 1,
  TurningOn = 2,
  On = 3,
}

const powerStateTexts: Record<number, string | undefined> = {
  [PowerState.Off]: 'off',
  [PowerState.TurningOff]: 'turning off',
  [PowerState.TurningOn]: 'turning on',
  [PowerState.On]: 'on',
};

export const powerStateToText = (state: number): string => powerStateTexts[state] ?? 'unknown';

export enum ConnectState {
  NeverStarted = -1,
  Searching = 0,
  Found = 1,
  Pairing = 10,
  Bonded = 20,
  Ready = 30,
  Connecting = 40,
  Connected = 50,
}

/** How a device is recognised and paired. These values stay when the access ends. */
interface PeerParameters {
  /** The beginning of the device's name. */
  deviceName: string;
  deviceAddress: string;
  pairingPin: string;
}

export interface Peer {
  param: PeerParameters;
  isActivated: boolean;
  connectState: ConnectState;
  /** The device that was found, by a search or among the bonded devices. */
  deviceName: string;
  deviceAddress: string;
  /** When the attempt to connect began, by `elapsedTime`. */
  connectingSince: number;
  /** How many attempts to connect have failed in a row. */
  failedConnects: number;
}

/** The telematics box of the vehicle. */
export interface Box extends Peer {
  param: PeerParameters & { modes: number; eisChannelRate: number };
  /** -1 until the box has reported its id. `availableChannels` is -1 until then, too. */
  hardwareId: number;
  softwareVersion: string;
  /** A bit mask. */
  availableChannels: number;
  isEisDataCurrent: boolean;
  /** When the box last sent data of the vehicle, by `elapsedTime`; -1 if it has sent none. */
  lastEisDataTime: number;
  /** Whether to try the first bonded device without a search, because it may be this box. */
  isFastConnectEnabled: boolean;
}

/** The second box in the vehicle. The app only passes its data on. */
export interface Carbox extends Peer {
  /** The timestamp in the last data of the carbox; -1 if none have arrived. */
  lastDataTimestamp: number;
}

export interface Headset extends Peer {
  /** The headset in use, as the platform reports it. */
  active: {
    deviceName: string;
    deviceAddress: string;
    connectionState: number;
    audioConnectionState: number;
  };
}

/** The value of `audioConnectionState` while the audio of a headset is connected. */
export const AUDIO_CONNECTED = 2;

const createPeer = (): Peer => ({
  param: { deviceName: '', deviceAddress: '', pairingPin: '' },
  isActivated: false,
  connectState: ConnectState.NeverStarted,
  deviceName: '',
  deviceAddress: '',
  connectingSince: 0,
  failedConnects: 0,
});

/** The values of a box that is not connected. */
export const unknownBox = {
  hardwareId: -1,
  softwareVersion: '',
  availableChannels: -1,
  isEisDataCurrent: false,
};

export interface Peers {
  dravik: Box;
  pelluxCarbox: Carbox;
  headset: Headset;
}

export const createPeers = (): Peers => {
  const box = createPeer();
  const dravik: Box = {
    ...box,
    ...unknownBox,
    param: { ...box.param, modes: 0, eisChannelRate: 0 },
    lastEisDataTime: -1,
    isFastConnectEnabled: false,
  };
  const headset: Headset = {
    ...createPeer(),
    active: { deviceName: '', deviceAddress: '', connectionState: -1, audioConnectionState: -1 },
  };
  return { dravik, pelluxCarbox: { ...createPeer(), lastDataTimestamp: -1 }, headset };
};
