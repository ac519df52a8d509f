import type { Signal } from '../core/signal';

/** The vehicles that the back-end knows. */
export abstract class MdVehicle {
  abstract readonly changedEvent: Pick<Signal, 'add' | 'remove'>;
  /** @param convert whether a number equals its text */
  abstract filterByKeyValue(key: string, value: unknown, convert?: boolean): Record<string, unknown>[];
}
