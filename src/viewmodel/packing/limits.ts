/*
 * Validates the entered counts of load carriers and moves them by buttons and scans. The checks
 * read the rows of the entries, mostly just the mandatory ones, and combine them with the settings
 * of the checkpoint and the state of the storage room. Changes by a button or a scan go through
 * `_moveCount`, which keeps the sum over all entries in step with the single count. A scan first
 * finds or adds its row and then counts like a button.
 */
import type { MaybeObservable } from 'knockout';
import { decrementValue, incrementValue } from '../../core/numbers';
import type { PackingColumn, PackingRow } from '../../model/data/editPacking';
import { toggle } from '../../model/data/listMeta';
import type { PackingVm } from '../packingVm';
import { countOrZero, isMandatory, readCount } from './row';
import type { CumulativeRow } from './totals';

/**
 * The names of those fields of a cumulative row that can be called without arguments, as
 * observables can. The other fields turn into never and vanish from the union.
 */
type SummedCount = {
  [Name in keyof CumulativeRow]: CumulativeRow[Name] extends () => unknown ? Name : never;
}[keyof CumulativeRow];

/**
 * Tells an entered 0 from a count that cannot be read, which `countOrZero` would treat alike.
 */
const isNumber = (count: MaybeObservable<unknown>) => !Number.isNaN(readCount(count));

/** Compares counts by their numbers, because a typed one is a text. */
const isSameCount = (a: MaybeObservable<unknown>, b: unknown) => Object.is(readCount(a), readCount(b));

