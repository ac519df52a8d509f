import { isWriteableObservable } from 'knockout';
import { parseDateTime } from './date';
import type { Class } from './dependencyInjection';

/**
 * Builds records from stored JSON. `@JSONProperty(Type)` sets the class of a nested record, `[Type]` that of the
 * elements of a list, and 'DateTime' marks a time that is stored as text. An invalid time is stored as null. Then the
 * record keeps its default.
 */
// biome-ignore lint/suspicious/noExplicitAny: records have constructors of all kinds, all callable without arguments
type RecordClass<T = unknown> = new (...args: any[]) => T;
type JSONType = RecordClass | [RecordClass] | 'DateTime';

const jsonTypes = new Map<Class, Map<string, JSONType>>();

/** A record whose class reads the plain object itself. */
interface HasFromJSON {
  fromJSON(key: string, value: object): void;
}

export function JSONProperty(type: JSONType) {
  return (prototype: object, name: string): void => {
    const owner = prototype.constructor as Class;
    const own = jsonTypes.get(owner) ?? new Map<string, JSONType>();
    jsonTypes.set(owner, own.set(name, type));
  };
}

function typeOfMember(type: Class, name: string): JSONType | undefined {
  for (let owner = type; owner && owner !== Function.prototype; owner = Object.getPrototypeOf(owner)) {
    const found = jsonTypes.get(owner)?.get(name);
    if (found) return found;
  }
  return undefined;
}

/**
 * Returns the backing fields ("_remark") first. They are written through setters, which may change other members
 * ("editStateRemark"). So the stored values of those members have to be written later.
 */
function settersFirst<E extends [string, unknown]>(entries: E[]): E[] {
  const isBacking = ([name]: E) => name.startsWith('_');
  return [...entries.filter(isBacking), ...entries.filter((entry) => !isBacking(entry))];
}

function build<T>(key: string, source: object, type: RecordClass<T>): T {
  const record = new type();
  if (typeof (record as Partial<HasFromJSON>).fromJSON === 'function') {
    (record as HasFromJSON).fromJSON(key, source);
    return record;
  }
  for (const [key, value] of settersFirst(Object.entries(source))) {
    const name = key.replace(/^_/, '');
    if (value === undefined || name === '__proto__') continue;
    const member = (record as Record<string, unknown>)[name];
    const memberType = typeOfMember(type, name);
    if (value === null && memberType === 'DateTime') continue;
    const built = buildMember(name, value, memberType);
    if (isWriteableObservable(member)) member(built);
    else (record as Record<string, unknown>)[name] = built;
  }
  return record;
}

function buildMember(name: string, value: unknown, type: JSONType | undefined): unknown {
  if (value === null || !type) return value;
  if (type === 'DateTime') return parseDateTime(String(value));
  if (Array.isArray(type)) {
    if (!Array.isArray(value)) throw new Error(`Type mismatch; Expected array but got ${typeof value}`);
    const [elementType] = type;
    return value.map((element, index) =>
      element == null ? element : build(String(index), element, elementType),
    );
  }
  if (typeof value !== 'object') throw new Error(`Type mismatch; Expected object but got ${typeof value}`);
  return build(name, value, type);
}

export function toJSON(value: unknown): string {
  return JSON.stringify(value);
}

export function fromJSONObject<T>(source: object, type: RecordClass<T>): T {
  return build('', source, type);
}

export function fromJSON<T>(text: string, type: RecordClass<T>): T {
  return fromJSONObject(JSON.parse(text), type);
}

/** Returns the value of a JSON text, or the fallback if the text is missing, damaged or null. */
export function parseOr<T>(text: string | null | undefined, fallback: T): T {
  try {
    return text ? (JSON.parse(text) ?? fallback) : fallback;
  } catch {
    return fallback;
  }
}
