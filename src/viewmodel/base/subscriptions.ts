/** The view model of a module, with the subscriptions that end when it is destroyed. Its children use the same list. */
export interface Subscriber {
  readonly subscriptions: { dispose(): void }[];
}

type Listener<A extends unknown[]> = (...values: A) => unknown;
type Register<A extends unknown[]> = (listener: Listener<A>) => void;

/** Calls the listener until the view model is destroyed. */
export function subscribe<A extends unknown[]>(
  { subscriptions }: Subscriber,
  addListener: Register<A>,
  removeListener: Register<A>,
  listener: Listener<A>,
): void {
  addListener(listener);
  subscriptions.push({ dispose: () => removeListener(listener) });
}