/** Checks whether the entered counts are possible and complete, and changes counts by buttons and scans. */
export const limits = {
  // Mode 'deliver' forbids taking more than was given, mode 'return' the reverse: 5 given and 7
  // taken fail in the first and pass in the second. Other modes allow everything. The arguments
  // are used only if both are non-zero; otherwise all mandatory rows are checked. A NaN passes,
  // since comparisons with it are false.
  checkLimitInputValue(deliver?: unknown, returned?: unknown): boolean {
    const mode = this.limitInputValue();
    const isWithin = (given: number, taken: number) =>
      !(mode === 'deliver' ? taken > given : mode === 'return' && given > taken);
    const counts = [deliver, returned].map(countOrZero);
    if (counts[0] && counts[1]) return isWithin(counts[0], counts[1]);
    return this._getMandatoryRows().every(([, current]) =>
      isWithin(readCount(current.deliver), readCount(current.return)),
    );
  },

  // The setting is an expression that sees the module as `self` and the input as `data`. Without a
  // setting, the text 'true' is evaluated.
  checkLimitFirstColumnInputValue(data: unknown): boolean {
    const text = this.checkpointSettings.limitFirstColumnInputValue ?? 'true';
    const name = 'checkLimitFirstColumnInputValue';
    return this._evaluate(text, { self: this, data }, name, 'limitFirstColumnInputValue Syntax', true);
  },

  // The array is new, but the rows in it are those of the entries, so writing to their counts
  // changes the entries.
  _getMandatoryRows(): PackingRow[] {
    const rows: PackingRow[] = [];
    for (const entry of this.packingData()) rows.push(...entry.editPacking().filter(isMandatory));
    return rows;
  },

  /** Whether any count was entered. With `isComplete`, whether all were. */
  isPackingEdited(isComplete = false, isStrict = false): boolean {
    const rows = this._getMandatoryRows();
    const isStored = this.viewPalletsStorageActivated();
    // While the storage room is used, the returned count alone is enough. Without mandatory rows
    // the result is true.
    if (isComplete)
      return rows.every(([, current]) => isNumber(current.return) && (isStored || isNumber(current.deliver)));
    // `isStrict` asks for both counts in the same row, unless the storage room is used.
    return (
      rows.length === 0 ||
      rows.some(
        ([, current]) => isNumber(current.deliver) && (isStored || !isStrict || isNumber(current.return)),
      )
    );
  },

  // Compares with the previous counts by number, so '5' and 5 are no change, and neither are two
  // counts that both read as NaN.
  isPackingReedited(): boolean {
    return this._getMandatoryRows().some(
      ([, current]) =>
        !isSameCount(current.deliver, current.prevDeliver) ||
        !isSameCount(current.return, current.prevReturn),
    );
  },

  /** Whether all missing load carriers have a reason. With `isExcess`, whether any load carriers are missing. */
  isPackingFinished(isExcess = false): boolean {
    if (this.checkNoPackingDiff()) return this.isPackingEdited(true);
    const { exchangeOnly, palletsStorageRoom, useConverseCheckRules } = this.checkpointSettings;
    let result = true;
    for (const entry of this.packingData()) {
      const isDelivering = this._givesFirstFor(entry);
      const leading = isDelivering ? 'deliver' : 'return';
      for (const [target, current] of entry.editPacking()) {
        // Rows without a plan in the leading direction are skipped, and with `exchangeOnly` also
        // those that are not exchanged.
        if (target[leading]() === '' || (exchangeOnly && !target.exchange)) continue;
        const [given, taken] = [readCount(current.deliver), readCount(current.return)];
        // NaN fails `>= 0`, so a count that cannot be read is not finished.
        if (isDelivering && palletsStorageRoom)
          return given >= 0 && (this.viewPalletsStorageActivated() || taken >= 0);
        if (isExcess) {
          result = isDelivering ? given > (taken || 0) : (given || 0) < taken;
          if (result) return true;
          continue;
        }
        const explained = this.countActivePackingDifferences(current);
        const isReturned = isDelivering || useConverseCheckRules;
        // With 10 given, 7 taken and 3 explained, 7 + 3 reaches 10 and the row is covered. With 2
        // explained it is not.
        const isCovered = isReturned
          ? (isDelivering ? taken || 0 : taken) + explained >= given
          : given + explained >= taken;
        if (isCovered) continue;
        result = false;
        // Leaves only the rows of this entry; the loop goes on with the next entry.
        break;
      }
    }
    return result;
  },

  /** Increases a count, and the sum over all entries by the same number. */
  incrementValue<T>(count: T, step = 1, notNegative = false, packingId?: string, name?: SummedCount) {
    return this._moveCount(count, packingId, name, () => incrementValue(count, step || 1, notNegative));
  },

  decrementValue<T>(count: T, step = 1, notNegative = false, packingId?: string, name?: SummedCount) {
    return this._moveCount(count, packingId, name, () => decrementValue(count, step || 1, notNegative));
  },

  // Changes the sum by the same step as the count: 4 to 5 turns a sum of 12 into 13. A sum that is
  // not a number yet starts with the new count. Without a name or a matching cumulative row, only
  // the count moves.
  _moveCount<T, R>(count: T, packingId: string | undefined, name: SummedCount | undefined, move: () => R): R {
    // Has to be read before the move, which may change the observable itself.
    const before = countOrZero(count);
    const moved = move();
    const sum = name && this._findCumulative(packingId)?.[name];
    const after = countOrZero(moved);
    sum?.(isNumber(sum) ? readCount(sum) + after - before : after);
    return moved;
  },

  /**
   * Adds one to the count of a scanned load carrier. Returns the new count, or false if the code does not belong to
   * any.
   */
  checkScannedBarcode(text: string): number | false {
    const entry = this.activePackingData() ?? this.packingData()[0];
    if (!text || !entry) return false;
    const { valid, output } = this.baseVm.checkScannerInput(text, 'qualifiedPacking');
    const id = output?.id;
    if (!valid || !id) return false;
    const { scanCompareValue = 'packingId', chooseNewPackingFromList } = this.checkpointSettings;
    // A function, because the search is repeated after a row was added.
    const find = () =>
      entry
        .editPacking()
        .find(([target]) => countedName(target[scanCompareValue as keyof PackingColumn]) === id);
    let row = find();
    if (!row && chooseNewPackingFromList) {
      const kind = this.setPackingListForView()().find((listed) => listed.id === id);
      if (kind) {
        entry.editPacking.push(this._createOptionalRow(kind, { isFromList: true }));
        if (kind.meta) toggle(kind.meta.checked);
        row = find();
      }
    }
    if (!row) return false;
    const { checkpoint, empties } = this.checkpointSettings;
    // Scans count as `deliver` if the checkpoint gives first and handles empties, or if neither is
    // true. Otherwise they count as `return`.
    const name = this._givesFirstAt(checkpoint) === !!empties ? 'deliver' : 'return';
    this.incrementValue(row[1][name], 1, true, id, name);
    return countOrZero(row[1][name]);
  },
} satisfies ThisType<PackingVm>;

/**
 * Observables are read by calling them, while plain values such as `packingId` are compared as
 * they are.
 */
const countedName = (value: unknown) => (typeof value === 'function' ? value() : value);
