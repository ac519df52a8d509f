import type { DateTime } from '../../../core/date';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { actionsOf, isEnding } from '../../data/task/groupageDataAddRepositoryMeta';
import type { Job } from '../../data/task/job';
import type { Process } from '../../data/task/process';
import type { Transaction } from '../../data/task/transaction';
import { requestOf } from './groupageDataRequestMeta';

const isTouched = (task: Job | Transaction): boolean => {
  const { addRequested, deleteRequested } = requestOf(task);
  // Another task may have come in its place.
  return addRequested || deleteRequested || !!actionsOf(task)?.markDeleted;
};

/** The back-end leaves out what it takes for known here: a stop that this device did not have may hold that, too. */
const mayHoldMore = (stop: Transaction): boolean => {
  const { isLocallyUnkown, isLocallyDeleted } = requestOf(stop);
  const isNamedOnly = (task: Process | Transaction) => requestOf(task).isUpdateReference;
  return (isLocallyUnkown || isLocallyDeleted) && [stop, ...stop.process()].some(isNamedOnly);
};

/** Nothing is left to do at a stop when an update has taken its last open consignment: it ends, and says so. */
export function closeEmptyStops(set: GroupageSet, now: DateTime): void {
  const successors = new Map<unknown, Job>();
  // Those that stand elsewhere now leave their places empty.
  for (const job of set.job()) if (actionsOf(job)?.remapParents) successors.set(job.meta.activeTask, job);
  /** A new version takes over the place of the one before. */
  const isOpen = (job: Job): boolean => {
    const successor = successors.get(job);
    return !isEnding(job) || (!!successor && !isEnding(successor));
  };
  for (const stop of set.transaction()) {
    const actions = actionsOf(stop)!;
    const before: Transaction | undefined = actions.remapChilds ? stop.meta.activeTask : undefined;
    const jobs = [...stop.job(), ...(before?.job() ?? [])];
    if (isEnding(stop) || ![stop, ...jobs].some(isTouched) || jobs.some(isOpen)) continue;
    if (!before && mayHoldMore(stop)) continue;
    const status = stop.createStatus(now, 'ATCL');
    status.groupFlags = ['TECHNICAL'];
    stop.status.push(status);
    Object.assign(actions, { removeDelete: false, markDeleted: true, toTime: now });
    stop.toTime = now.toISOString();
  }
}
