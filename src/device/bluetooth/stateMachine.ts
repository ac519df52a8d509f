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
import { type Operation, Transition } from './transition';

// biome-ignore lint/suspicious/noExplicitAny: each operation answers in its own way
type Outcomes = Partial<Record<Operation, (transition: Transition, outcome: any) => void>>;

const answers: Outcomes = {
  getBondedDevices: onBondedDevices,
  getFoundDevices: onFoundDevices,
  startPairingWithDevice: onPairingStarted,
};

const refusals: Outcomes = {
  getBondedDevices: onBondedDevicesRefused,
  startSearch: onSearchRefused,
  startPairingWithDevice: onPairingRefused,
  connectToDravik: (transition, error) => onConnectRefused(transition, 'dravik', error),
  connectToPelluxCarbox: (transition, error) => onConnectRefused(transition, 'pelluxCarbox', error),
  connectToHeadset: (transition, error) => onConnectRefused(transition, 'headset', error),
};

const events = {
  ...supervisionEvents,
  ...searchEvents,
  ...pairingEvents,
  ...accessEvents,
  answered: (transition: Transition, operation: Operation, answer: unknown) =>
    answers[operation]?.(transition, answer),
  refused: (transition: Transition, operation: Operation, error: unknown) =>
    refusals[operation]?.(transition, error),
};

type Events = typeof events;

/** An event from the plugin or the app: its name and its details. */
export type BluetoothEvent = {
  [Name in keyof Events]: Events[Name] extends (transition: Transition, ...details: infer Details) => void
    ? [name: Name, ...details: Details]
    : never;
}[keyof Events];

/** Returns the new state after an event, with the calls and signals that follow. `before` stays unchanged. */
export function getTransition(before: BluetoothState, event: BluetoothEvent, now: number): Transition {
  const [name, ...details] = event;
  const transition = new Transition(before, now);
  (events[name] as (transition: Transition, ...details: unknown[]) => void)(transition, ...details);
  return transition;
}
