import { moment } from './date';
import { getProperties } from './defineProps';
import type { Class } from './dependencyInjection';

type Members = Record<string, unknown>;

const classOf = (value: object): Class | undefined => Object.getPrototypeOf(value)?.constructor;

/** Compares properties of `defineProps.ts` by what their getters return, so an unset text equals an empty one. */
function equalProperties(a: Members, b: Members, type: Class, compared: Set<string>): boolean {
  return getProperties(type).every(({ name, type }) => {
    const backing = `_${name}`;
    compared.add(name).add(backing);
    // The getter of an unset date-time returns the present time, which differs each time. So date-times are compared by
    // their stored values.
    return type === 'DateTime'
      ? deepEquals(a[backing] ?? null, b[backing] ?? null)
      : deepEquals(a[name], b[name]);
  });
}

export function deepEquals(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  if (moment.isDuration(a) && moment.isDuration(b)) return a.toISOString() === b.toISOString();
  if (moment.isMoment(a) && moment.isMoment(b)) return a.toISOString() === b.toISOString();
  if (Array.isArray(a) || Array.isArray(b))
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((element, index) => deepEquals(element, b[index]))
    );

  const [left, right] = [a as Members, b as Members];
  const type = classOf(a);
  const compared = new Set<string>();
  if (type && type === classOf(b) && !equalProperties(left, right, type, compared)) return false;
  return [...Object.keys(a), ...Object.keys(b)].every(
    (name) => compared.has(name) || deepEquals(left[name], right[name]),
  );
}
