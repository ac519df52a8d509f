export type EventListener<T> = (value: T) => unknown;

export interface Subscription<T = unknown> {
  readonly listener: EventListener<T>;
  dispose(): void;
}

/** The public part of an emitter. Calling it adds a listener, as `on` does. */
export interface TypedEvent<T> {
  (listener: EventListener<T>): Subscription<T>;
  on(listener: EventListener<T>): Subscription<T>;
  once(listener: EventListener<T>): Subscription<T>;
  off(listener: EventListener<T>): void;
  pipe(target: TypedEventEmitter<T>): Subscription<T>;
  pipe<U>(target: TypedEventEmitter<U>, map: (value: T) => U): Subscription<T>;
}

/**
 * The owner keeps the emitter private (`onErrorEmitter`) and publishes its `event` under the event's name
 * (`onError`), so that only the owner can emit.
 */
export class TypedEventEmitter<T = void> {
  private subscriptions: Subscription<T>[] = [];

  readonly event: TypedEvent<T> = Object.assign((listener: EventListener<T>) => this.on(listener), {
    on: (listener: EventListener<T>) => this.on(listener),
    once: (listener: EventListener<T>) => this.once(listener),
    off: (listener: EventListener<T>) => this.off(listener),
    pipe: <U>(target: TypedEventEmitter<U>, map?: (value: T) => U) => this.pipe(target, map),
  });

  on(listener: EventListener<T>): Subscription<T> {
    const subscription: Subscription<T> = {
      listener,
      dispose: () => {
        this.subscriptions = this.subscriptions.filter((s) => s !== subscription);
      },
    };
    this.subscriptions = [...this.subscriptions, subscription];
    return subscription;
  }

  once(listener: EventListener<T>): Subscription<T> {
    let done = false;
    const subscription = this.on((value) => {
      // An emission calls all listeners that were there when it began. If another listener emits the event again, both
      // emissions would call this one.
      if (done) return;
      done = true;
      subscription.dispose();
      listener(value);
    });
    return subscription;
  }

  off(listener: EventListener<T>): void {
    this.subscriptions = this.subscriptions.filter((s) => s.listener !== listener);
  }

  pipe<U>(target: TypedEventEmitter<U>, map?: (value: T) => U): Subscription<T> {
    return this.on((value) => target.emit(map ? map(value) : (value as unknown as U)));
  }

  /** Calls all listeners that were subscribed when the emission began, even if they are removed meanwhile. */
  emit(value: T): void {
    for (const subscription of this.subscriptions) subscription.listener(value);
  }
}
