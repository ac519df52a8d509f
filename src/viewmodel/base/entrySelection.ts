/** A list of which one entry can be active. */
export interface EntryList {
  activeData: { (): unknown; (entry: never): unknown };
  _getEntries(): readonly unknown[];
  /** Whether the driver has not read the entry yet. */
  _isNew(entry: never): boolean;
  /** Whether the entry is skipped although it is still in the list, such as a deleted message. */
  _isGone?(entry: never): boolean;
}

/**
 * Activates the first suitable entry, searching from `start` in the direction of `step`. Returns whether there was one.
 */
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

/** Returns the index of the active entry, or -1 if there is none. */
const activeIndexOf = (list: EntryList): number => list._getEntries().indexOf(list.activeData());
const lastOf = (list: EntryList): number => list._getEntries().length - 1;

/**
 * Moves from entry to entry. Each function returns whether it has found one; otherwise the active entry stays the same.
 */
export const selection = {
  selectFirst(): boolean {
    return select(this, 0, 1);
  },

  selectLast(): boolean {
    return select(this, lastOf(this), -1);
  },

  selectNext(): boolean {
    return select(this, activeIndexOf(this) + 1, 1);
  },

  selectPrev(): boolean {
    return select(this, activeIndexOf(this) - 1, -1);
  },

  selectFirstNew(): boolean {
    return select(this, 0, 1, true);
  },

  selectLastNew(): boolean {
    return select(this, lastOf(this), -1, true);
  },

  selectNextNew(): boolean {
    return select(this, activeIndexOf(this) + 1, 1, true);
  },

  selectPrevNew(): boolean {
    return select(this, activeIndexOf(this) - 1, -1, true);
  },
} satisfies ThisType<EntryList>;
