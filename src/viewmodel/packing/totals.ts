/*
 * Adds up packing counts over the entries of the view model and handles the booking of load
 * carriers to an account. The sums of the counts being entered are observables, so other methods
 * can adjust them after an edit; the sums of saved or planned counts and of differences are
 * computed anew on each call. A booking begins from the entered excess or from a saved booking, is
 * edited in `packingAccountTransaction`, and is then written to the task of each entry.
 */
import { type Observable, observable, observableArray } from 'knockout';
import type { Count, PackingColumn, PackingRow } from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import type { Packing } from '../../model/data/packing';
import {
  type PackingAccountTransaction as AccountTransaction,
  PackingAccountTransaction,
  TransactionType,
} from '../../model/data/packingAccountTransaction';
import type { PackingStatus } from '../../model/data/packingStatus';
import { PackingType } from '../../model/data/packingType';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { PackingVm } from '../packingVm';
import { countOrZero, sumOf } from './row';
import { joinCounts } from './rules';

/** The sums of one kind of packing over all entries. */
export interface CumulativeRow {
  packingId: string;
  targetDeliver: Observable<Count>;
  targetReturn: Observable<Count>;
  deliver: Observable<Count>;
  return: Observable<Count>;
  prevDeliver: Count;
  prevReturn: Count;
  numberOfDifferences: Observable<Count>;
  countOfStatus: Observable<Count>;
}

/**
 * These names drive both the loop in `getPackingCount` and the type of a total. A name added here
 * also needs a start value in `emptyTotal`.
 */
const summed = [
  'targetDeliver',
  'targetReturn',
  'deliver',
  'deliverWithGoods',
  'return',
  'returnWithGoods',
] as const;

export type PackingTotal = Record<(typeof summed)[number], number> & { statusList: PackingStatus[] };

/** A booking to an account while the driver edits it. */
export interface EditedTransaction {
  /**
   * The fields are optional because an empty object stands for "no booking begun".
   */
  accountNo?: string;
  type?: TransactionType;
  packingList?: (() => EditedBooking[]) & ReturnType<typeof observableArray<EditedBooking>>;
}
interface EditedBooking {
  id: string;
  numberOfPacking: Observable<Count>;
  /** How many more load carriers were given than taken back. */
  numberOfDifferences?: number;
}

/**
 * One empty number makes the whole sum NaN, which then counts as 0.
 */
const reasonsOf = ({ differenceList, statusList }: PackingColumn) => [
  sumOf(differenceList(), 'numberOfDifferences') || 0,
  sumOf(statusList(), 'countOfStatus') || 0,
];

/**
 * Copies the values into new observables, so raising a sum does not change the row it came from.
 * The first count is taken over as it is: an empty one stays empty until a second entry is added.
 */
const makeCumulative = ([target, current]: PackingRow): CumulativeRow => {
  const [numberOfDifferences, countOfStatus] = reasonsOf(current);
  return {
    packingId: target.packingId,
    targetDeliver: observable(target.targetDeliver()),
    targetReturn: observable(target.targetReturn()),
    deliver: observable(current.deliver()),
    return: observable(current.return()),
    prevDeliver: current.deliver(),
    prevReturn: current.return(),
    numberOfDifferences: observable<Count>(numberOfDifferences),
    countOfStatus: observable<Count>(countOfStatus),
  };
};

/**
 * Both values are parsed first, so the text "8" and 3 give 11, not "83". Empty counts as 0.
 */
const raise = (total: Observable<Count>, count: unknown) => total(countOrZero(total) + countOrZero(count));

