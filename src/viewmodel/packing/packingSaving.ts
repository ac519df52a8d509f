/*
 * Turns the edited rows of an entry into plain model objects and writes them to the current status
 * of its task. savePackingInfoToJob picks the entries and hands each to savePackingToJob, which
 * filters the rows and builds either Packing or PositionInfo objects from them. Tasks are renewed
 * before their data is read, and a written task is marked as changed. Exchange addresses and the
 * storage room flag of stops are written separately, and only the flag is passed on to the model
 * here.
 */
import type { PackingColumn, PackingRow } from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import { OrderState } from '../../model/data/orderState';
import { Packing } from '../../model/data/packing';
import { PackingDifference } from '../../model/data/packingDifference';
import { PackingStatus } from '../../model/data/packingStatus';
import { PositionInfo } from '../../model/data/positionInfo';
import type { JobStatus } from '../../model/data/status/jobStatus';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import { findCurrentCopy } from '../groupage/findCurrentCopy';
import type { PackingVm } from '../packingVm';
import { countOrZero, isMandatory, type PackingEntry, readCount } from './row';
import { isSaved } from './rules';

interface SaveParameters {
  presetMode?: boolean;
  usePickupJob?: boolean;
  saveToPosInfo?: boolean;
  saveInverse?: boolean;
}

const orderStateOf = (entry: PackingEntry) => entry.data().currentStatus.orderState;
const isLoadingEntry = (entry: PackingEntry) => isLoadingCheckpoint(entry.data().checkpoint);

/** Returns a copy of a row in which the delivered and the returned counts are swapped. */
const inverted = ([target, current]: PackingRow): PackingRow => [
  target,
  {
    ...current,
    deliver: current.return,
    return: current.deliver,
    prevDeliver: current.prevReturn,
    prevReturn: current.prevDeliver,
  },
];

