/*
 * Ties the counts of given and taken load carriers to the reasons and states that explain them.
 * Codes from the settings and the master data go to the entries, which hold an input for each
 * code, and the save methods copy the positive inputs to the current column of the active row.
 * Sums over the inputs therefore see numbers that are not saved yet, while sums over a column see
 * the saved lists. The methods run with the PackingVm as `this` and share its settings, entries
 * and observables.
 */
import type { MdPacking } from '../../masterData/mdPacking';
import type { DifferenceEntry, PackingColumn, PackingRow, StatusEntry } from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import type { PackingVm } from '../packingVm';
import { chooseListed } from './packingSettings';
import { countOrZero, type PackingEntry, readCount, sumOf } from './row';
import {
  type Comparison,
  type Counts,
  coversGap,
  hasNoGap,
  savedShowsDifference,
  showsDifference,
} from './rules';

/**
 * The plan comes from the first column of the row, the entered counts from the second.
 */
const countsOf = ([target, current]: PackingRow): Counts => ({
  target: readCount(target.targetDeliver),
  deliver: readCount(current.deliver),
  return: readCount(current.return),
});

/**
 * A count of 0 is filled. A check for truthiness would drop it together with the empty ones.
 */
const isFilled = (count: unknown) => count !== undefined && count !== null && count !== '';

/** Adds the counts that are not empty. The sum is NaN if one of them is not a number. */
const sumFilled = (list: readonly object[], name: string) =>
  sumOf(
    list.filter((entry) => isFilled((entry as Record<string, () => unknown>)[name]!())),
    name,
  );

