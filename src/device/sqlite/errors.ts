import { SQLError } from '../../core/errors';

/** The SQL text that failed, when it is known. */
export type StatementError = Error & { statement?: string };

/** Something in the file is lost, although the engine can read it. */
export class DamageError extends SQLError {}

/** What engines say of a place that holds something else than it should. */
export const PLACE_LOST = 'database disk image is malformed';

/** The file cannot be read any more. No other attempt will change that. */
export const isDamage = (error: unknown): boolean =>
  error instanceof DamageError ||
  (error instanceof Error &&
    (error.message.includes(PLACE_LOST) ||
      /file is not a database|malformed database schema/.test(error.message)));

/** What engines say of a place that they could not read or write: it is lost, or the storage sleeps or is full. */
export const PLACE_FAILED = 'disk I/O error';

export const isStorageFailure = (error: unknown): boolean =>
  error instanceof Error &&
  (error.message.includes(PLACE_FAILED) || /disk is full|unable to open database file/.test(error.message));

/** The same may succeed later, with the same database. */
export const mayPass = (error: unknown): boolean =>
  isStorageFailure(error) || (error instanceof Error && /locked|out of memory/.test(error.message));

/** Another page of the app holds the databases. */
export const isInUse = (error: unknown): boolean =>
  error instanceof Error && /open in another tab/.test(error.message);

/** A later version of the app has written the database. This one does not know its form. */
export class NewerDatabaseError extends SQLError {
  constructor(readonly version: number) {
    super(`The database is of the later version ${version}`);
  }
}

/** Plugins and callbacks fail with anything; what reaches a promise is an error. */
export function toError(reason: unknown): StatementError {
  if (reason instanceof Error) return reason;
  if (reason == null) return new SQLError('Unknown error');
  const { message, statement } = reason as { message?: string; statement?: string };
  return message || statement ? new SQLError(message, statement) : new SQLError(String(reason));
}
