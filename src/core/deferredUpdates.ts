import { options } from 'knockout';
import { tryStorage } from './pageStorage';

const SWITCH = 'deferredViewUpdates';

/**
 * Updates pages once per script task instead of after every change. Observables that were created before this call
 * still notify at once.
 */
export function startDeferredUpdates(): void {
  options.deferUpdates = tryStorage((storage) => storage.getItem(SWITCH)) !== 'false';
}

/** Stores whether updates are deferred after the next start of the page. */
export function storeDeferredUpdates(enabled: boolean): void {
  tryStorage((storage) => (enabled ? storage.removeItem(SWITCH) : storage.setItem(SWITCH, 'false')));
}
