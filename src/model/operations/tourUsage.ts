import { ReportingLevel } from '../../device/reporting';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/tasks';
import type { Processing } from '../data/task/processing';
import { gather } from '../data/task/relatives';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import type { Model } from '../model';
import { requestOf } from '../tours/tourMerge/groupageDataRequestMeta';

interface AffectedTask {
  refId: string;
  checkpoint: string;
  /** The driver does not learn of the change. */
  silentUpdate: boolean;
}

/** What an update of the back-end would change. */
export type AffectedTasks = Record<TaskLevel, readonly AffectedTask[]>;

const nameOf = (
  level: TaskLevel,
  { refId, checkpoint }: Pick<AffectedTask, 'refId' | 'checkpoint'>,
): string => JSON.stringify([level, refId, checkpoint]);

/** An update waits as long as the driver works on a task that it changes. */
export const tourUsage = {
  /** @param set as it was matched with the tasks of the device */
  getAffectedGroupageUpdateData(set: GroupageSet): AffectedTasks {
    const replaced: Task[] = [];
    set.forEachItem(({ meta }) => {
      if (meta.replaced) replaced.push(meta.replaced);
    });
    const lost = withDescendants(replaced);
    return forLevels((level) => {
      const affected: AffectedTask[] = [];
      set.forEachItem((task) => {
        const request = requestOf(task);
        const { refId, checkpoint } = task;
        const { isLocallyUnkown, addRequested, deleteRequested, updateUnchangedTask, syncRequested } =
          request;
        const isChanged = isLocallyUnkown
          ? addRequested
          : deleteRequested || updateUnchangedTask || syncRequested || request.isRevived;
        const isLost = lost.has(task);
        if (isChanged || isLost)
          affected.push({ refId, checkpoint, silentUpdate: request.silentUpdate && !isLost });
      }, level);
      return affected;
    });
  },

  /** Whether the driver works on one of them, and would not even learn of the changes. */
  isGroupageUpdateDataInUse(affected: AffectedTasks): { inUse: boolean; silent: boolean } {
    const used = new Set<string>();
    for (const set of this.groupageCache.getSubscribedDataSets()) {
      const { processingRef } = set;
      if (!processingRef?.valid || processingRef.notInUse) continue;
      set.forEachItem((task, level) => {
        used.add(nameOf(level, task));
      });
      for (const task of Object.values(processingRef.tasks)) used.add(nameOf(task.level, task));
    }
    for (const task of this._findResumableTasks()) used.add(nameOf(task.getLevel(), task));
    const found = gather([] as AffectedTask[], taskLevels, (level) =>
      affected[level].filter((task) => task.refId && task.checkpoint && used.has(nameOf(level, task))),
    );
    return { inUse: found.length > 0, silent: found.length > 0 && found.every((task) => task.silentUpdate) };
  },

  /**
   * What was worked on before a restart, with all above it, which a screen shows when it goes on. None may have taken the
   * work up yet.
   */
  _findResumableTasks(): Task[] {
    const open: Processing[] = [];
    for (const { prcRef } of this.openWork.getResumableProcessings())
      for (let outer: Processing | undefined = prcRef; outer; outer = outer.parentPrcRef)
        if (outer.valid && !outer.notInUse) open.push(outer);
    return this.groupageCache._findTasks(this.groupageCache.findWorked(open));
  },

  /** The driver has ended some work: an update that has waited for it is fetched now. */
  _retriggerTourUpdate(functionName: string): void {
    const affected = this.pendingDeferredUpdateData;
    if (!affected || this.isGroupageUpdateDataInUse(affected).inUse) return;
    const text = 'Retriggering deferred groupage update because the affected tasks are not longer in use';
    this._log(functionName, text, 'groupage', [], ReportingLevel.IMPORTANT);
    this.pendingDeferredUpdateData = undefined;
    this.router.routeTo('tourTriggerUpdate');
  },
} satisfies ThisType<Model>;