/** Sums over all entries, and bookings to accounts of load carriers. */
export const totals = {
  /** Called by expressions of the settings. */
  joinPackingValues: joinCounts,

  /** Adds up the counts that the driver is entering. */
  getCumulativePacking(): void {
    // A Map keeps the order of insertion, so the sums are listed in the order in which the kinds
    // first appear.
    const byId = new Map<string, CumulativeRow>();
    for (const entry of this.packingData())
      for (const row of entry.editPacking()) {
        const [{ packingId }, current] = row;
        const total = byId.get(packingId);
        if (!total) {
          byId.set(packingId, makeCumulative(row));
          continue;
        }
        const [numberOfDifferences, countOfStatus] = reasonsOf(current);
        raise(total.deliver, current.deliver);
        raise(total.return, current.return);
        raise(total.numberOfDifferences, numberOfDifferences);
        raise(total.countOfStatus, countOfStatus);
      }
    this.cumulativePacking([...byId.values()]);
  },

  _findCumulative(packingId?: string): CumulativeRow | undefined {
    return packingId ? this.cumulativePacking().find((row) => row.packingId === packingId) : undefined;
  },

  _rebuildEntries(isForced: boolean, level?: string): void {
    const { groupage } = this.baseVm;
    // Entries are built anew if that is forced or there are none yet. If the data has no stop,
    // even a forced call only renews the existing ones.
    const isWanted = isForced || this.packingData().length === 0;
    if (isWanted && groupage.data().tra().length > 0) this.createNewPackingStructure(groupage.data(), level);
    else this._renewItems();
  },

  /**
   * Adds up the saved or planned packing. If consignments are entered together, their packing is saved with the first
   * one.
   */
  getPackingCount(rebuild = false, isTarget = false, level?: string): boolean {
    this._rebuildEntries(rebuild, level);
    const result: Record<string, PackingTotal> = {};
    const counted: Packing[] = [];
    for (const entry of this.packingData()) {
      const items: readonly ParentTask[] = entry.collection();
      const isSaved = items.some(({ currentStatus }) => currentStatus.packing.length > 0);
      // Decided per entry, not per task. If the first of two shared consignments has 7 saved and
      // the second has 2 planned, the total is 7; adding the plan of the second would give 9.
      // `isTarget` takes the plan even if something is saved.
      const isPlanned = isTarget || (rebuild && !isSaved);
      for (const { currentStatus, target } of items)
        counted.push(...((isPlanned ? target : currentStatus).packing as Packing[]));
    }
    for (const packing of counted) {
      const total = result[packing.packingId] ?? emptyTotal();
      result[packing.packingId] = total;
      for (const name of summed) total[name] += packing[name] || 0;
      // States are appended, not merged, so the same state from two tasks is listed twice.
      total.statusList.push(...packing.statusList);
    }
    // Written once at the end, so subscribers do not see a half-finished total.
    this.packingCount(result);
    return true;
  },

  /** Adds up the saved differences by their reasons. */
  getPackingDiffCount(rebuild = false): boolean {
    this._rebuildEntries(rebuild);
    this.packingDiffCount = {};
    for (const entry of this.packingData())
      for (const { differenceList } of entry.data().currentStatus.packing as Packing[])
        for (const { reasonText, numberOfDifferences } of differenceList) {
          // The key is the text of the reason, so different codes with the same text share one
          // sum.
          const before = this.packingDiffCount[reasonText]?.numberOfDifferences ?? 0;
          this.packingDiffCount[reasonText] = { numberOfDifferences: before + (numberOfDifferences || 0) };
        }
    return true;
  },

  /** Begins a booking of the load carriers that customers keep. */
  initPackingAccountTransaction(): void {
    const excesses = new Map<string, number>();
    for (const entry of this.packingData())
      for (const [{ packingId }, current] of entry.editPacking()) {
        // Surpluses are not set off between rows: 8 given and 6 taken in one entry, 3 given and 5
        // taken in another, leave an excess of 2, not 0. An empty returned count makes everything
        // given an excess.
        const excess = countOrZero(current.deliver) - countOrZero(current.return);
        if (excess > 0) excesses.set(packingId, (excesses.get(packingId) ?? 0) + excess);
      }
    this._startAccountTransaction(
      '',
      Array.from(excesses, ([id, numberOfDifferences]) => ({
        id,
        numberOfPacking: observable<Count>(0),
        numberOfDifferences,
      })),
    );
  },

  /** Continues with the saved booking. */
  getPackingAccountTransactionFromJob(): boolean {
    this._renewItems();
    // Reading the first entry is enough, because saving writes the same booking to each entry.
    // Without entries or a saved booking, the driver starts with an empty list.
    const item = this.packingData()[0]?.data();
    const [saved] = (item?.currentStatus as JobStatus | undefined)?.packingAccountTransaction ?? [];
    this._startAccountTransaction(
      saved?.accountNo ?? '',
      (saved?.packingList ?? []).map(({ id, numberOfPacking }) => ({
        id,
        numberOfPacking: observable<Count>(numberOfPacking),
      })),
    );
    return true;
  },

  // Sets `type` and `packingList` together, since `_makeAccountTransaction` takes a booking as
  // begun only if both are there.
  _startAccountTransaction(accountNo: string, list: EditedBooking[]): void {
    this.packingAccountTransaction({
      accountNo,
      type: TransactionType.Out,
      packingList: observableArray(list),
    });
  },

  /** Returns the booking, or undefined if none was begun. */
  _makeAccountTransaction(): AccountTransaction | undefined {
    const { accountNo = '', type, packingList } = this.packingAccountTransaction();
    if (!type || !packingList) return undefined;
    // Typed text becomes a number here, and an empty count becomes 0. `numberOfDifferences` is
    // left out of the saved booking.
    return Object.assign(new PackingAccountTransaction(), {
      accountNo,
      type,
      packingList: packingList().map(({ id, numberOfPacking }) =>
        Object.assign(new PackingType(), { id, numberOfPacking: countOrZero(numberOfPacking) }),
      ),
    });
  },

  savePackingAccountTransactionToJobs(): void {
    // Has to come first, so that the booking is written to the current tasks and not to copies
    // that an update has replaced.
    this._renewItems();
    for (const entry of this.packingData()) {
      const item = entry.data();
      // Made inside the loop so that each task owns its booking. If none was begun, an empty one
      // replaces what was saved.
      const transaction = this._makeAccountTransaction() ?? new PackingAccountTransaction();
      (item.currentStatus as JobStatus).packingAccountTransaction = [transaction];
      item.changed = true;
    }
  },
} satisfies ThisType<PackingVm>;

/**
 * Returns a new object and list on each call, because `getPackingCount` changes both while adding
 * up.
 */
const emptyTotal = (): PackingTotal => ({
  targetDeliver: 0,
  targetReturn: 0,
  deliver: 0,
  deliverWithGoods: 0,
  return: 0,
  returnWithGoods: 0,
  statusList: [],
});
