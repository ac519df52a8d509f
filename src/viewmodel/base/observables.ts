import { type Observable, observable } from 'knockout';

/** The facts that pages show about a service: the name of each observable, and the function that reads its value. */
type Facts<Source> = Record<string, (source: Source) => unknown>;

/** The members that `updateObservables` adds to a view model. */
export type ObservablesOf<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends (source: never) => infer Value
    ? Observable<Value>
    : never;
};

/** Updates the observables of the facts. The first call creates them. */
export function updateObservables<Source>(viewModel: object, facts: Facts<Source>, source: Source): void {
  const members = viewModel as Record<string, Observable | undefined>;
  for (const [name, read] of Object.entries(facts)) {
    const value = read(source);
    if (members[name]) members[name](value);
    else members[name] = observable(value);
  }
}

/** The members that `addConstants` adds to a view model. */
export type ConstantsOf<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends (source: never) => infer Value ? Value : never;
};

/** Adds plain values to a view model, for facts that do not change while the app runs. */
export function addConstants<Source>(viewModel: object, facts: Facts<Source>, source: Source): void {
  for (const [name, read] of Object.entries(facts)) Object.assign(viewModel, { [name]: read(source) });
}
