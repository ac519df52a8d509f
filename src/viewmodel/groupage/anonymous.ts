import type { Task } from '../../model/data/groupage/tasks';
import { isMade } from '../../model/data/late';
import { type Anonymous, readAnonymousNodes } from '../base/anonymousNodes';
import type { GroupageVm } from '../groupageVm';

type Kind = 'statusAddInfo' | 'zel3AddInfo';

/** Data of free form that the settings add to statuses. */
export const anonymous = {
  /**
   * What a status has already, with what the settings add to it; null when there is nothing.
   *
   * @param kind what is added: the add-info of the status, or the status itself
   */
  buildAnonymousNodeForItem(task: Task, kind: Kind): Anonymous | null {
    const { currentStatus } = task;
    const given: Anonymous | null =
      kind === 'zel3AddInfo'
        ? isMade(currentStatus, 'anonymous')
          ? currentStatus.anonymous
          : null
        : isMade(currentStatus, 'addInfo')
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
    // A copy: other statuses may share what this one has.
    return { ...given, listFromConfig: { ...given?.listFromConfig, ...added } };
  },
} satisfies ThisType<GroupageVm>;
