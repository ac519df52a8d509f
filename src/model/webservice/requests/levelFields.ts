import type { HostRecord } from '../../../core/objectSerializer';
import type { JobStatus } from '../../data/status/jobStatus';
import type { ProcessStatus } from '../../data/status/processStatus';
import type { TransactionStatus } from '../../data/status/transactionStatus';
import type { UnitStatus } from '../../data/status/unitStatus';
import type { TaskLevel } from '../../data/taskLevel';

/** A status of any level, with the members of all levels. Each `LevelField` names the levels that have its member. */
export type AnyStatus = JobStatus &
  Omit<UnitStatus, keyof JobStatus> &
  Omit<TransactionStatus, keyof JobStatus> &
  Omit<ProcessStatus, keyof JobStatus>;

/**
 * A field of a task at the back-end: its name, the levels that have it ("pro tra"), the condition for sending it, and
 * the member of the status with its value, or a function that returns the value. If several fields with the same name
 * are sent, the last one replaces the others.
 */
export type LevelField<Subject> = readonly [
  name: string,
  levels: string,
  isWritten: (value: unknown) => boolean,
  read: keyof AnyStatus | ((status: AnyStatus, subject: Subject) => unknown),
];

export const everyLevel = 'pro tra job uni';
export const always = () => true;

export function writeFields<Subject>(
  fields: readonly LevelField<Subject>[],
  level: TaskLevel,
  status: unknown,
  subject: Subject,
): HostRecord {
  const host: HostRecord = {};
  for (const [name, levels, isWritten, read] of fields) {
    if (!levels.includes(level)) continue;
    const value =
      typeof read === 'function' ? read(status as AnyStatus, subject) : (status as AnyStatus)[read];
    if (isWritten(value)) host[name] = value;
  }
  return host;
}
