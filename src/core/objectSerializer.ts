import { Service } from './dependencyInjection';
import { getObjectValue } from './objectPath';

/** A record in the form of the back-end: its members begin with a capital letter. */
export type HostRecord = Record<string, unknown>;

/** Gives nothing for a record that is not to be sent. */
export type Serializer = (
  // biome-ignore lint/suspicious/noExplicitAny: every serializer knows the class of its record
  record: any,
  serializer: ObjectSerializer,
) => HostRecord | null | undefined;

/** Serializers by name. A group of them may stand under a name of its own: "AnonymousToHost.job.KEY". */
export interface SerializerTable {
  [name: string]: Serializer | SerializerTable;
}

/** Writes records for the back-end, by functions that stand in tables. */
@Service()
export class ObjectSerializer {
  private serializers: SerializerTable = {};

  /** What a later table names takes the place of what an earlier one has under the name. */
  initialize(tables: readonly (SerializerTable | null | undefined)[]): void {
    this.serializers = Object.assign({}, ...tables);
  }

  /** Gives null without a record and for a name that no table has. */
  serialize(record: object | null | undefined, name = ''): HostRecord | null {
    return (record && this.find(name)?.(record, this)) || null;
  }

  /** Leaves out what a serializer gives nothing for. */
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
