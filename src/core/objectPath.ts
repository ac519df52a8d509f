import { isWriteableObservable } from 'knockout';

type Members = Record<string, unknown>;

/**
 * Returns the value at a dotted path, or undefined if a part of the path is missing. A member whose name is the whole
 * path takes precedence.
 *
 * @param pluck if there is a list on the way, continues with the values of all its elements
 */
// biome-ignore lint/suspicious/noExplicitAny: the caller knows what lies at the path
export function getObjectValue(object: unknown, path?: string | null, pluck = false): any {
  if (object == null || !path) return undefined;
  if (path in Object(object)) return (object as Members)[path];
  let value: unknown = object;
  for (const step of path.split('.')) {
    if (value == null) return undefined;
    if (pluck && Array.isArray(value) && !(step in value))
      value = value.map((element) => (element as Members | null)?.[step]);
    else value = (value as Members)[step];
  }
  return value;
}

/** Returns the object that contains the last member of a path, and the name of that member. Creates missing objects. */
function resolveParent(object: object, path: string, separator: string): [holder: Members, name: string] {
  const steps = path.split(separator);
  const name = steps.pop() as string;
  let holder = object as Members;
  for (const step of steps) {
    const next = (holder[step] || {}) as Members;
    // An existing object is not written again, because some members notify of every write. But if a getter returns a
    // new default each time, this default has to be written. Otherwise, it would be lost.
    if (holder[step] !== next) holder[step] = next;
    holder = next;
  }
  return [holder, name];
}

export function setObjectValue(object: object, path: string, value: unknown, separator = '.'): void {
  const [holder, name] = resolveParent(object, path, separator);
  holder[name] = value;
}

/** Like `setObjectValue`, but writes into an observable at the path instead of replacing it. */
export function setObjectValueCheckKo(object: object, path: string, value: unknown, separator = '.'): void {
  const [holder, name] = resolveParent(object, path, separator);
  const member = holder[name];
  if (isWriteableObservable(member)) member(value);
  else holder[name] = value;
}
