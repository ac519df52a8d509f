/**
 * Uses the local storage. Returns undefined if the web view does not allow that, and the app starts as if nothing were
 * stored.
 */
export function tryStorage<T>(use: (storage: Storage) => T): T | undefined {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}
