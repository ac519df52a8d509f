/** For settings of the phone that the browser does by itself or does without. */
export const withoutEffect = (): void => undefined;

/** For operations that only a phone has, so that nothing is shown as done. */
export function unavailable(): never {
  throw new Error('Not available in a browser');
}
