import { type DateTime, moment, parseDateTime } from './date';
import type { Class } from './dependencyInjection';
import { readDecimal } from './numbers';

/**
 * The types of record properties. `@defineProperty('Int') count!: number` converts every written value. An unset
 * property returns a default: an empty text, 0, false or the present time. The value itself is in the backing field
 * "_count", which is null or missing if the property is unset. Stored JSON contains this field.
 */
export type ValueType = 'Str' | 'Int' | 'Float' | 'Bool' | 'DateTime';

export interface PropertyEntry {
  name: string;
  type: ValueType;
  /** Further types in which the property can be read: with "Int" for `net`, there is also `netInt`. */
  getter?: ValueType[];
}

type Stored = string | number | boolean | DateTime | null;

const numberOrNull = (value: number): number | null => (Number.isNaN(value) ? null : value);
const validOrNull = (value: DateTime): DateTime | null => (value.isValid() ? value : null);

function toInt(value: number): number | null {
  return Number.isNaN(value) ? null : value | 0;
}

const setters: Record<ValueType, (value: unknown) => Stored> = {
  Str(value) {
    if (moment.isMoment(value)) return value.isValid() ? value.toISOString() : null;
    if (value === null || value === undefined || typeof value === 'object' || typeof value === 'function')
      return null;
    return String(value) || null;
  },
  Int(value) {
    if (moment.isMoment(value)) return numberOrNull(value.unix());
    if (typeof value === 'string') return toInt(Number.parseInt(value, 10));
    if (typeof value === 'number') return toInt(value);
    return typeof value === 'boolean' ? Number(value) : null;
  },
  Float(value) {
    if (moment.isMoment(value)) return numberOrNull(value.valueOf() / 1000);
    if (typeof value === 'string') return numberOrNull(readDecimal(value));
    if (typeof value === 'number') return numberOrNull(value);
    return typeof value === 'boolean' ? Number(value) : null;
  },
  Bool: Boolean,
  DateTime(value) {
    if (moment.isMoment(value)) return validOrNull(value);
    // Empty texts are not parsed, because every new record has some and parsing takes long.
    if (typeof value === 'string') return value ? validOrNull(parseDateTime(value)) : null;
    return typeof value === 'number' ? validOrNull(moment.unix(value)) : null;
  },
};

type Getter = (stored: Stored | undefined) => unknown;

const numberGetters: Record<ValueType, Getter> = {
  Str: (stored) => (stored == null ? '' : String(stored)),
  Int: (stored) => (stored as number) | 0,
  Float: (stored) => stored ?? 0,
  Bool: Boolean,
  DateTime: (stored) => (stored == null ? moment() : (setters.DateTime(stored) ?? moment())),
};

const getters: Record<ValueType, Record<ValueType, Getter>> = {
  Str: {
    Str: (stored) => stored ?? '',
    Int: (stored) => Number.parseInt(stored as string, 10) | 0,
    Float: (stored) => Number.parseFloat(stored as string) || 0,
    Bool: (stored) => stored != null,
    DateTime: (stored) => (stored == null ? moment() : (setters.DateTime(stored) ?? moment())),
  },
  Int: numberGetters,
  Float: numberGetters,
  Bool: {
    Str: (stored) => (stored == null ? '' : String(stored)),
    Int: (stored) => Number(stored ?? false),
    Float: (stored) => Number(stored ?? false),
    Bool: Boolean,
    DateTime: () => moment(),
  },
  DateTime: {
    Str: (stored) => (stored as DateTime | null)?.toISOString() ?? '',
    Int: (stored) => (stored as DateTime | null)?.unix() ?? 0,
    Float: (stored) => ((stored as DateTime | null)?.valueOf() ?? 0) / 1000,
    Bool: (stored) => stored != null,
    DateTime: (stored) => stored ?? moment(),
  },
};

const declared = new Map<Class, PropertyEntry[]>();

/** The typed properties of a class, those of its base classes first. */
export function getProperties(type: Class): PropertyEntry[] {
  const base = Object.getPrototypeOf(type) as Class | null;
  const inherited = base && base !== Function.prototype ? getProperties(base) : [];
  return [...inherited, ...(declared.get(type) ?? [])];
}

/** Returns the value that was written to a typed property, or null if the property only has its default. */
export const writtenValue = <T extends object, Name extends keyof T & string>(
  record: T,
  name: Name,
): T[Name] | null => (record as Record<string, T[Name]>)[`_${name}`] ?? null;

export function defineOnPrototype(type: Class, entries: PropertyEntry[]): void {
  for (const entry of entries) {
    const backing = `_${entry.name}`;
    const set = setters[entry.type];
    if (!set) throw new Error(`Unknown ValueType: ${entry.type}`);
    const install = (name: string, returnType: ValueType): void => {
      const get = getters[entry.type][returnType];
      if (!get) throw new Error(`Unknown ReturnType: ${returnType}`);
      Object.defineProperty(type.prototype, name, {
        configurable: true,
        get(this: Record<string, Stored>) {
          return get(this[backing]);
        },
        set(this: Record<string, Stored>, value: unknown) {
          this[backing] = set(value);
        },
      });
    };
    install(entry.name, entry.type);
    for (const returnType of entry.getter ?? []) install(entry.name + returnType, returnType);
  }
  declared.set(type, [...(declared.get(type) ?? []), ...entries]);
}

export function defineProperty(type: ValueType, getter?: ValueType[]) {
  return (prototype: object, name: string): void =>
    defineOnPrototype(prototype.constructor as Class, [{ name, type, getter }]);
}

export function defineMember(target: object, members: { name: string; value: unknown }[]): void {
  for (const { name, value } of members) (target as Record<string, unknown>)[name] = value;
}
