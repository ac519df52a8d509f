/**
 * States of two entries in the browser's history. The page stays on the second one, so a step back leads to the first
 * one and does not leave the app.
 */
const BACK_ENTRY = 1;
const PAGE_ENTRY = 2;

/** Adds an entry to the history of the web view. The address gets the parameter `state`, too. */
function addHistoryEntry(state: number): void {
  const { pathname, search } = location;
  const parameter = /([?&]state=)[^&]*/i;
  const query = parameter.test(search)
    ? search.replace(parameter, `$1${state}`)
    : `${search}${search.includes('?') ? '&' : '?'}state=${state}`;
  history.pushState(state, document.title, pathname + query);
}

/** Calls the app when the user goes back in the history of the web view, for example with the browser's back button. */
export class BackNavigation {
  /** @param onBack goes back in the app; returns false if no module is open */
  constructor(private readonly onBack: () => boolean) {
    if (!this.hasHistory()) return;
    window.addEventListener('popstate', ({ state }) => this.onHistoryStep(state));
    addHistoryEntry(BACK_ENTRY);
    addHistoryEntry(PAGE_ENTRY);
  }

  /** Restores the two entries if the page is not on the second one. Called whenever the user sees another page. */
  keepPosition(): void {
    if (!this.hasHistory() || history.state === PAGE_ENTRY) return;
    addHistoryEntry(BACK_ENTRY);
    addHistoryEntry(PAGE_ENTRY);
  }

  private onHistoryStep(state: unknown): void {
    if (state !== BACK_ENTRY) this.keepPosition();
    else if (this.onBack()) addHistoryEntry(PAGE_ENTRY);
    else history.forward();
  }

  /** Whether there is a history. Tests that run without a page have none. */
  private hasHistory(): boolean {
    return typeof history !== 'undefined';
  }
}
