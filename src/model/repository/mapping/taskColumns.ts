/*
 * Builds the tasks of a groupage set from joined rows, each of which holds a task, its target, its
 * current status and possibly the link to a parent. The rule of a level creates the task through
 * the factory and fills it from columns, flags and JSON text. It then asks the mapper for both
 * statuses, by a rule name such as `traStatus`. The task is added to the set before its relation
 * to the parent.
 */
import { isWriteableObservable } from 'knockout';
import type { FinalStep, MappingTable } from '../../../core/objectMapper';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { isInitialized } from '../../data/lazy';
import type { ProcessStatus } from '../../data/status/processStatus';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { Relation } from '../../data/task/relation';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { type ColumnFields, readColumns } from '../columnFields';
import { readAnonymous } from './statusColumns';
import { asDateTime, asPlain, readFields, type StoredFields } from './storedJson';

const commonFields: ColumnFields = {
  task__id: 'dbTaskId',
  task__ref_id: 'refId',
  task__task_ref_id: 'taskRefId',
  task__host_task_ref_id: 'hostTaskRefId',
  task__ptask_ref_id: 'ptaskRefId',
  task__task_group_id: 'taskGroupId',
  task__checkpoint: 'checkpoint',
  task__to_time: 'toTime',
  task__layer_state: 'layerState',
  task__order_code: 'orderCode',
  pro__ref_id: 'pro_refId',
  pro__task_ref_id: 'pro_taskRefId',
  task__parent_task_ref_id: 'parent_taskRefId',
  task__parent_host_task_ref_id: 'parent_hostTaskRefId',
  task__parent_ref_id: 'parent_refId',
};

/**
 * The flags are kept apart from the other fields, because `addTask` converts them to booleans and
 * has to write to members that are observables.
 */
const levels: Record<TaskLevel, { className: string; fields: ColumnFields; flags: ColumnFields }> = {
  pro: {
    className: 'Process',
    fields: { task__position_no: 'positionNo' },
    flags: {
      task__server_processing_opened: 'serverProcessingOpened',
      task__active_for_transfer: 'activeForTransfer',
    },
  },
  tra: {
    className: 'Transaction',
    fields: { task__position_no: 'positionNo' },
    flags: { task__pallets_storage_room_active: 'palletsStorageRoomActive', task__sorted: 'sorted' },
  },
  job: { className: 'Job', fields: {}, flags: { task__appointment_shown: 'appointmentShown' } },
  uni: { className: 'Unit', fields: {}, flags: {} },
};

const asEtaData = asPlain({
  eta: asDateTime,
  etaMin: asDateTime,
  etaMax: asDateTime,
  firstEta: asDateTime,
  firstEtaMin: asDateTime,
  firstEtaMax: asDateTime,
});
const storedFields: StoredFields = { etaData: ['etaData', asEtaData], etaShown: 'etaShown' };

/** Adds the task of a row to the set, with its target, its current status and its relation to one of its parents. */
const addTask = (level: TaskLevel): FinalStep => {
  const { className, flags, ...own } = levels[level];
  const fields = { ...commonFields, ...own.fields };
  return (set: GroupageSet, _context, row, factory, mapper) => {
    const task = factory.createObject(className) as Task;
    readColumns(row, fields, task);
    for (const column in flags) {
      const [name, value] = [flags[column], row[column]];
      const member = (task as unknown as Record<string, unknown>)[name];
      // Null resets an observable to undefined, but leaves a plain member at its initial value. In
      // both cases 0 becomes false and 1 becomes true.
      if (isWriteableObservable(member)) member(value == null ? undefined : !!value);
      else if (value != null) Object.assign(task, { [name]: !!value });
    }
    readFields(row.task__json_obj, storedFields, task, factory);

    const readStatus = (prefix: string, anonymousKind: string) => {
      const status: BaseTaskStatus = mapper.map(row, task.createStatus(), `${level}Status`, prefix);
      // The status rule leaves `anonymous` as parsed, since the record names differ by use:
      // "AnonymousFromHost.tra.NAME" for a target, "AnonymousToHost.tra.NAME" for a current
      // status.
      if (isInitialized(status, 'anonymous'))
        status.anonymous = readAnonymous(status.anonymous, `${anonymousKind}.${level}`, factory, mapper);
      status.dbTaskId = row.task__id;
      return status;
    };
    const target = readStatus('tar__', 'AnonymousFromHost');
    // Not set by the setter, which would mark the task as changed.
    task._currentStatus(readStatus('status__', 'AnonymousToHost'));
    Object.assign(task, { _id: row.task__id, dbInserted: true, target });
    // The position of the target is a fallback, so the target has to be read first. A position of
    // 0 is kept, because just null and undefined are replaced.
    if ('positionNo' in task) task.positionNo ??= (target as ProcessStatus).positionNo;

    set.addItem(task);
    // A task without a parent is in the set by now, but gets no relation.
    if (!row.task__parent_task_id) return;
    const relation = new Relation(row.task__parent_task_id, row.task__id);
    relation.dbId = row.task__parent_rel_id;
    set.addRel(relation, null, level);
  };
};

export const taskMappings: MappingTable = {};
for (const level of taskLevels) taskMappings[level] = { final: addTask(level) };
