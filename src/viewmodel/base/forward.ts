// biome-ignore lint/suspicious/noExplicitAny: the operations differ in everything but being functions
type Operation = (...args: any[]) => any;

/** Gives a view model operations of a service, under the same names. */
export function forward<Name extends string, ViewModel extends Record<Name, Operation>>(
  prototype: ViewModel,
  names: readonly Name[],
  getService: (viewModel: ViewModel) => Record<Name, Operation>,
): void {
  for (const name of names) {
    const value = function (this: ViewModel, ...args: unknown[]) {
      return getService(this)[name](...args);
    };
    Object.defineProperty(prototype, name, { value, configurable: true, writable: true });
  }
}
