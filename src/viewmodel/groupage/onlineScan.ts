import { moment } from '../../core/date';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Image } from '../../model/data/image';
import { type ItemHolder, ItemManagementTransaction } from '../../model/data/itemManagementTransaction';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { taskLevels } from '../../model/data/taskLevel';
import type { Model } from '../../model/model';
import { getParentLevel } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { taskOf } from './entriesOfLevel';
import { findCurrentCopy } from './findCurrentCopy';

interface Holder {
  /** "branch" or "driver". */
  type: string;
  no: string;
}

/** Items that are handed over. */
interface ItemTransfer {
  items: { item: string; send?: boolean }[];
  source: Holder;
  destination: Holder;
}

type Record = Parameters<Model['sendOnlineStatus']>[0][number];

const toHolder = ({ type, no }: Holder): ItemHolder =>
  type === 'branch' || type === 'driver' ? { [type]: { no } } : {};

const FOUND = 'UNITSEARCH';

/** Requests to the back-end for which the driver waits. */
export const onlineScan = {
  /** Reports items that are handed over, except those that were reported before. */
  async sendItemTransaction({ items, source, destination }: ItemTransfer, itemType: string): Promise<void> {
    const open = items.filter(({ send }) => !send);
    if (open.length === 0) return;
    const transactions = open.map((entry) =>
      Object.assign(new ItemManagementTransaction(), {
        source: toHolder(source),
        destination: toHolder(destination),
        item: { no: entry.item, type: itemType },
      }),
    );
    for (const entry of open) entry.send = true;
    try {
      await this.model.requestDoItemTransaction(transactions);
    } catch (error) {
      for (const entry of open) entry.send = false;
      throw error;
    }
  },

  /** @param forActiveEntry only sends the stored statuses of the active entry and of the tasks above and below it */
  async setStatusOnline(forActiveEntry?: boolean): Promise<void> {
    const status = await this._getStatusForOnlineScan(forActiveEntry);
    await this.model.sendOnlineStatus([this._makeRecord(status, this.newDataSet())]);
  },

  async addItemAndSetStatusOnline(
    options?: Parameters<Model['addItemAndSetStatusOnline']>[1],
    forActiveEntry?: boolean,
  ): Promise<void> {
    const added = this._getNewItemsForOnlineScan();
    const status = await this._getStatusForOnlineScan(forActiveEntry);
    await this.model.addItemAndSetStatusOnline([this._makeRecord(status, added)], options);
  },

  _makeRecord(status: GroupageSet, tasks: GroupageSet): Record {
    return { processingRefId: this.model.generateUniqueId(), status: [status], tasks };
  },

  async _getStatusForOnlineScan(forActiveEntry?: boolean): Promise<GroupageSet> {
    const task = forActiveEntry ? taskOf(this.activeData()) : undefined;
    if (!task || task.getLevel() === 'pro') return this.data();
    return this.getDataSet(task.getLevel(), task.taskRefId, taskLevels);
  },

  /**
   * Returns copies of the tasks that were added on the device, each with the ids of its parent. Tasks are left out if
   * the back-end already knows them, or if another processing sends them.
   */
  _getNewItemsForOnlineScan(): GroupageSet {
    const set = this.newDataSet();
    this.data().forEachItem(
      (task, level) => {
        if (task.target.value !== 'REG' || task.hostTaskRefId || task.target.dbProcessingId) return;
        const copy = set.addItem(task, true);
        for (const relation of task.parentRelation ?? [])
          set.addRel(relation, getParentLevel(level), level, true);
        const parent = (task as Job).parent()[0];
        if (!parent) return;
        const { taskRefId, hostTaskRefId, refId } = parent;
        Object.assign(copy, {
          parent_taskRefId: taskRefId,
          parent_hostTaskRefId: hostTaskRefId,
          parent_refId: refId,
        });
      },
      ['tra', 'job', 'uni'],
    );
    return set;
  },

  /** Asks for pictures of a missing package. They replace pictures from earlier searches. */
  async requestUnitSearch(unit: Unit, providerId: string): Promise<string> {
    const { resultCode, imageList } = await this.model.requestUnitSearch(unit, providerId);
    if (imageList.length === 0) return resultCode;
    await this._drawMarkings(imageList);
    const { currentStatus } = findCurrentCopy(this.data.peek(), unit);
    const others = currentStatus.image.filter(({ contentType }) => contentType !== FOUND);
    currentStatus.image = [...others, ...imageList];
    return resultCode;
  },

  async requestImageSearch(
    level: string,
    refIdLabel: string,
    providerId: string,
  ): ReturnType<Model['requestImageSearch']> {
    const answer = await this.model.requestImageSearch(level, refIdLabel, providerId);
    await this._drawMarkings(answer.imageList);
    return answer;
  },

  async _drawMarkings(images: readonly Image[]): Promise<void> {
    const marked = images.filter(({ markingList }) => markingList?.length);
    await Promise.all(
      marked.map(async (image) => {
        image.content = await this.baseVm.image.markImages(image);
      }),
    );
  },

  /**
   * Asks the back-end which packages belong to a group. Adds the label of this group to packages that have no group
   * yet. Returns whether the module has any package of this group.
   */
  async requestMasterUnitElements(masterRefIdLabel: string): Promise<boolean> {
    this._getProcessing();
    const labels = new Set(await this.model.requestMasterUnitElements(masterRefIdLabel));
    const units = this.data()
      .uni()
      .filter(({ target }) => labels.has(target.refIdLabel));
    const single = units.filter(
      ({ target, currentStatus }) => !target.masterRefIdLabel && !currentStatus.masterElement?.refIdLabel,
    );
    for (const unit of single) {
      const consolidationStateChanged = { value: 'ADDED', dateTime: moment() };
      unit.currentStatus.masterElement = { refIdLabel: masterRefIdLabel, consolidationStateChanged };
      unit.changed = true;
    }
    if (single.length > 0) await this.saveData();
    return units.length > 0;
  },
} satisfies ThisType<GroupageVm>;
