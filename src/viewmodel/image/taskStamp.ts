import i18next from 'i18next';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { BaseTaskStatus } from '../../model/data/status/taskStatus';
import type { Job } from '../../model/data/task/job';
import type { Process } from '../../model/data/task/process';
import type { Transaction } from '../../model/data/task/transaction';
import type { Unit } from '../../model/data/task/unit';
import { describeTimes } from './stamp';

const labelOf = (task?: Pick<Task, 'target'>): string => task?.target.refIdLabel ?? '';

const infoOf = (status?: BaseTaskStatus): string => status?.getAdditionalTextElements('')[0]?.text ?? '';

/**
 * Returns the first consignment and the first package that belong to a task. For a group of packages, both are missing.
 */
function findRelatives(task: Task): { job?: Job; unit?: Unit } {
  const level = task.getLevel();
  if (level === 'uni') return { job: (task as Unit).job()[0], unit: task as Unit };
  const holder: Partial<Transaction> | undefined =
    level === 'pro' ? (task as Process).tra()[0] : (task as Transaction);
  const job = level === 'job' ? (task as Job) : holder?.job?.()[0];
  return { job, unit: job?.unit()[0] };
}

/** Returns the values of a task for the stamp of its photo. Missing values are empty texts. */
export function describeTask(task: Task, format: string): Record<string, string> {
  const { currentStatus } = task;
  const { job, unit } = findRelatives(task);
  const isTour = task.getLevel() === 'pro';
  const { text } = currentStatus.master;
  return {
    PAR_TYPE: task.getType(),
    ...describeTimes('STATUS_DATETIME', currentStatus.datetime, format),
    STATUS_SHORT: currentStatus.value,
    STATUS_LONG: text ? i18next.t(text) : '',
    UNIT_ID: labelOf(unit),
    JOB_ID: labelOf(job),
    PARENT_ID: isTour ? '' : labelOf((task as Partial<Job>).parent?.()[0]),
    ORDER_CODE: unit?.orderCode ?? '',
    ADD_INFO: infoOf((isTour ? job : unit)?.currentStatus),
  };
}
