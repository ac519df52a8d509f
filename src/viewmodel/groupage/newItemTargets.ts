import type { Address } from '../../model/data/address';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { BaseTaskStatus, TypedTime } from '../../model/data/status/taskStatus';
import type { TaskLevel } from '../../model/data/taskLevel';
import { isLoadingCheckpoint } from '../../model/utils/groupage';

/** Values for a task that the driver adds, by the names of members of the task and of its status. */
export type PlannedValues = Record<string, unknown>;

/** The targets of new tasks by level: a status that is copied, or single values. */
export type NewItemTarget = Partial<Record<TaskLevel, BaseTaskStatus | PlannedValues>>;

/** The members that can be set, in the task and in its status. Parties are only set if their address is valid. */
const members: Record<TaskLevel, { task: string[]; status: string[]; parties: string[] }> = {
  pro: {
    task: ['refId'],
    status: ['planningDate', 'refIdLabel', 'zel3RefIdLabel', 'anonymous', 'comObj'],
    parties: [],
  },
  tra: {
    task: ['refId', 'positionNo'],
    status: [
      ...['planningDate', 'refIdLabel', 'zel3RefIdLabel', 'positionNo', 'ticketId', 'addressGroupId'],
      'additionalTextList',
    ],
    parties: ['address'],
  },
  job: {
    task: ['refId', 'layerState'],
    status: [
      ...['planningDate', 'refIdLabel', 'zel3RefIdLabel', 'ticketId', 'anonymous', 'customerRefList'],
      ...['additionalTextList', 'dateList', 'positionInfo', 'appointmentList', 'trackingStatus'],
      ...['taraWeight', 'keyValuePairs'],
    ],
    parties: ['addressee', 'dispatcher', 'freightPayer'],
  },
  uni: {
    task: [],
    status: [
      ...['refIdLabel', 'zel3RefIdLabel', 'unitType', 'customerRefList', 'additionalTextList'],
      ...['length', 'width', 'height', 'weight', 'positionInfoId'],
    ],
    parties: [],
  },
};

function copyMembers(target: object, source: PlannedValues, names: readonly string[]): void {
  for (const name of names) if (source[name] != null) Object.assign(target, { [name]: source[name] });
}

const isKnown = (party: unknown): party is Address => !!(party as Address | null | undefined)?.valid;

/** @param dates further dates of a consignment, unless `values` has dates of the same types */
export function setPlannedValues(task: Task, values: PlannedValues, dates: readonly TypedTime[] = []): void {
  const { task: ofTask, status, parties } = members[task.getLevel()];
  const { target } = task;
  copyMembers(task, values, ofTask);
  copyMembers(target, values, status);
  if (task.getLevel() === 'job') {
    const customer = isLoadingCheckpoint(task.checkpoint) ? 'dispatcher' : 'addressee';
    if (isKnown(values.address)) Object.assign(target, { [customer]: values.address });
    const { dateList = [] } = target as { dateList?: TypedTime[] };
    const missing = dates.filter(({ recType }) => !dateList.some((date) => date.recType === recType));
    Object.assign(target, { dateList: [...dateList, ...missing] });
  }
  copyMembers(
    target,
    values,
    parties.filter((name) => isKnown(values[name])),
  );
  if (values.isMaster) target.flagList.push('IS_MASTER_UNIT');
  if (values.isSubMaster) target.flagList.push('IS_SUB_MASTER_UNIT');
}
