import { options } from 'knockout';
import { tryStorage } from './pageStorage';

const SWITCH = 'deferredViewUpdates';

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
