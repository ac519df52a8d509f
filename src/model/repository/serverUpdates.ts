/*
 * Turns a groupage set into one list of SQL statements and passes it to a single `write`. The
 * tasks are visited first: the actions of each one decide which rows are inserted, which columns
 * go into its one update, and which statuses, relations and deletions follow. Relations between
 * the tasks are added afterwards. Row ids of statuses are taken from the repository and set on the
 * records at once, so that later statements can refer to them before anything is written. `this`
 * is the repository.
 */
import { moment } from '../../core/date';
import { isPresent, keep } from '../../core/fields';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import {
  actionsOf,
  type GroupageDataAddRepositoryMeta,
  willBeStored,
} from '../data/task/groupageDataAddRepositoryMeta';
import { Process } from '../data/task/process';
import { Transaction } from '../data/task/transaction';
import { taskLevels } from '../data/taskLevel';
import { getChildLevel, getParentLevel } from '../utils/groupage';
import { toJsonText } from './jsonColumn';
import { jsonObjects, type StatusPart } from './jsonObjects';
import { type Deletion, markTasksDeleted } from './markTasksDeleted';
import { moveStatuses } from './processingRows';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql, type Sql, sql } from './sql';
import { createIndices, findTask, insertRelation, insertStatus, insertTask, updateTask } from './taskRows';

/** Returns those columns of a new task that tasks of other levels do not have. */
function getOwnColumns(task: Task): ColumnValues {
  if (!Process.isProcess(task) && !Transaction.isTransaction(task)) return {};
  const columns: ColumnValues = { position_no: task.positionNo ?? task.target.positionNo };
  if (Transaction.isTransaction(task)) {
    // A new version of a stop keeps what the driver has marked there.
    const before: Transaction | undefined = task.meta.activeTask;
    const marks = ['palletsStorageRoomActive', 'sorted'] as const;
    // `??` falls back to the new version only for null or undefined, so a mark that was explicitly
    // false before stays false even if the new version says true.
    const [pallets, sorted] = marks.map((name) => before?.[name].peek() ?? task[name].peek());
    columns.pallets_storage_room_active = pallets;
    columns.sorted = sorted;
    columns.json_obj = jsonObjects._generateTraTaskJsonObj(task);
  }
  return keep(isPresent, columns);
}

/** Moves the relations of a task to another version of it. */
function moveRelations(
  from: Task,
  to: Task,
  { remapChilds, remapParents }: GroupageDataAddRepositoryMeta,
): Sql[] {
  const level = to.getLevel();
  // Both relation tables name this column alike: for level "tra", `rel_pro_tra` and `rel_tra_job`
  // each have `task_tra_id`.
  const column = rawSql(`task_${level}_id`);
  const [parentLevel, childLevel] = [getParentLevel(level), getChildLevel(level)];
  const tables = [
    remapParents && parentLevel ? `rel_${parentLevel}_${level}` : undefined,
    remapChilds && childLevel ? `rel_${level}_${childLevel}` : undefined,
  ];
  return tables
    .filter((table) => table !== undefined)
    .map(
      (table) => sql`UPDATE ${rawSql(table)} SET ${column} = (${findTask(level, to.taskRefId)})
        WHERE ${column} = (${findTask(level, from.taskRefId)})`,
    );
}

export const serverUpdates = {
  /**
   * Stores an update of the back-end, or tasks that were made on the device, as `meta.repository` of each task says.
   * All statuses that have to be sent belong to one processing. The records have their row ids when the call returns,
   * except for new tasks and relations, which get theirs when the promise resolves.
   *
   * @param process the options with which the processing is sent
   */
  async updateServerData(
    set: GroupageSet,
    registrationId: number,
    processingRefId: string,
    process?: object | null,
  ): Promise<void> {
    // Taken before the loop because the statuses refer to it. It remains unused if no status
    // belongs to this processing.
    const processingId = this.nextAutoId('processing');
    const statements: Sql[] = [];
    const moves: Sql[] = [];
    const deletions: Deletion[] = [];
    let hasStatuses = false;

    set.forEachItem((task, level) => {
      const actions = actionsOf(task);
      const changes: ColumnValues = {};
      const add = (status: BaseTaskStatus, owner: number | null, part: StatusPart) => {
        status.dbId = this.nextAutoId(`status_${level}`);
        status.dbProcessingId = owner;
        if (owner === processingId) hasStatuses = true;
        statements.push(...insertStatus(this, task, status, part));
        return status.dbId;
      };

      // `add` writes the row id and the processing into the status object. If target and current
      // status were the same object, storing the second would overwrite the values of the first.
      if (task.target === (task.currentStatus as BaseTaskStatus)) task.target = task.target.clone() as never;
      if (actions?.add) {
        task.dbInserted = true;
        statements.push(...insertTask(this, task));
        Object.assign(changes, getOwnColumns(task));
      }
      if (actions?.add || actions?.update)
        changes.target_status_id = add(task.target, actions.targetProcessing, 'planned');
      if (actions?.update) {
        const { checkpoint, layerState, orderCode } = task;
        Object.assign(changes, { checkpoint, layer_state: layerState, order_code: orderCode });
      }
      if (actions?.insertCurrentStatus) {
        const owner = actions.transmitCurrentStatus ? processingId : null;
        changes.current_status_id = add(task.currentStatus, owner, 'all');
      }
      const source = actions?.statusSource;
      if (source) {
        changes.current_status_id = task.currentStatus.dbId;
        moves.push(moveStatuses(level, source.taskRefId, task.taskRefId));
      }
      if (actions?.removeDelete) changes.to_time = null;
      // Collecting the columns first means one update per task, placed after the inserts of the
      // task and of the statuses it points to.
      if (Object.keys(changes).length > 0) statements.push(updateTask(this, task, changes));
      for (const status of task.status) add(status, processingId, 'planned');

      const before: Task | undefined = task.meta?.activeTask;
      if (actions && before) statements.push(...moveRelations(before, task, actions));
      if (actions?.markDeleted)
        deletions.push({
          ...this.qb.filterTaskRefId(level, task.taskRefId)!,
          toTime: (actions.toTime ?? moment()).toISOString(),
          withChildren: actions.markChildrenDeleted,
        });
    });

    // Runs after the loop, so that the inserts of both related tasks come earlier in the list. A
    // relation with a row id is already stored and is skipped.
    for (const level of taskLevels)
      for (const relation of set.getChildRelationsForLevel(level) ?? [])
        if (!relation.dbId && willBeStored(relation)) statements.push(insertRelation(relation));

    const sendState = SendState.SEND_STATE_TO_BE_SENT;
    const row = { id: processingId, registrationId, processingRefId, sendState, preliminary: false };
    const processing = [
      this.qb.insertProcessing(row),
      this.qb.updateProcessing(processingId, sendState, toJsonText(process) ?? undefined),
    ];
    // The order counts: the processing comes before the statuses that belong to it, and statuses
    // are moved only after new tasks have been inserted. Without such statuses, no processing is
    // stored.
    await this.write(
      createIndices,
      hasStatuses ? processing : [],
      statements,
      moves,
      markTasksDeleted(deletions, true),
    );
  },
} satisfies ThisType<Repository>;
