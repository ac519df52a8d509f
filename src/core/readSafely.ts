import { ignoreError } from './ignoreError';

/**
 * Returns the result of `read`, or undefined if it fails. The error is only reported, so that the driver can still see
 * everything else if one text is unreadable.
 */
export function readSafely<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    ignoreError(error);
    return undefined;
  }
}
