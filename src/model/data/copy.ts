import { isWriteableObservable } from 'knockout';

/**
 * Copies of records. A copy has the members that its class declares, but no members that other code has attached to the
 * source, such as a display state. It shares the values with the source, unless a member has a rule. So `clone()` of a
 * record only lists the exceptions. A rule for "remark" also applies to its backing field "_remark".
 */
type Rule = (value: never) => unknown;
type Rules<Name extends PropertyKey> = Partial<Record<Name, Rule>>;

interface Cloneable {
  clone(): unknown;
}

export const isCloneable = (value: unknown): value is Cloneable =>
  typeof (value as Partial<Cloneable> | null | undefined)?.clone === 'function';

/** Keeps the value that the target already has. */
export const notCopied: Rule = (value) => value;

/** Clones a nested record, or each record of a list. Values without a `clone` method are shared. */
export function cloned<V>(value: V): V {
  if (Array.isArray(value)) return value.map(cloned) as V;
  return isCloneable(value) ? (value.clone() as V) : value;
}

/** Copies an object, or each object of a list. Records with a `clone` method are shared. */
export function copied<V>(value: V): V {
  if (Array.isArray(value)) return value.map(copied) as V;
  if (typeof value !== 'object' || value === null || isCloneable(value)) return value;
  return Object.assign(Object.create(Object.getPrototypeOf(value)), value);
}

/** Copies a list, but shares its elements. */
export function copiedList<V>(value: V): V {
  return Array.isArray(value) ? ([...value] as V) : value;
}

/** Copies plain data, including everything in it. */
export function deepCopied<V>(value: V): V {
  return value === null || value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/** Copies every declared member of `source` into `target`. Observables of the target stay and get the new value. */
export function copyInto<T extends object, Name extends keyof T>(
  target: T,
  source: T,
  rules: Rules<Name>,
): T {
  const to = target as Record<string, unknown>;
  const from = source as Record<string, unknown>;
  for (const name of Object.keys(to)) {
    const rule = (rules as Rules<string>)[name.replace(/^_/, '')];
    if (rule === notCopied) continue;
    const member = to[name];
    if (isWriteableObservable(member)) {
      const value = (from[name] as typeof member)();
      // Two observable lists must not share an array: one would change the other without notifying its listeners.
      member((rule ?? copiedList)(value as never));
    } else {
      to[name] = rule ? rule(from[name] as never) : from[name];
    }
  }
  return target;
}

export function copyOf<T extends object, Name extends keyof T>(source: T, rules: Rules<Name> = {}): T {
  return copyInto(new (source.constructor as new () => T)(), source, rules);
}
