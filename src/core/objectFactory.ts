import { Service } from './dependencyInjection';
import { getObjectValue } from './objectPath';

type RecordClass = new () => object;

/**
 * Classes by name. Several classes can form a group with a name of its own, as in "Status.pro". A table may also
 * contain constants.
 */
export interface ClassTable {
  [name: string]: RecordClass | ClassTable | string | number;
}

/** Creates records by the class names in mapping tables. */
@Service()
export class ObjectFactory {
  private data: ClassTable = {};

  /** Sets the classes. An entry of a later table replaces one of the same name in an earlier table. */
  initialize(tables: readonly (ClassTable | null | undefined)[]): void {
    this.data = Object.assign({}, ...tables);
  }

  getConstructor(name: string): RecordClass | undefined {
    const found: unknown = getObjectValue(this.data, name);
    return typeof found === 'function' ? (found as RecordClass) : undefined;
  }

  /** Returns a new record, an empty object for the name "Object", or null for an unknown name. */
  createObject(name: string): object | null {
    if (name === 'Object') return {};
    const type = this.getConstructor(name);
    return type ? new type() : null;
  }
}
