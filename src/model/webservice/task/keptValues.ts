/**
 * What tasks keep for later ones, in the queue. The queue knows all tasks, so the bases of tasks cannot import it:
 * their subclasses would be built before them.
 */
export abstract class KeptValues {
  abstract getData(name: string): unknown;
  abstract setData(values: Record<string, unknown>): Promise<void>;
  abstract removeData(names: string[]): Promise<void>;
}