/** Saves the entered packing in the statuses of the tasks. */
export const saving = {
  savePackingToJob(entry: PackingEntry, toPositions = false, isInverse = false): boolean {
    // This has to run before `entry.data()` is read, so that the counts go to the renewed task.
    this._renewItems([entry]);
    const item = entry.data();
    const isLoading = isLoadingEntry(entry);
    const all = entry.editPacking();
    // Only the entered column is swapped, and only for tasks of level 'pro'. An entered 5
    // delivered and 2 returned is then saved as 2 delivered and 5 returned, while the planned
    // counts stay as they are.
    const rows = isInverse && item.getLevel() === 'pro' ? all.map(inverted) : all;
    const saved = rows.filter((row) => {
      const [planned, current] = row.map(({ deliver, return: returned }) => ({
        deliver: deliver(),
        return: returned(),
      }));
      const counts = { planned: planned!, current: current! };
      return isSaved({ isMandatory: isMandatory(row), isLoading, ...counts }, this.checkpointSettings);
    });
    const status = item.currentStatus as JobStatus;
    const transaction = this._makeAccountTransaction();
    // Without a new transaction, the status keeps the one it already has.
    if (transaction) status.packingAccountTransaction = [transaction];
    // The list is replaced as a whole, so rows that isSaved rejected disappear from it. The other
    // of the two lists is left untouched.
    if (toPositions) status.positionInfo = this._makePositions(saved, isLoading);
    else status.packing = saved.map((row) => this._makePacking(row));
    item.changed = true;
    return true;
  },

  _makePositions(rows: readonly PackingRow[], isLoading: boolean): PositionInfo[] {
    let lastId = 0;
    // The delivered count is used only when loading without converse data; in the other cases the
    // returned count is the one stored.
    const isGiven = isLoading && !this.checkpointSettings.useConversePackingData;
    return rows.map(([, { posInfo, packingId, ...current }]) => {
      // Working on a clone keeps the type and count set below out of the row's own `posInfo`.
      const position = posInfo ? posInfo.clone() : new PositionInfo();
      const count = readCount(isGiven ? current.deliver : current.return);
      position.packagingType = packingId;
      // The counter advances only for positions without an id: rows with the ids "7", none and
      // none get "7", "1" and "2".
      if (!position.id) position.id = String(++lastId);
      // A count that reads as NaN is stored as undefined, which keeps it distinct from an entered
      // 0.
      position.numberOfPackaging = (Number.isNaN(count) ? undefined : count) as number;
      return position;
    });
  },

  _makePacking([target, current]: PackingRow): Packing {
    const { exchange, packingId, text, valueOfPackingCurrency } = current;
    const deliver = countOrZero(current.deliver);
    const returned = countOrZero(current.return);
    const packing = Object.assign(new Packing(), {
      exchange,
      packingId,
      text,
      valueOfPackingCurrency,
      externalId: current.externalId ?? '',
      valueOfPacking: current.valueOfPacking ?? 0,
      maxQuantityOfPacking: current.maxQuantityOfPacking ?? 0,
      targetDeliver: countOrZero(target.targetDeliver),
      targetReturn: countOrZero(target.targetReturn),
      deliver,
      return: returned,
      prevDeliver: countOrZero(current.prevDeliver) || deliver,
      prevReturn: countOrZero(current.prevReturn) || returned,
      deliverWithGoods: countOrZero(current.deliverWithGoods),
      returnWithGoods: countOrZero(current.returnWithGoods),
      differenceList: current.differenceList().map((difference) => {
        const code = difference.reasonCode();
        return Object.assign(new PackingDifference(), {
          numberOfDifferences: countOrZero(difference.numberOfDifferences),
          reasonCode: code,
          reasonText: difference.reasonText() || this.getMigrationDifferenceReasonText(code),
        });
      }),
      statusList: this._makeStatuses(current, deliver, returned),
    });
    // An earlier count of 0 or none was replaced by the new count above, so a first entry doesn't
    // count as an edit. Changing 3 to 5 does, and so does changing 3 to 0.
    if (deliver !== packing.prevDeliver || returned !== packing.prevReturn) this.packingReedited(true);
    return packing;
  },

  _makeStatuses({ statusList }: PackingColumn, deliver: number, returned: number): PackingStatus[] {
    const makeStatus = (countOfStatus: number, statusCode: string, statusText = '') =>
      Object.assign(new PackingStatus(), { countOfStatus, statusCode, statusText });
    const { checkpoint, defaultPackingStatus, empties } = this.checkpointSettings;
    // For empties with a default status, the status rows are ignored and the first listed code
    // covers the whole count. When unloading without converse data, 5 delivered and 2 returned
    // give one status with a count of 5; when loading, the count is 2. A count of 0 or an empty
    // code list gives no status.
    if (defaultPackingStatus && empties) {
      const [code] = this.getPackingStatusList() as string[];
      const count = this._givesFirstAt(checkpoint) ? deliver : returned;
      return code && count > 0 ? [makeStatus(count, code)] : [];
    }
    return statusList().map((status) => {
      const code = status.statusCode();
      const text = status.statusText() || this.baseVm.i18nTranslate(`jobPackingStatus.status.${code}`);
      return makeStatus(countOrZero(status.countOfStatus), code, text);
    });
  },

  getMigrationDifferenceReasonText(code: string): string {
    const keys = [`PackingDifferenceReason.${code}`, `jobPackingDifference.reason.${code}`];
    const texts = keys.map((key) => this.baseVm.i18nTranslate(key));
    // A translation equal to its key counts as not found. The first real text wins, and if both
    // are missing, the first key is returned.
    return texts.find((text, index) => text !== keys[index]) ?? keys[0]!;
  },

  savePackingInfoToJob(parameters: SaveParameters, isAll = false): boolean {
    const { presetMode, usePickupJob, saveToPosInfo, saveInverse } = parameters;
    const save = (entry?: PackingEntry) =>
      !!entry && this.savePackingToJob(entry, saveToPosInfo, saveInverse);
    const all = this.packingData();
    // Renews the tasks before their checkpoints, states and levels are compared below.
    this._renewItems();
    if (presetMode) {
      const delivery = all.find(
        (entry) => !isLoadingEntry(entry) && orderStateOf(entry) > OrderState.ARRIVED,
      );
      const pickup = all.find((entry) => isLoadingEntry(entry) && orderStateOf(entry) >= OrderState.ARRIVED);
      // The delivery goes first unless `usePickupJob` is set, and the pickup is the fallback. A
      // delivery must be past ARRIVED, whereas a pickup may still be at it. If neither is found,
      // nothing is saved, but the method still returns true.
      save((!usePickupJob && delivery) || pickup);
    } else if (this.primaryProcess && all[0]?.data().getLevel() === 'pro') {
      // With a primary process at level 'pro', saving happens only when `isAll` is set; otherwise
      // the call leaves the tasks as they are.
      if (isAll) save(this.primaryProcess);
    } else if (isAll) for (const entry of all) save(entry);
    else save(this.activePackingData());
    return true;
  },

  /** Saves the address where load carriers are exchanged, if that is not the stop. */
  savePackingAddressToJob(items: readonly ParentTask[]): void {
    const set = this.baseVm.groupage.data.peek();
    for (const given of items) {
      // The given task may be an older copy, so the change is made to its counterpart in the
      // current data.
      const item = findCurrentCopy(set, given);
      const status = item.currentStatus as JobStatus;
      const { remark } = status.packingExchangeAddInfo ?? {};
      // The object is rebuilt, and of its old content only a non-empty remark is carried over.
      status.packingExchangeAddInfo = {
        address: this.packingAddress(),
        ...(remark && { remark }),
        ...(items.length > 1 && { processedCollected: true }),
      };
      item.changed = true;
    }
  },

  async savePalletsStorageRoomActive(isActive: boolean): Promise<void> {
    // Only stops whose flag differs are touched, with an unset flag counting as false. The
    // filtered list is fixed before the flags change.
    const stops = [...this.baseVm.groupage.data().tra()].filter(
      ({ palletsStorageRoomActive }) => !!palletsStorageRoomActive() !== isActive,
    );
    for (const stop of stops) {
      stop.palletsStorageRoomActive(isActive);
      stop.changed = true;
    }
    await this.model.updatePalletsStorageRoomIsActive(stops);
  },
} satisfies ThisType<PackingVm>;
