import { SQLError } from '../../core/errors';

/** The SQL text that failed, when it is known. */
export type StatementError = Error & { statement?: string };

/** Something in the file is lost, although the engine can read it. */
export class DamageError extends SQLError {}

/** The file cannot be read any more. No other attempt will change that. */
export const isDamage = (error: unknown): boolean =>
  error instanceof DamageError ||
  (error instanceof Error &&
    /file is not a database|disk image is malformed|malformed database schema/.test(error.message));

/** A place cannot be read any more, or there is no room to write: the engines have the same words for both. */
export const isStorageFailure = (error: unknown): boolean =>
  error instanceof Error && /disk I\/O error|disk is full|unable to open database file/.test(error.message);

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
