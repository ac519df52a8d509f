import { accessEvents, onConnectRefused } from './access';
import { onPairingRefused, onPairingStarted, pairingEvents } from './pairing';
import {
  onBondedDevices,
  onBondedDevicesRefused,
  onFoundDevices,
  onSearchRefused,
  searchEvents,
} from './search';
import type { BluetoothState } from './state';
import { supervisionEvents } from './supervision';
import { type Operation, Turn } from './turn';

// biome-ignore lint/suspicious/noExplicitAny: each operation answers in its own way
type Outcomes = Partial<Record<Operation, (turn: Turn, outcome: any) => void>>;

const answers: Outcomes = {
  getBondedDevices: onBondedDevices,
  getFoundDevices: onFoundDevices,
  startPairingWithDevice: onPairingStarted,
};

const refusals: Outcomes = {
  getBondedDevices: onBondedDevicesRefused,
  startSearch: onSearchRefused,
  startPairingWithDevice: onPairingRefused,
  connectToDravik: (turn, error) => onConnectRefused(turn, 'dravik', error),
  connectToPelluxCarbox: (turn, error) => onConnectRefused(turn, 'pelluxCarbox', error),
  connectToHeadset: (turn, error) => onConnectRefused(turn, 'headset', error),
};

const events = {
  ...supervisionEvents,
  ...searchEvents,
  ...pairingEvents,
  ...accessEvents,
  answered: (turn: Turn, operation: Operation, answer: unknown) => answers[operation]?.(turn, answer),
  refused: (turn: Turn, operation: Operation, error: unknown) => refusals[operation]?.(turn, error),
};

type Events = typeof events;

/** An event from the plugin or the app: its name and its details. */
export type BluetoothEvent = {
  [Name in keyof Events]: Events[Name] extends (turn: Turn, ...details: infer Details) => void
    ? [name: Name, ...details: Details]
    : never;
}[keyof Events];

/** Returns the new state after an event, with the calls and signals that follow. Does not change the state before. */
export function advance(before: BluetoothState, event: BluetoothEvent, now: number): Turn {
  const [name, ...details] = event;
  const turn = new Turn(before, now);
  (events[name] as (turn: Turn, ...details: unknown[]) => void)(turn, ...details);
  return turn;
}
