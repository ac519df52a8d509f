import { type Observable, observable } from 'knockout';

/** What pages can show of a service: the name of each observable, and how its value is read. */
type Facts<Source> = Record<string, (source: Source) => unknown>;

/** The members that `show` gives a view model. */
export type Shown<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends (source: never) => infer Value
    ? Observable<Value>
    : never;
};

/** Brings the observables of the facts up to date; the first call makes them. */
export function show<Source>(viewModel: object, facts: Facts<Source>, source: Source): void {
  const members = viewModel as Record<string, Observable | undefined>;
  for (const [name, read] of Object.entries(facts)) {
    const value = read(source);
    if (members[name]) members[name](value);
    else members[name] = observable(value);
  }
}

/** The members that `keep` gives a view model. */
export type Kept<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends (source: never) => infer Value ? Value : never;
};

/** Gives a view model plain values of what does not change while the app runs. */
export function keep<Source>(viewModel: object, facts: Facts<Source>, source: Source): void {
  for (const [name, read] of Object.entries(facts)) Object.assign(viewModel, { [name]: read(source) });
}
