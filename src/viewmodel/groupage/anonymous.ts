import type { Task } from '../../model/data/groupage/taskTypes';
import { isInitialized } from '../../model/data/lazy';
import { type Anonymous, readAnonymousNodes } from '../base/anonymousNodes';
import type { GroupageVm } from '../groupageVm';

type Kind = 'statusAddInfo' | 'zel3AddInfo';

/** Anonymous data: data of any form that the settings add to statuses. */
export const anonymous = {
  /**
   * Returns the anonymous data of a status, including those that the settings add now. Null if there are none.
   *
   * @param kind the owner of the data: the additional information of the status, or the status itself
   */
  buildAnonymousNodeForItem(task: Task, kind: Kind): Anonymous | null {
    const { currentStatus } = task;
    const given: Anonymous | null =
      kind === 'zel3AddInfo'
        ? isInitialized(currentStatus, 'anonymous')
          ? currentStatus.anonymous
          : null
        : isInitialized(currentStatus, 'addInfo')
          ? currentStatus.addInfo?.anonymous
          : null;
    const level = task.getLevel();
    const entries = Object.entries(this.mdSettings.getSettings('core.groupage.anonymousData') ?? {});
    const added = readAnonymousNodes(
      entries.map(([name, entry]) => [name, entry?.[kind]?.[level]]),
      { self: this.baseVm, item: task },
      {
        module: 'viewmodel/groupageVm',
        functionNames: [`buildAnonymousNodeForItem (${kind})`, `buildAnonymousNodeForIte (${kind})`],
        places: [`${level}  `, `${level}  `],
      },
    );
    if (Object.keys(added).length === 0) return given;
    // The present data are copied, because other statuses may share them.
    return { ...given, listFromConfig: { ...given?.listFromConfig, ...added } };
  },
} satisfies ThisType<GroupageVm>;
