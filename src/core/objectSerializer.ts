import { Service } from './dependencyInjection';
import { getObjectValue } from './objectPath';

/** A record in the form of the back-end: its members begin with a capital letter. */
export type HostRecord = Record<string, unknown>;

/** Converts a record for the back-end. Returns null or undefined if the record is not to be sent. */
export type Serializer = (
  // biome-ignore lint/suspicious/noExplicitAny: every serializer knows the class of its record
  record: any,
  serializer: ObjectSerializer,
) => HostRecord | null | undefined;

/** Serializers by name. Several of them can form a group with a name of its own, as in "AnonymousToHost.job.KEY". */
export interface SerializerTable {
  [name: string]: Serializer | SerializerTable;
}

/** Converts records for the back-end, by the functions in tables. */
@Service()
export class ObjectSerializer {
  private serializers: SerializerTable = {};

  /** Sets the serializers. An entry of a later table replaces one of the same name in an earlier table. */
  initialize(tables: readonly (SerializerTable | null | undefined)[]): void {
    this.serializers = Object.assign({}, ...tables);
  }

  /** Returns null if there is no record or no serializer of that name. */
  serialize(record: object | null | undefined, name = ''): HostRecord | null {
    return (record && this.find(name)?.(record, this)) || null;
  }

  /** Converts a list of records, without those that are not to be sent. */
  serializeArray(records: readonly object[] | null | undefined, name = ''): HostRecord[] | null {
    const write = this.find(name);
    if (!records || !write) return null;
    return records.map((record) => write(record, this)).filter(Boolean) as HostRecord[];
  }

  private find(name: string): Serializer | undefined {
    const found: unknown = getObjectValue(this.serializers, name);
    return typeof found === 'function' ? (found as Serializer) : undefined;
  }
}
