import { options } from 'knockout';

const SWITCH = 'deferredViewUpdates';

/**
 * Lets pages follow their view models once per script task instead of once per change. Observables that exist
 * already keep notifying at once.
 */
export function startDeferredUpdates(): void {
  options.deferUpdates = localStorage.getItem(SWITCH) !== 'false';
}

/** Says how the next start of the page has it. */
export function keepDeferredUpdates(enabled: boolean): void {
  if (enabled) localStorage.removeItem(SWITCH);
  else localStorage.setItem(SWITCH, 'false');
}
