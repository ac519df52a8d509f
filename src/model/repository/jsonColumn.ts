import { hasEntries } from '../../core/fields';

/** The text of a JSON column; it stays NULL when there is nothing to write. */
export const toJsonColumn = (fields: object): string | null =>
  hasEntries(fields) ? JSON.stringify(fields) : null;

/** The same for a column that holds one value. */
export const toJsonText = (value: unknown): string | null => (value ? JSON.stringify(value) : null);
