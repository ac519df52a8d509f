/**
 * What tasks keep for later ones, in the queue. The queue knows all tasks, so the bases of tasks cannot import it:
 * their subclasses would be built before them.
 */
export abstract class KeptValues {
  abstract getData(name: string): unknown;
  /** Stored in one transaction with the end of the task that keeps them. */
  abstract keep(values: Record<string, unknown>): void;
  abstract forget(names: readonly string[]): void;
}
