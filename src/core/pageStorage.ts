/** Some web views let a page keep nothing; the app then starts as if nothing had been kept. */
export function tryStorage<T>(use: (storage: Storage) => T): T | undefined {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}
