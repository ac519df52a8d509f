import { ignoreError } from '../../core/ignoreError';

/** For clicks and expressions that start something on the device: they go on at once, whatever becomes of it. */
export function start(operation: Promise<unknown>): true {
  operation.catch(ignoreError);
  return true;
}
