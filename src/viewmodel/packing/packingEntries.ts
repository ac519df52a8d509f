import { type ObservableArray, unwrap } from 'knockout';
import type { PackingColumn } from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import { toggle } from '../../model/data/listMeta';
import { Packing } from '../../model/data/packing';
import type { Job } from '../../model/data/task/job';
import type { Process } from '../../model/data/task/process';
import type { Transaction } from '../../model/data/task/transaction';
import { findCurrentCopy } from '../groupage/findCurrentCopy';
import type { PackingVm } from '../packingVm';
import type { CheckpointSettings } from './packingSettings';
import { PackingEntry } from './row';

/** A data set, or a task with its relatives. */
export interface PackingSource {
  pro: () => Iterable<Process>;
  tra: () => Iterable<Transaction>;
  job: () => Iterable<Job>;
}

type CountName = 'deliver' | 'return' | 'deliverWithGoods' | 'returnWithGoods';

/** Returns the stop, or its consignment if it has only one. */
const mixed = (stop: Transaction): ParentTask => {
  const jobs = [...stop.job()];
  return jobs.length === 1 ? jobs[0]! : stop;
};

const isSameItem = (a: ParentTask, b: ParentTask) =>
  a === b || (a.getLevel() === b.getLevel() && !!a.taskRefId && a.taskRefId === b.taskRefId);

const stopOf = (item: ParentTask): Transaction | undefined =>
  item.getLevel() === 'pro' ? undefined : (item as Job | Transaction).tra()[0];

/** Returns the id that all versions of a stop have, or the id of a tour. */
function placeIdOf(item: ParentTask): string {
  const { refId, taskRefId } = stopOf(item) ?? item;
  return refId || taskRefId;
}

/** The entries for which the driver counts packing, and the active one. */
export const entries = {
  /**
   * @param list gets the entries instead of the screen. The active entry and the data of the exchange then stay as they
   * are.
   */
  createNewPackingStructure(
    source: PackingSource,
    level?: string | null,
    list?: ObservableArray<PackingEntry>,
  ): void {
    const target = list ?? this.packingData;
    const { level: ownLevel, isCollection } = this._getProcessingMode(source);
    const items = this._getPackingItems(source, level || ownLevel);
    const [first, ...others] = items.map((item) => new PackingEntry(item));
    if (first && isCollection) first.collection.push(...items.slice(1));
    target(first ? [first, ...(isCollection ? [] : others)] : []);
    if (target !== this.packingData) return;
    if (first) this._readExchange(items);
    this._keepActiveEntry();
  },

  _getProcessingMode(source: PackingSource): { level: string; isCollection: boolean } {
    const [stop] = source.tra();
    const read = <Name extends 'processingLevel' | 'collection'>(name: Name): CheckpointSettings[Name] => {
      if (name in this.checkpointSettings) return this.checkpointSettings[name];
      const path = `jobPacking.${stop?.checkpoint}.${name}`;
      return (stop && this.mdSettings.getSettings(path)) as CheckpointSettings[Name];
    };
    return { level: read('processingLevel') ?? 'job', isCollection: !!read('collection') };
  },

  _getPackingItems(source: PackingSource, level: string): ParentTask[] {
    if (level === 'mixed') return Array.from(source.tra(), mixed);
    return level === 'pro' || level === 'tra' || level === 'job' ? [...source[level]()] : [];
  },

  /**
   * Reads the address and the remark that are saved for the exchange. Entries of the driver are kept until the screen
   * shows another stop.
   */
  _readExchange(items: readonly ParentTask[]): void {
    const ids = items.map(placeIdOf);
    const isOver = this._exchangeAt.length > 0 && !ids.some((id) => this._exchangeAt.includes(id));
    if (isOver) this._endExchange();
    this._exchangeAt = ids;
    for (const item of items) {
      if (item.getLevel() === 'pro') continue;
      if (stopOf(item)?.palletsStorageRoomActive()) this.viewPalletsStorageActivated(true);
      const { address, remark } = (item as Job).currentStatus.packingExchangeAddInfo ?? {};
      if (address) this.packingAddress(address);
      if (remark) this.packingRemark(remark);
    }
  },

  _endExchange(): void {
    this.packingAddress(undefined);
    this.packingRemark('');
    this.packingAccountTransaction({});
    this.viewPalletsStorageActivated(false);
    this.viewPalletReceiptActivated(false);
  },

  /** Activates the new entry of the task that was active before, or else the first entry. */
  _keepActiveEntry(): void {
    const all = this.packingData();
    const findPresent = (former?: PackingEntry) =>
      former && all.find((entry) => isSameItem(entry.data(), former.data()));
    this.primaryProcess = findPresent(this.primaryProcess);
    const entry = findPresent(this.activePackingData()) ?? all[0];
    if (entry) this.setActiveEntry(entry);
    else this.activePackingData(undefined);
  },

  /** Replaces the tasks of the entries by the module's present copies, because an update creates new ones. */
  _renewItems(entries?: readonly PackingEntry[]): void {
    const set = this.baseVm.groupage.data.peek();
    for (const entry of entries ?? this.packingData()) entry.renew((item) => findCurrentCopy(set, item));
  },

  resetPackingValues(name: CountName): void {
    for (const entry of this.packingData()) for (const [, current] of entry.editPacking()) current[name]('');
  },

  switchPalletsStorageRoomActive(name: CountName): void {
    this.resetPackingValues(name);
    toggle(this.viewPalletsStorageActivated);
  },

  switchPalletReceiptActive(name: CountName): void {
    this.resetPackingValues(name);
    toggle(this.viewPalletReceiptActivated);
  },

  /** Returns the kind of packing that all rows have, or the fallback if they differ. */
  countPackingListValue(
    list: readonly Pick<PackingColumn | Packing, 'packingId'>[] | undefined,
    fallback: string,
  ): string | undefined {
    if (!list?.length) return '';
    const ids = new Set(list.map(({ packingId }) => unwrap(packingId)).filter(Boolean));
    return ids.size > 1 ? fallback : [...ids][0];
  },

  getEmptyPacking(): Packing {
    return new Packing();
  },

  isEmptiesFinished(): boolean {
    return true;
  },
} satisfies ThisType<PackingVm>;
