import { hasEntries } from '../../core/fields';

/** Returns the text of a JSON column, or null if there is nothing to store. */
export const toJsonColumn = (fields: object): string | null =>
  hasEntries(fields) ? JSON.stringify(fields) : null;

/** Returns the JSON text of a single value, or null if the value is empty. */
export const toJsonText = (value: unknown): string | null => (value ? JSON.stringify(value) : null);
