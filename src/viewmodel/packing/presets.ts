import { observableArray } from 'knockout';
import type { Count, PackingRow } from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import { OrderState } from '../../model/data/orderState';
import type { Process } from '../../model/data/task/process';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import type { PackingVm } from '../packingVm';
import { countOrZero, isMandatory, type PackingEntry, readCount, type Side } from './row';
import { joinCounts } from './rules';

export interface PresetParameters {
  presetMode?: boolean;
  usePickupJob?: boolean;
  /**
   * The checkpoint whose counts are added to the other entry: from loading to delivery, or from delivery to loading.
   */
  copy?: string;
  finish?: boolean;
  /** Leaves out the line items of consignments. */
  prev?: boolean;
  exchangeOnly?: boolean;
}

/** The rules by which the counts of one entry are combined with those of another one. */
export interface CalcRules {
  operationExchanged: string;
  operationDeliver: string;
  convertDelivered?: boolean;
  convertExchanged?: boolean;
  editMandatory?: boolean;
}

const adding: CalcRules = { operationExchanged: 'add', operationDeliver: 'add' };

/** Whether a count is empty, or 0 without a reason. */
const isOpen = ([, current]: PackingRow, side: Side) => {
  const count = readCount(current[side]);
  return Number.isNaN(count) || (count === 0 && current.differenceList().length === 0);
};

const isExchanged = ([target]: PackingRow) => target.exchange === true;

const hasSavedPacking = (entry: PackingEntry) => entry.data().currentStatus.packing.length > 0;

const findRow = (entry: PackingEntry, id: string) =>
  entry.editPacking().find(([target]) => target.packingId === id);

/** Adds a count to the same count of another entry. A sum that is 0 or not a number is not written. */
function addCount(entry: PackingEntry, [{ packingId }, from]: PackingRow, side: Side): void {
  const field = findRow(entry, packingId)?.[1][side];
  if (!field) return;
  const own = readCount(field);
  const sum = (own || 0) + readCount(from[side]);
  if (sum) field(sum);
}

