import { SQLError } from '../../core/errors';

/** The SQL text that failed, when it is known. */
export type StatementError = Error & { statement?: string };

/** A part of the data is lost, although the engine can read the file. */
export class DamageError extends SQLError {}

/** The engine's error text for a part of the file with wrong content. */
export const CORRUPTION_MESSAGE = 'database disk image is malformed';

/** Whether the file is damaged, so that further attempts would fail as well. */
export const isDamage = (error: unknown): boolean =>
  error instanceof DamageError ||
  (error instanceof Error &&
    (error.message.includes(CORRUPTION_MESSAGE) ||
      /file is not a database|malformed database schema/.test(error.message)));

/**
 * The engine's error text for a part of the file that it cannot read or write: the part is lost, or the storage is
 * asleep or full.
 */
export const IO_ERROR_MESSAGE = 'disk I/O error';

export const isStorageFailure = (error: unknown): boolean =>
  error instanceof Error &&
  (error.message.includes(IO_ERROR_MESSAGE) ||
    /disk is full|unable to open database file/.test(error.message));

/** Whether the same operation may succeed later with the same database. */
export const isTransientError = (error: unknown): boolean =>
  isStorageFailure(error) || (error instanceof Error && /locked|out of memory/.test(error.message));

/** Whether another page of the app has opened the databases. */
export const isInUse = (error: unknown): boolean =>
  error instanceof Error && /open in another tab/.test(error.message);

/** The database was written by a later version of the app, and this version cannot read it. */
export class NewerDatabaseError extends SQLError {
  constructor(readonly version: number) {
    super(`The database is of the later version ${version}`);
  }
}

/** Converts the reason of a failure to an error, because plugins and callbacks may throw anything. */
export function toError(reason: unknown): StatementError {
  if (reason instanceof Error) return reason;
  if (reason == null) return new SQLError('Unknown error');
  const { message, statement } = reason as { message?: string; statement?: string };
  return message || statement ? new SQLError(message, statement) : new SQLError(String(reason));
}
