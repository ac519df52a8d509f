import { ignoreError } from '../../core/ignoreError';

/**
 * Lets a click or an expression continue without waiting for an operation. If the operation fails, this is only
 * reported.
 */
export function runInBackground(operation: Promise<unknown>): true {
  operation.catch(ignoreError);
  return true;
}
