import { options } from 'knockout';

const SWITCH = 'deferredViewUpdates';

/** Some web views let a page keep nothing; the app then starts as if nothing had been kept. */
function tryStorage<T>(use: (storage: Storage) => T): T | undefined {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}

/**
 * Lets pages follow their view models once per script task instead of once per change. Observables that exist
 * already keep notifying at once.
 */
export function startDeferredUpdates(): void {
  options.deferUpdates = tryStorage((storage) => storage.getItem(SWITCH)) !== 'false';
}

/** Says how the next start of the page has it. */
export function keepDeferredUpdates(enabled: boolean): void {
  tryStorage((storage) => (enabled ? storage.removeItem(SWITCH) : storage.setItem(SWITCH, 'false')));
}
