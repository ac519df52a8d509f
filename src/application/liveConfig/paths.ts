import type { ComponentRef } from './records';

type Members = Record<string, unknown>;

const isObject = (value: unknown): value is Members => typeof value === 'object' && value !== null;

const segmentsOf = (path: string): string[] => path.split('/').filter(Boolean);

/**
 * Returns the value at a path such as "menu/entries/0". If a value on the way has no members, that value is returned.
 */
export function getObjectValue(object: unknown, path: string): unknown {
  let value = object;
  for (const name of segmentsOf(path)) {
    if (!isObject(value)) return value;
    value = value[name];
  }
  return value;
}

function replaceAt(object: unknown, [name, ...rest]: string[], value: unknown): unknown {
  if (name === undefined) return value;
  const copy = Array.isArray(object) ? [...object] : { ...(isObject(object) ? object : {}) };
  (copy as Members)[name] = replaceAt((copy as Members)[name], rest, value);
  return copy;
}

/**
 * Returns a copy of the object with another value at the path. Unchanged members are shared with the original. Members
 * on the way that are missing, or no objects, become objects.
 */
export const withObjectValue = <T extends object>(object: T, path: string, value: unknown): T =>
  replaceAt(object, segmentsOf(path), value) as T;

/** Removes the quotes from an expression that is only a quoted text. */
export const unpackExpression = (text: string): string =>
  /^(['"])((?:(?!\1)[\s\S])*)\1$/.exec(text)?.[2] ?? text;

/** Joins the parts with "/". Leaves out empty parts, because the path of the root is empty. */
export const joinPath = (...parts: (string | number)[]): string =>
  parts.filter((part) => part !== '').join('/');

export interface Place {
  /** The path of the container. */
  parent: string;
  slotName: string;
  index: number;
}

/** Returns the place of a component, or undefined for the root. */
export function getPlace(path: string): Place | undefined {
  const segments = path.split('/');
  if (segments.length < 3) return undefined;
  const [, slotName, index] = segments.slice(-3);
  return { parent: segments.slice(0, -3).join('/'), slotName, index: Number(index) };
}

export const getSlotPath = ({ parent, slotName }: Pick<Place, 'parent' | 'slotName'>): string =>
  joinPath(parent, 'slots', slotName);

/** Whether a component or slot is inside another component, at any depth. */
export const isWithin = (path: string, ancestor: string): boolean =>
  ancestor === '' ? path !== '' : path.startsWith(`${ancestor}/`);

/**
 * Returns the new path of a component or slot after a component was removed. Returns undefined if it was inside the
 * removed component.
 */
export function getPathAfterRemoval(path: string, removed: string): string | undefined {
  const place = getPlace(removed);
  if (!place || path === removed || isWithin(path, removed)) return undefined;
  const slotPath = getSlotPath(place);
  if (!isWithin(path, slotPath)) return path;
  const [index, ...rest] = path.slice(slotPath.length + 1).split('/');
  return joinPath(slotPath, Number(index) > place.index ? Number(index) - 1 : index, ...rest);
}

/** Removes duplicates, and components that are inside another one of the list. */
export function simplifyRefs(refs: readonly ComponentRef[]): ComponentRef[] {
  const paths = refs.map(({ path }) => path);
  return refs.filter(
    ({ path }, index) => paths.indexOf(path) === index && !paths.some((other) => isWithin(path, other)),
  );
}
