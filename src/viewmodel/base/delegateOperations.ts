import { applyMixin } from '../../core/applyMixin';

// biome-ignore lint/suspicious/noExplicitAny: the operations differ in everything but being functions
type Operation = (...args: any[]) => any;

/**
 * Names of operations: a list if the view model uses the names of the service, otherwise a table with the service's
 * name for each name in the view model.
 */
type Names = readonly string[] | Readonly<Record<string, string>>;

/** The members that `delegateOperations` adds to a view model. */
export type DelegatedOperations<Service, Table extends Names> = Table extends readonly (infer Name)[]
  ? Pick<Service, Name & keyof Service>
  : { [Name in keyof Table]: Service[Table[Name] & keyof Service] };

/** Returns a function that calls an operation of one of the view model's services. */
export const createDelegate = <Name extends string, ViewModel extends object>(
  name: Name,
  getService: (viewModel: ViewModel) => Record<Name, Operation>,
): Operation =>
  function (this: ViewModel, ...args) {
    return getService(this)[name](...args);
  };

/** Adds operations of a service to a view model. */
export function delegateOperations<Name extends string, ViewModel extends object>(
  prototype: ViewModel,
  names: readonly Name[] | Readonly<Record<string, Name>>,
  getService: (viewModel: ViewModel) => Record<Name, Operation>,
): void {
  const isList = Array.isArray as (value: unknown) => value is readonly Name[];
  const pairs = isList(names) ? names.map((name) => [name, name] as const) : Object.entries(names);
  const members: Record<string, Operation> = {};
  for (const [ownName, name] of pairs) members[ownName] = createDelegate(name, getService);
  applyMixin(prototype, members);
}
