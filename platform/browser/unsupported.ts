/** An operation that does nothing, for settings that a browser handles by itself or does not need. */
export const noop = (): void => undefined;

/** An operation that throws, for everything that only phones can do, so that it is not reported as done. */
export function throwUnavailable(): never {
  throw new Error('Not available in a browser');
}
