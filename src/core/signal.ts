import { ignoreError } from './ignoreError';

type Listener<A extends unknown[]> = (...values: A) => unknown;

/**
 * A list of listeners, which `dispatch` calls in the order in which they were added. If only the owner may dispatch,
 * the signal is private, and the owner publishes `add` and `remove` under other names.
 */
export class Signal<A extends unknown[] = []> {
  private bindings: { listener: Listener<A>; context: unknown }[] = [];

  /** Adds a listener; the same pair of listener and context is kept once. */
  readonly add = (listener: Listener<A>, context?: unknown): void => {
    if (this.indexOf(listener, context) < 0) this.bindings = [...this.bindings, { listener, context }];
  };

  readonly remove = (listener: Listener<A>, context?: unknown): void => {
    const index = this.indexOf(listener, context);
    if (index >= 0) this.bindings = this.bindings.filter((_, i) => i !== index);
  };

  /**
   * Calls all listeners. If one of them throws, the error is reported, and affects neither the others nor the caller.
   */
  dispatch(...values: A): void {
    for (const { listener, context } of this.bindings) {
      try {
        listener.apply(context, values);
      } catch (error) {
        ignoreError(error);
      }
    }
  }

  getNumListeners(): number {
    return this.bindings.length;
  }

  private indexOf(listener: Listener<A>, context: unknown): number {
    return this.bindings.findIndex((b) => b.listener === listener && b.context === context);
  }
}
