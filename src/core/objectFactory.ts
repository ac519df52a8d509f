import { Service } from './dependencyInjection';
import { getObjectValue } from './objectPath';

type RecordClass = new () => object;

/** Classes by name. A group of them may stand under a name of its own: "Status.pro". So may tables of constants. */
export interface ClassTable {
  [name: string]: RecordClass | ClassTable | string | number;
}

/** Makes records by the names that tables of data use for them. */
@Service()
export class ObjectFactory {
  private data: ClassTable = {};

  /** What a later table names takes the place of what an earlier one has under the name. */
  initialize(tables: readonly (ClassTable | null | undefined)[]): void {
    this.data = Object.assign({}, ...tables);
  }

  getConstructor(name: string): RecordClass | undefined {
    const found: unknown = getObjectValue(this.data, name);
    return typeof found === 'function' ? (found as RecordClass) : undefined;
  }

  /** "Object" gives an empty one, an unknown name null. */
  createObject(name: string): object | null {
    if (name === 'Object') return {};
    const type = this.getConstructor(name);
    return type ? new type() : null;
  }
}
