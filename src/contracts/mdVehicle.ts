import type { Signal } from '../core/signal';

/** The vehicles that the back-end knows. */
export abstract class MdVehicle {
  abstract readonly changedEvent: Pick<Signal, 'add' | 'remove'>;
  /** @param convert whether a number also matches its text: 42 and "42" */
  abstract filterByKeyValue(key: string, value: unknown, convert?: boolean): Record<string, unknown>[];
}
