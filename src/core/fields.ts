/**
 * Whether a field is written into stored JSON or a request. Empty lists and records are written, but empty texts, 0 and
 * false are left out.
 */
export const isTruthy = (value: unknown): boolean => Boolean(value);
/** Whether a field has any value, even an empty text, 0 or false. */
export const isPresent = (value: unknown): boolean => value != null;
export const isNotEmpty = (value: unknown): boolean => Array.isArray(value) && value.length > 0;
export const hasEntries = (value: unknown): boolean => value != null && Object.keys(value).length > 0;

/** Returns the fields whose values meet the condition. */
export function keep<T extends object>(condition: (value: unknown) => boolean, fields: T): Partial<T> {
  const kept: Partial<T> = {};
  for (const name of Object.keys(fields) as (keyof T)[])
    if (condition(fields[name])) kept[name] = fields[name];
  return kept;
}
