/** For operations that only a phone has, so that nothing is shown as done. */
export function unavailable(): never {
  throw new Error('Not available in a browser');
}
