/** Entries of which one is active. */
export interface EntryList {
  activeData: { (): unknown; (entry: never): unknown };
  _getEntries(): readonly unknown[];
  /** The driver has not read it yet. */
  _isNew(entry: never): boolean;
  /** It keeps its place among the others, but nobody is to come upon it. */
  _isGone?(entry: never): boolean;
}

/** Activates the first wanted entry on the way, and tells whether there was one. */
function select(list: EntryList, start: number, step: 1 | -1, onlyNew = false): boolean {
  const entries = list._getEntries() as readonly never[];
  for (let place = start; place >= 0 && place < entries.length; place += step) {
    const entry = entries[place]!;
    if (list._isGone?.(entry) || (onlyNew && !list._isNew(entry))) continue;
    list.activeData(entry);
    return true;
  }
  return false;
}

/** -1 for none. */
const placeOf = (list: EntryList): number => list._getEntries().indexOf(list.activeData());
const lastOf = (list: EntryList): number => list._getEntries().length - 1;

/** The driver's way through a list. Each step tells whether there was an entry; without one, all stays as it is. */
export const selection = {
  selectFirst(): boolean {
    return select(this, 0, 1);
  },

  selectLast(): boolean {
    return select(this, lastOf(this), -1);
  },

  selectNext(): boolean {
    return select(this, placeOf(this) + 1, 1);
  },

  selectPrev(): boolean {
    return select(this, placeOf(this) - 1, -1);
  },

  selectFirstNew(): boolean {
    return select(this, 0, 1, true);
  },

  selectLastNew(): boolean {
    return select(this, lastOf(this), -1, true);
  },

  selectNextNew(): boolean {
    return select(this, placeOf(this) + 1, 1, true);
  },

  selectPrevNew(): boolean {
    return select(this, placeOf(this) - 1, -1, true);
  },
} satisfies ThisType<EntryList>;
