/** The entry that the page rests on has another one behind it, so that going back does not leave the app. */
const BEHIND = 1;
const RESTING = 2;

/** Adds an entry to the history of the web view; the state also shows in the address. */
function addHistoryEntry(state: number): void {
  const { pathname, search } = location;
  const parameter = /([?&]state=)[^&]*/i;
  const query = parameter.test(search)
    ? search.replace(parameter, `$1${state}`)
    : `${search}${search.includes('?') ? '&' : '?'}state=${state}`;
  history.pushState(state, document.title, pathname + query);
}

/** Makes the web view's "back" a message to the app. */
export class BackNavigation {
  /** @param onBack tells whether there was something to go back in */
  constructor(private readonly onBack: () => boolean) {
    if (!this.hasHistory()) return;
    window.addEventListener('popstate', ({ state }) => this.onHistoryStep(state));
    addHistoryEntry(BEHIND);
    addHistoryEntry(RESTING);
  }

  /** Is called whenever the user sees another page. */
  keepPosition(): void {
    if (!this.hasHistory() || history.state === RESTING) return;
    addHistoryEntry(BEHIND);
    addHistoryEntry(RESTING);
  }

  private onHistoryStep(state: unknown): void {
    if (state !== BEHIND) this.keepPosition();
    else if (this.onBack()) addHistoryEntry(RESTING);
    else history.forward();
  }

  /** Outside a page, in tests of the logic, there is none. */
  private hasHistory(): boolean {
    return typeof history !== 'undefined';
  }
}
