import { isWriteableObservable } from 'knockout';

type Members = Record<string, unknown>;

/**
 * The value at a dotted path, or nothing when a step of it is missing. A member named like the whole path comes
 * first.
 *
 * @param pluck goes on with a list met on the way as with the list of its elements' values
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

/** The object that holds the last member of a path, and that member's name; missing objects are made. */
function makeWay(object: object, path: string, separator: string): [holder: Members, name: string] {
  const steps = path.split(separator);
  const name = steps.pop() as string;
  let holder = object as Members;
  for (const step of steps) {
    const next = (holder[step] || {}) as Members;
    // What is there is not written again: some members tell of every write. A default that nobody holds yet is not there.
    if (holder[step] !== next) holder[step] = next;
    holder = next;
  }
  return [holder, name];
}

export function setObjectValue(object: object, path: string, value: unknown, separator = '.'): void {
  const [holder, name] = makeWay(object, path, separator);
  holder[name] = value;
}

/** Like `setObjectValue`, but an observable found at the path keeps its place and takes the value. */
export function setObjectValueCheckKo(object: object, path: string, value: unknown, separator = '.'): void {
  const [holder, name] = makeWay(object, path, separator);
  const member = holder[name];
  if (isWriteableObservable(member)) member(value);
  else holder[name] = value;
}
