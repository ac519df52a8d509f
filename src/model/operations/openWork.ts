import { moment } from '../../core/date';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/tasks';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import type { Processing } from '../data/task/processing';
import type { Model } from '../model';
import { join } from './processings';

/** Tours can leave the device while the driver works on them. What he does there reaches the back-end all the same. */
export const openWork = {
  /** In which the driver works, or with which a screen can go on. */
  _listOpenProcessings(): Processing[] {
    const open = new Set([
      ...this._begunProcessings,
      ...this._resumableProcessings.map(({ prcRef }) => prcRef),
    ]);
    // The set grows while it is walked.
    for (const { parentPrcRef } of open) if (parentPrcRef) open.add(parentPrcRef);
    return Array.from(open).filter((processing) => processing.isValid() && !processing.onlineScan);
  },

  /** Tasks that are on a screen, but no longer on the device, are stored again as deleted ones. */
  _keepDeleted(set: GroupageSet, isNeeded: (task: Task) => boolean, processing: Processing): void {
    if (processing.onlineScan) return;
    const held = this.groupageCache._data.getIdMap();
    const missing: Task[] = [];
    set.forEachItem((task, level) => {
      if (isNeeded(task) && !held[level][task.taskRefId]) missing.push(task);
    });
    if (missing.length === 0) return;
    const gone = this.groupageCache._makeSet();
    for (const task of missing) gone.addItem(task, true);
    const actions = { add: true, insertCurrentStatus: true, markDeleted: true, toTime: moment() };
    gone.forEachItem((task) => {
      task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
      // What the driver has entered comes with his work.
      task._currentStatus(task.target as never);
    });
    const registrationId = this.registration.getRegistrationId();
    const write = this._repository.updateServerData(gone, registrationId, this.generateUniqueId());
    join(
      processing,
      write.then(() => this.groupageCache.updateDbIds(gone)),
    );
    this.groupageCache.updateData(gone, true);
  },
} satisfies ThisType<Model>;