/** The reasons for missing load carriers, and the states of exchanged load carriers. */
export const differences = {
  getDifferenceReasonCodes(): ReturnType<MdPacking['getDifferenceReasonCodes']> {
    return this.baseVm.groupage.getDifferenceReasonCodes();
  },

  getPackingStatusList(): ReturnType<MdPacking['getPackingStatusList']> {
    return this.baseVm.groupage.getPackingStatusList();
  },

  // Evaluates the setting to a list of names, picks the matching codes of the groupage module and
  // publishes them in `differenceReasonCodes`. The result is false if no code is left, so a caller
  // can tell whether there is anything to choose from.
  getReasonCodes(): boolean {
    const inputs = { self: this, item: this.activePackingData() };
    const names = this._evaluate(
      this.checkpointSettings.differenceReasonCodes,
      inputs,
      'getReasonCodes',
      'differenceReasonCodes Syntax: ',
      [],
    );
    const codes = chooseListed(names, this.getDifferenceReasonCodes() as string[], (code) => [code]);
    this.differenceReasonCodes(codes);
    return codes.length > 0;
  },

  getStatusList(): boolean {
    const codes = this.getPackingStatusList() as string[];
    this.statusList(codes);
    return codes.length > 0;
  },

  /** Whether missing load carriers need no reason at this checkpoint. Determined once for the module. */
  checkNoPackingDiff(): boolean {
    return this._decideOnce('noPackingDiff', {});
  },

  /** Whether missing load carriers need no reason while the storage room is used. Determined once for the module. */
  checkNoPackingDiffActivatedPalletsStorageRoom(): boolean {
    return this._decideOnce('noPackingDiffActivatedPalletsStorageRoom', { self: this.baseVm });
  },

  // Keeps the decision in the field of the same name. A stored false counts as decided too,
  // because the check is for undefined. Without a rule nothing is stored and the answer is false,
  // so a later call can still decide once the settings have a rule.
  _decideOnce(name: 'noPackingDiff' | 'noPackingDiffActivatedPalletsStorageRoom', scope: object): boolean {
    const rule = this.checkpointSettings[name];
    if (this[name] === undefined && rule !== undefined)
      this[name] = !!this.codeBinder.createBinding(rule, this.baseVm, scope)();
    return !!this[name];
  },

  // Gathers what the functions in `rules` need besides the counts. It is built anew for each
  // check, since the accepted mode is an observable that can change between calls.
  _getComparison(checkpoint = ''): Comparison {
    const { useConverseCheckRules, valuesForPackingDiffWithAccepted } = this.checkpointSettings;
    return {
      isLoading: isLoadingCheckpoint(checkpoint),
      isAccepted: !!this.useAcceptedDeliver(),
      values: valuesForPackingDiffWithAccepted,
      isConverse: useConverseCheckRules,
    };
  },

  // The storage room is checked first, because the second call fixes its decision for the module
  // and should not run before the room is in use.
  checkPackingDifference(item: ParentTask, row: PackingRow): boolean {
    if (this.viewPalletsStorageActivated() && this.checkNoPackingDiffActivatedPalletsStorageRoom())
      return false;
    return showsDifference(this._getComparison(item.checkpoint), countsOf(row));
  },

  /** Whether a saved packing shows a difference. With `anySaved`, whether any packing was saved. */
  checkPackingDiff(anySaved = false, rebuild = false): boolean {
    this._rebuildEntries(rebuild);
    return this.packingData().some((entry) => {
      const { checkpoint, currentStatus } = entry.data();
      // Here the counts do not matter: one saved packing in one of the entries is enough.
      if (anySaved) return currentStatus.packing.length > 0;
      const comparison = this._getComparison(checkpoint);
      return currentStatus.packing.some(({ targetDeliver, deliver, return: returned }) =>
        savedShowsDifference(comparison, { target: targetDeliver, deliver, return: returned }),
      );
    });
  },

  /** Whether the entered reasons explain all missing load carriers. */
  getPackingDifference(entry: PackingEntry, row: PackingRow): boolean {
    // The checkpoint is that of the settings here, not that of the entry's task as in
    // `checkPackingDifference`.
    const comparison = this._getComparison(this.checkpointSettings.checkpoint);
    return coversGap(comparison, countsOf(row), this.countPackingDifferences(entry));
  },

  /**
   * Whether the driver can increase the count of this reason. It is not possible if all missing load carriers have a
   * reason, or if too many different reasons are used.
   */
  checkClickPackingDiffIncrementValue(code: string, isPlainGap = false): boolean {
    const entry = this.activePackingData();
    const row = entry?.activeEditPacking();
    if (!entry || !row) return false;
    const inputs = entry.editPackingDifferences();
    const used = Object.values(inputs).filter(({ numberOfDifferences: count }) => countOrZero(count) !== 0);
    const { maxNumberOfDifferenceReasonCodes: limit = 4 } = this.checkpointSettings;
    // With 10 given and 7 taken the plain gap is 3. Once the inputs add up to 3, no reason can be
    // increased further.
    if (this.countPackingDifferences(entry) === this._getGap(row, isPlainGap)) return false;
    // At the limit, which is 4 by default, a reason that already has a count can still grow, but a
    // new one cannot be started.
    return used.length < limit || countOrZero(inputs[code]?.numberOfDifferences) > 0;
  },

  // Returns the number of load carriers that need a reason, without a sign. Empty counts are 0
  // here. The order of the cases matters: accepted counts come before `editOnlyDifferences`, and
  // `isPlain` skips both, which leaves the distance between given and taken.
  _getGap([target, current]: PackingRow, isPlain: boolean): number {
    const [planned, given, taken] = [target.targetDeliver, current.deliver, current.return].map(countOrZero);
    const { valuesForPackingDiffWithAccepted: values, editOnlyDifferences } = this.checkpointSettings;
    const isAccepted = !isPlain && this.useAcceptedDeliver();
    // An empty or zero given count falls back to the plan: with 10 planned, nothing given and 7
    // taken, the gap is 3.
    if (isAccepted && values === 'return') return Math.abs(taken! - (given || planned)!);
    if (isAccepted && values === 'accepted') return Math.abs(given! - planned!);
    if (!isPlain && editOnlyDifferences) return Math.abs(given!);
    return Math.abs(given! - taken!);
  },

  /** Deletes the reasons of a row if no load carriers are missing. */
  checkActivePackingDiff(row: PackingRow): boolean {
    // Which of the two rules applies depends on the storage room. If it says that no reason is
    // needed, the saved reasons stay untouched. The result is true in either case, so it tells
    // nothing about the gap.
    const isUnexplained = this.viewPalletsStorageActivated()
      ? this.checkNoPackingDiffActivatedPalletsStorageRoom()
      : this.checkNoPackingDiff();
    if (isUnexplained) return true;
    const entry = this.packingData()[this.activeIndex];
    const comparison = this._getComparison(entry?.data().checkpoint);
    if (hasNoGap(comparison, countsOf(row))) row[1].differenceList([]);
    return true;
  },

  // Hides the field only if just differences are edited, the column has no saved reason and its
  // count is 0 or empty.
  showEditFieldForEditOnlyDifference(current?: PackingColumn): boolean {
    const { checkpoint = '', editOnlyDifferences, useConverseCheckRules } = this.checkpointSettings;
    if (!current || !editOnlyDifferences || this.countActivePackingDifferences(current) !== 0) return true;
    // The converse rules swap the column: loading looks at `deliver` and other checkpoints at
    // `return`, but with the converse rules it is the other way round.
    const isDeliver = isLoadingCheckpoint(checkpoint) !== !!useConverseCheckRules;
    return countOrZero(isDeliver ? current.deliver : current.return) > 0;
  },

  // With an entry, only that one is prepared and its own result is returned. Without one, all
  // entries are prepared before the saved reasons are loaded into them.
  initPackingDifferences(entry: PackingEntry | null | undefined, codes: string[]): boolean {
    if (entry) return entry.initPackingDifferences(codes);
    for (const each of this.packingData()) each.initPackingDifferences(codes);
    return this.loadPackingDifferences();
  },

  loadPackingDifferences(entry?: PackingEntry): boolean {
    if (entry) return entry.loadPackingDifferences();
    for (const each of this.packingData()) each.loadPackingDifferences();
    return true;
  },

  // Works on the active row of the entry and returns false if there is none. Reasons without a
  // positive count are dropped, so clearing an input also removes its saved reason.
  savePackingDifferences(entry: PackingEntry): boolean {
    const current = entry.activeEditPacking()?.[1];
    if (!current) return false;
    const inputs: DifferenceEntry[] = Object.values(entry.editPackingDifferences());
    const list = inputs.filter(({ numberOfDifferences }) => countOrZero(numberOfDifferences) > 0);
    current.differenceList(list);
    const sum = sumOf(list, 'numberOfDifferences');
    const isLoading = isLoadingCheckpoint(entry.data().checkpoint);
    const [given, taken] = isLoading ? [current.return, current.deliver] : [current.deliver, current.return];
    // If the driver enters only differences, the other count follows from them: at a checkpoint
    // that is not for loading, 10 delivered with 3 explained gives 7 returned. Without reasons the
    // count stays as it is.
    if (this.checkpointSettings.editOnlyDifferences && sum !== 0) taken(countOrZero(given) - sum);
    // An empty count becomes 0, so that the row counts as entered.
    if (!taken()) taken(0);
    return true;
  },

  /** Returns how many load carriers have a reason in the input fields. */
  countPackingDifferences(entry: PackingEntry): number {
    return sumFilled(Object.values(entry.editPackingDifferences()), 'numberOfDifferences');
  },

  /** Returns how many load carriers of a row have a reason. */
  countActivePackingDifferences({ differenceList }: PackingColumn): number {
    return sumOf(differenceList(), 'numberOfDifferences');
  },

  initPackingStatus(entry: PackingEntry | null | undefined, codes: string[]): boolean {
    if (entry) return entry.initPackingStatus(codes);
    for (const each of this.packingData()) each.initPackingStatus(codes);
    return this.loadPackingStatus();
  },

  loadPackingStatus(entry?: PackingEntry): boolean {
    if (entry) return entry.loadPackingStatus();
    for (const each of this.packingData()) each.loadPackingStatus();
    return true;
  },

  // The states determine the count here: 2 in one state and 3 in another make 5. The sum goes to
  // `return` when loading and to `deliver` otherwise, and replaces what was there.
  savePackingStatus(entry: PackingEntry): boolean {
    const current = entry.activeEditPacking()?.[1];
    if (!current) return false;
    const inputs: StatusEntry[] = Object.values(entry.editPackingStatus());
    // The list has to be stored first, because the sum below is read from the column.
    current.statusList(inputs.filter(({ countOfStatus }) => countOrZero(countOfStatus) > 0));
    const isLoading = isLoadingCheckpoint(entry.data().checkpoint);
    current[isLoading ? 'return' : 'deliver'](this.countActivePackingStatus(current));
    return true;
  },

  // Sums the input fields, so it includes states that are not saved yet. Empty fields are left
  // out, as they would spoil the sum.
  countPackingStatus(entry: PackingEntry): number {
    return sumFilled(Object.values(entry.editPackingStatus()), 'countOfStatus');
  },

  // Sums the saved list. `savePackingStatus` puts only positive counts there, so empty ones need
  // no filter.
  countActivePackingStatus({ statusList }: PackingColumn): number {
    return sumOf(statusList(), 'countOfStatus');
  },
} satisfies ThisType<PackingVm>;
