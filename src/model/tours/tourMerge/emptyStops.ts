import type { DateTime } from '../../../core/date';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { actionsOf, willBeDeleted } from '../../data/task/groupageDataAddRepositoryMeta';
import type { Job } from '../../data/task/job';
import type { Process } from '../../data/task/process';
import type { Transaction } from '../../data/task/transaction';
import { requestOf } from './groupageDataRequestMeta';

const isChangedByUpdate = (task: Job | Transaction): boolean => {
  const { addRequested, deleteRequested } = requestOf(task);
  // A task is also deleted if another one has replaced it.
  return addRequested || deleteRequested || !!actionsOf(task)?.markDeleted;
};

/**
 * Whether the stop may have further consignments. The back-end leaves out consignments that it believes to be on the
 * device. They may be missing there, because the device did not have this stop.
 */
const mayHoldMore = (stop: Transaction): boolean => {
  const { isLocallyUnkown, isLocallyDeleted } = requestOf(stop);
  const isNamedOnly = (task: Process | Transaction) => requestOf(task).isUpdateReference;
  return (isLocallyUnkown || isLocallyDeleted) && [stop, ...stop.process()].some(isNamedOnly);
};

/** Closes stops whose last open consignment was removed by an update, and reports that to the back-end. */
export function closeEmptyStops(set: GroupageSet, now: DateTime): void {
  const successors = new Map<unknown, Job>();
  // The new versions of consignments, by their former versions. Includes only those that stay at the same stops.
  for (const job of set.job()) if (actionsOf(job)?.remapParents) successors.set(job.meta.activeTask, job);
  /** Whether the consignment, or the new version that replaces it at the stop, is not deleted. */
  const isOpen = (job: Job): boolean => {
    const successor = successors.get(job);
    return !willBeDeleted(job) || (!!successor && !willBeDeleted(successor));
  };
  for (const stop of set.transaction()) {
    const actions = actionsOf(stop)!;
    const before: Transaction | undefined = actions.remapChilds ? stop.meta.activeTask : undefined;
    const jobs = [...stop.job(), ...(before?.job() ?? [])];
    if (willBeDeleted(stop) || ![stop, ...jobs].some(isChangedByUpdate) || jobs.some(isOpen)) continue;
    if (!before && mayHoldMore(stop)) continue;
    const status = stop.createStatus(now, 'ATCL');
    status.groupFlags = ['TECHNICAL'];
    stop.status.push(status);
    Object.assign(actions, { removeDelete: false, markDeleted: true, toTime: now });
    stop.toTime = now.toISOString();
  }
}
