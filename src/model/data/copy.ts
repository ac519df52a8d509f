import { isWriteableObservable } from 'knockout';

/**
 * Copies of records. A copy takes over the members that its class declares; what others attached to the source
 * (display states, for instance) stays behind. A member shares its value with the source unless a rule says
 * otherwise, so that `clone()` of a record lists exactly what is special about it. A rule for "remark" also holds
 * for the backing field "_remark".
 */
type Rule = (value: never) => unknown;
type Rules<Name extends PropertyKey> = Partial<Record<Name, Rule>>;

interface Cloneable {
  clone(): unknown;
}

export const isCloneable = (value: unknown): value is Cloneable =>
  typeof (value as Partial<Cloneable> | null | undefined)?.clone === 'function';

/** The target keeps what it has. */
export const kept: Rule = (value) => value;

/** Nested records, or each record of a list, by their own `clone`; what has none is shared. */
export function cloned<V>(value: V): V {
  if (Array.isArray(value)) return value.map(cloned) as V;
  return isCloneable(value) ? (value.clone() as V) : value;
}

/** A new entry, or a new list of new entries, with the same members; records with a `clone` are shared. */
export function copied<V>(value: V): V {
  if (Array.isArray(value)) return value.map(copied) as V;
  if (typeof value !== 'object' || value === null || isCloneable(value)) return value;
  return Object.assign(Object.create(Object.getPrototypeOf(value)), value);
}

/** A new list of the very same elements. */
export function relisted<V>(value: V): V {
  return Array.isArray(value) ? ([...value] as V) : value;
}

/** Plain data, copied to the bottom. */
export function deepCopied<V>(value: V): V {
  return value === null || value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/** Takes over every declared member of `source`; observables stay and get the value. */
export function copyInto<T extends object, Name extends keyof T>(
  target: T,
  source: T,
  rules: Rules<Name>,
): T {
  const to = target as Record<string, unknown>;
  const from = source as Record<string, unknown>;
  for (const name of Object.keys(to)) {
    const rule = (rules as Rules<string>)[name.replace(/^_/, '')];
    if (rule === kept) continue;
    const member = to[name];
    if (isWriteableObservable(member)) {
      const value = (from[name] as typeof member)();
      // Two observable lists over one array would change each other without notice.
      member((rule ?? relisted)(value as never));
    } else {
      to[name] = rule ? rule(from[name] as never) : from[name];
    }
  }
  return target;
}

export function copyOf<T extends object, Name extends keyof T>(source: T, rules: Rules<Name> = {}): T {
  return copyInto(new (source.constructor as new () => T)(), source, rules);
}
