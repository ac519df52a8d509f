import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import type { WebService } from '../webservice/webservice';

// biome-ignore lint/suspicious/noExplicitAny: the operations differ in everything but being functions
type Operation = (...values: any[]) => any;

/** The names of operations of the web service by those that the model has for them. */
type Table = Record<string, keyof WebService>;
type Operations<T extends Table> = { [Name in keyof T]: WebService[T[Name]] };

/** Operations of the web service that the model offers as they are, under a busy marker. */
export function toWebService<const T extends Table>(table: T): Operations<T> {
  const operations: Record<string, Operation> = {};
  for (const [name, operation] of Object.entries(table))
    operations[name] = function (this: Model, ...values) {
      return whileBusy(false, () => (this.webService[operation] as Operation)(...values));
    };
  return operations as Operations<T>;
}