/** Presets counts for the driver: from the plan, from other stops and from each other. */
export const presets = {
  checkGetPresetData(parameters: PresetParameters, empties = false): boolean {
    const { presetMode, usePickupJob, copy = '', finish, prev, exchangeOnly } = parameters;
    if (!presetMode) return false;
    this._renewItems();
    const copiesPickup = isLoadingCheckpoint(copy);
    const find = (isLoading: boolean) =>
      this.packingData().find((entry) => {
        const { checkpoint, currentStatus } = entry.data();
        return isLoadingCheckpoint(checkpoint) === isLoading && currentStatus.orderState > OrderState.ARRIVED;
      });
    const activate = (entry: PackingEntry) => {
      this.activeIndex = this.packingData().indexOf(entry);
    };

    const isDeliveryPreset = usePickupJob ? copy !== '' : copiesPickup || copy === '';
    const delivery = isDeliveryPreset ? find(false) : undefined;
    if (delivery) {
      this._fillFromItem(delivery, { takesDeliver: true, exchangeOnly, empties });
      activate(delivery);
    }

    const pickup = usePickupJob || (finish && copiesPickup) ? find(true) : undefined;
    if (!pickup) return !!delivery;
    this._fillFromItem(pickup, { takesReturn: true, fromPositions: !prev, exchangeOnly, preset: true });
    let receiver = delivery;
    if (!delivery || copy !== '') {
      this._fillFromItem(pickup, { takesReturn: true, exchangeOnly });
      receiver = pickup;
      if (!delivery || !copiesPickup) activate(pickup);
    }
    if (!prev && receiver) this.presetPackingFromDiffCheckpoint(receiver, pickup);
    if (copy !== '' && delivery) {
      const [to, from] = copiesPickup ? [delivery, pickup] : [pickup, delivery];
      this.copyPackingFromDiffCheckpoint(to, from, copiesPickup);
      from.editPacking([]);
    }
    return true;
  },

  presetPackingFromDiffCheckpoint(target: PackingEntry, source: PackingEntry): void {
    for (const row of source.presetPacking().filter(isMandatory)) addCount(target, row, 'return');
  },

  copyPackingFromDiffCheckpoint(target: PackingEntry, source: PackingEntry, isReturn: boolean): void {
    const side = isReturn ? 'return' : 'deliver';
    for (const row of source.editPacking().filter(isExchanged)) addCount(target, row, side);
  },

  /**
   * Adds up the exchange of the whole tour in one entry, which becomes the first one. If its counts were saved before,
   * nothing is added: they already include the other entries, and corrections by the driver.
   */
  getProcessPacking(
    withJobs: boolean,
    isInverse: boolean,
    minimumOrderState: number,
    rules?: Partial<Record<'pickup' | 'deliver' | 'process', CalcRules>>,
  ): void {
    const fill = (entry: PackingEntry) =>
      this._fillFromItem(entry, { takesDeliver: true, takesReturn: true, exchangeOnly: true });
    const choose = (entry: PackingEntry) => {
      this.primaryProcess = entry;
      this.setActiveEntry(entry);
    };
    this.primaryProcess = undefined;
    const jobs = observableArray<PackingEntry>();
    for (const entry of this.packingData()) {
      fill(entry);
      if (isInverse) this.invertProcessPackingData(entry);
      const item: ParentTask = entry.data();
      if (!withJobs || item.getLevel() !== 'pro') continue;
      for (const stop of (item as Process).tra()) {
        const isLoading = isLoadingCheckpoint(stop.checkpoint);
        if (!this.primaryProcess && !isLoading) choose(entry);
        this.createNewPackingStructure(stop, 'job', jobs);
        for (const job of hasSavedPacking(entry) ? [] : jobs()) {
          if (!(job.data().currentStatus.orderState >= minimumOrderState)) continue;
          fill(job);
          this.copyPackingFromJob(entry, job, rules?.[isLoading ? 'pickup' : 'deliver'] ?? adding);
        }
      }
    }
    const [first] = this.packingData();
    const primary: PackingEntry | undefined = this.primaryProcess ?? first;
    if (!primary || !first) return;
    if (!this.primaryProcess) choose(primary);
    const list = [...this.packingData()];
    list[list.indexOf(primary)] = first;
    list[0] = primary;
    this.packingData(list);
    for (const entry of hasSavedPacking(primary) ? [] : list.slice(1))
      this.copyPackingFromJob(primary, entry, rules?.process ?? adding);
    for (const [, current] of primary.editPacking())
      for (const side of ['deliver', 'return'] as const) if (readCount(current[side]) < 0) current[side](0);
  },

  copyPackingFromJob(target: PackingEntry, source: PackingEntry, rules: CalcRules): void {
    for (const row of source.editPacking().filter(isExchanged)) {
      const [{ packingId }, from] = row;
      const [given, taken] = [countOrZero(from.deliver), countOrZero(from.return)];
      for (const [planned, current] of target.editPacking()) {
        if (planned.packingId !== packingId) continue;
        const { operationExchanged, operationDeliver, convertExchanged, convertDelivered } = rules;
        const join = (side: Side, other: number, operation: string) =>
          current[side](joinCounts(countOrZero(current[side]), other, operation));
        join('return', convertExchanged ? given : taken, operationExchanged);
        join('deliver', convertDelivered ? taken : given, operationDeliver);
        const isCounted = countOrZero(current.return) > 0 || countOrZero(current.deliver) > 0;
        if (rules.editMandatory && isCounted) planned.optional = false;
      }
    }
  },

  invertProcessPackingData(entry: PackingEntry): void {
    for (const [, current] of entry.editPacking()) {
      const given = current.deliver();
      current.deliver(current.return());
      current.return(given);
    }
  },

  /** Fills in the planned counts where the driver has entered none. */
  inheritPackingFromTarget(): void {
    this._inherit((row, [leading, following], write) => {
      const [target, current] = row;
      if (Number.isNaN(readCount(current[leading]))) write(leading, target[leading]());
      const staysOpen = leading === 'deliver' && this.checkpointSettings.palletsStorageRoom;
      if (!staysOpen && isOpen(row, following)) write(following, current[leading]());
      if (current.differenceList().length === 0) current.differenceList([...target.differenceList()]);
      if (current.statusList().length === 0) current.statusList([...target.statusList()]);
    });
  },

  /**
   * Presets the second count of a row with the first one: as many load carriers are taken back as were given, or the
   * other way round.
   */
  inheritPackingFromCurrent(): void {
    this._inherit((row, [leading, following], write) => {
      if (isOpen(row, following)) write(following, row[1][leading]());
    });
  },

  /**
   * Calls `fill` for each mandatory row. The counts that `fill` writes are also added up over all entries. The count of
   * the first entry replaces the former sum.
   */
  _inherit(
    fill: (
      row: PackingRow,
      sides: readonly [leading: Side, following: Side],
      write: (side: Side, count: Count) => void,
    ) => void,
  ): void {
    this.packingData().forEach((entry, index) => {
      const sides = this._givesFirstFor(entry)
        ? (['deliver', 'return'] as const)
        : (['return', 'deliver'] as const);
      for (const row of entry.editPacking().filter(isMandatory))
        fill(row, sides, (side, count) => {
          row[1][side](count);
          const sum = this._findCumulative(row[0].packingId)?.[side];
          sum?.(index === 0 ? count : countOrZero(sum) + countOrZero(count));
        });
    });
  },
} satisfies ThisType<PackingVm>;
