import { ignoreError } from './ignoreError';

/**
 * Returns the result of `read`, or undefined if it fails. The error is only reported, so that one unreadable text does
 * not keep the driver from all the others.
 */
export function readSafely<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    ignoreError(error);
    return undefined;
  }
}
