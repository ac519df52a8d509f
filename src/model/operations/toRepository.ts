import type { Model } from '../model';
import type { Repository } from '../repository/repository';

// biome-ignore lint/suspicious/noExplicitAny: the operations differ in everything but being functions
type Operation = (...values: any[]) => any;

/** Operations of the repository that the model offers as they are. */
export function toRepository<Name extends keyof Repository>(...names: Name[]): Pick<Repository, Name> {
  const operations: Record<string, Operation> = {};
  for (const name of names)
    operations[name] = function (this: Model, ...values) {
      return (this._repository[name] as Operation)(...values);
    };
  return operations as Pick<Repository, Name>;
}
