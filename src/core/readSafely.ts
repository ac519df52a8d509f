import { ignoreError } from './ignoreError';

/** One text that cannot be read must not keep a driver from all the others: its field stays as a new record has it. */
export function readSafely<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    ignoreError(error);
    return undefined;
  }
}
