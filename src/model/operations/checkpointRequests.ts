import { moment } from '../../core/date';
import { whileBusy } from '../../core/whileBusy';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { parentsOf, withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/tasks';
import { OrderState } from '../data/orderState';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { forLevels } from '../data/taskLevel';
import type { Model } from '../model';
import { GroupageDataRequestMeta, requestOf } from '../tours/tourMerge/groupageDataRequestMeta';
import { asUpdate, type RequestOptions } from './tourRequests';

/** A checkpoint is fetched anew. */
export const checkpointRequests = {
  /**
   * What the back-end has at a checkpoint takes the place of what the device has there. What the driver has done stays.
   */
  async requestDataByRefId(
    sync: boolean,
    level: string,
    refId: string,
    checkpoint: string,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    return whileBusy(sync, async () => {
      await this.workTransmission.report();
      const lastTime = await this.loadPersistantData('lastRequestTimeTour');
      const answer = await this.webService.getGroupageServiceByRefId(
        level,
        refId,
        checkpoint,
        options,
        lastTime,
      );
      if (answer.getItemCount() === 0) return answer;
      const update = asUpdate(answer);
      await this._prepareMerge();
      const set = this._prepareGroupageUpdateDataSet(update);
      set.forEachItem((task) => {
        const request = requestOf(task);
        if (request.isLocallyUnkown || !request.addRequested) return;
        request.updateUnchangedTask = true;
        request.silentUpdate = task.currentStatus.orderState > OrderState.ACCEPTED;
      });
      this._checkGroupageUpdateActionAllowed(set, false, options?.noAcknowledgeStatus);
      this._endMissing(set, answer, checkpoint);
      await this._saveGroupageUpdate(set, options);
      return set.clone(true);
    });
  },

  /** Adds to an update what the device has at a checkpoint, and the back-end no longer has. */
  _endMissing(set: GroupageSet, answer: GroupageSet, checkpoint: string): void {
    const known = answer.getIdMap();
    // Which version of a task counts has been decided already.
    const groups = forLevels(
      (level) => new Set(Array.from(answer[level]() as readonly Task[], ({ taskGroupId }) => taskGroupId)),
    );
    const isNamed = (task: Task): boolean => {
      const level = task.getLevel();
      return (
        !!known[level][task.hostTaskRefId] || (!!task.taskGroupId && groups[level].has(task.taskGroupId))
      );
    };
    const there = this.groupageCache._findTasks(this.groupageCache.getTasksToDeleteByCheckpoint(checkpoint));
    const missing = new Set(
      Array.from(withDescendants(there)).filter(
        // What the driver has added is not known there yet.
        (task) => task.hostTaskRefId && !task.toTime && !isNamed(task),
      ),
    );
    const now = moment();
    for (const task of missing) {
      // The others end with what is above them, unless they belong to something else, too.
      if (parentsOf(task).some((parent) => missing.has(parent))) continue;
      const ending = set.addItem(Object.assign(task.clone(), { _id: task.hostTaskRefId }) as Task);
      const actions = { markDeleted: true, markChildrenDeleted: true, toTime: now };
      ending.toTime = now.toISOString();
      ending.meta = {
        request: new GroupageDataRequestMeta(),
        repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions),
      };
    }
  },
} satisfies ThisType<Model>;
