import { type DateTime, moment } from '../../core/date';
import { type runInSlices, runWithoutPauses } from '../../core/inSlices';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import type { TransactionStatus } from '../data/status/transactionStatus';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import { jsonObjects } from './jsonObjects';
import { markTasksDeleted } from './markTasksDeleted';
import { cleanUpReferences, deleteEmptyProcessings } from './orphanedRows';
import type { ColumnValues, LevelFilter } from './queryBuilder';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { execute, MAX_VALUES, rawSql, type Sql, sql } from './sql';
import { deleteTasks } from './taskDeletion';
import { insertStatus, updateTask } from './taskRows';

type Filters = OneOrMore<LevelFilter>;

/** Updates columns of several tasks. */
const updateTasks = <Changed extends Task>(
  repository: Repository,
  tasks: readonly Changed[],
  toColumns: (task: Changed) => ColumnValues,
): Promise<unknown> => repository.write(tasks.map((task) => updateTask(repository, task, toColumns(task))));

const isUnused = (users: string, column: string, table: string): Sql =>
  rawSql(`NOT EXISTS (SELECT 1 FROM ${users} WHERE ${column} = ${table}.id)`);

/** Tours, stops, consignments and packages with their statuses. */
export const tasks = {
  /** Whether there are any tours, or processings that are left from deleted tours. */
  async hasTours(): Promise<boolean> {
    const exists = ['processing', ...taskLevels.map((level) => `task_${level}`)]
      .map((table) => `EXISTS (SELECT 1 FROM ${table})`)
      .join(' OR ');
    const [row] = await this.select<{ found: number }>(rawSql(`SELECT ${exists} AS found`));
    return !!row?.found;
  },

  /**
   * @param filters one list for all levels, or one for each level
   * @param run with `runInSlices`, the page can react while the tours are read. Nothing may change the tours before all
   * are read.
   */
  async loadGroupageData(
    levels: OneOrMore<TaskLevel>,
    filters?: Filters | Partial<Record<TaskLevel, Filters>>,
    run: typeof runWithoutPauses | typeof runInSlices = runWithoutPauses,
  ): Promise<GroupageSet> {
    const set = new GroupageSet(
      this.mdSettings.getSettings('core.groupage.transactionMatchRule.default'),
      this.mdSettings.getSettings('core.groupage.transactionGroupRule'),
    );
    const ofLevel = (level: TaskLevel): readonly LevelFilter[] => {
      if (!filters) return [this.qb.filterNothing(level)];
      const isForAll = Array.isArray(filters) || 'select' in filters;
      return listOf(
        isForAll ? (filters as Filters) : (filters as Partial<Record<TaskLevel, Filters>>)[level],
      );
    };
    const wanted = listOf(levels);
    if (wanted.length === 0) return set;
    const found: { level: TaskLevel; rows: readonly object[] }[] = [];
    await this.readTransaction((transaction) => {
      for (const level of wanted)
        for (const filter of ofLevel(level))
          execute<object>(transaction, this.qb.getGroupageforLevel(level, filter), ({ rows }) =>
            found.push({ level, rows }),
          );
    });
    await run(this._readTasks(found, set));
    return set;
  },

  *_readTasks(
    found: readonly { level: TaskLevel; rows: readonly object[] }[],
    set: GroupageSet,
  ): Generator<boolean> {
    for (const { level, rows } of found)
      for (const row of rows) {
        this.objectMapper.map(row, set, level);
        yield false;
      }
    yield* set._changeIdsInSteps('taskRefId');
  },

  _filterTasks(taskRefIds: Partial<Record<TaskLevel, readonly string[] | null>>): LevelFilter[] {
    return ([] as LevelFilter[]).concat(
      ...taskLevels.map((level) => this.qb.filterTaskRefId(level, taskRefIds[level] ?? [], MAX_VALUES)),
    );
  },

  /** Marks tasks as deleted. Everything below them is marked as well, unless it also belongs to another live task. */
  async markGroupageDataAsDeleted(
    filters: Partial<Record<TaskLevel, Filters>>,
    time: DateTime,
  ): Promise<void> {
    const deletions = ([] as LevelFilter[])
      .concat(...taskLevels.map((level) => listOf(filters[level])))
      .map((filter) => ({ ...filter, toTime: time.toISOString(), withChildren: true }));
    await this.write(markTasksDeleted(deletions, false));
  },

  /**
   * Deletes all tours. Trailers are kept, and so are registrations that are active or used by a track or a processing.
   * Open processings are also kept, because statuses that are entered in them later have to be sent, too.
   *
   * @param worked `taskRefId`s of tasks with unsent work, and of all tasks above them; these are only marked as deleted
   * @param statements are run before, in the same transaction
   */
  async deleteGroupageData(
    worked: Partial<Record<TaskLevel, readonly string[]>> = {},
    time: DateTime = moment(),
    statements: readonly Sql[] = [],
  ): Promise<void> {
    await this.write(
      statements,
      deleteTasks(
        taskLevels.map((level) => this.qb.filterNothing(level)),
        false,
        this._filterTasks(worked),
        time.toISOString(),
      ),
      deleteEmptyProcessings(sql`send_state <> ${SendState.SEND_STATE_IN_PROGRESS}`),
      cleanUpReferences,
      sql`DELETE FROM registration WHERE active = 0 AND ${isUnused('geo_track', 'registration_id', 'registration')}
        AND ${isUnused('processing', 'registration_id', 'registration')}`,
      sql`DELETE FROM md_driver WHERE ${isUnused('registration', 'md_driver_id', 'md_driver')}
        AND ${isUnused('registration', 'md_co_driver_id', 'md_driver')}`,
      sql`DELETE FROM md_vehicle
        WHERE vehicle_type = 'truck' AND ${isUnused('registration', 'md_vehicle_id', 'md_vehicle')}`,
    );
  },

  /**
   * @param set the tasks with their ids from the back-end. The keys of the set are the ids that the device had given to
   * the tasks.
   */
  async updateHostTaskIds(set: GroupageSet): Promise<void> {
    const statements: Sql[] = [];
    for (const level of taskLevels) {
      const [items, tasks] = [rawSql(level), rawSql(`task_${level}`)];
      for (const [id, { refId, hostTaskRefId, taskGroupId }] of Object.entries<Task>(set.getIdMap()[level]))
        statements.push(
          sql`UPDATE ${items} SET ref_id = ${refId}
            WHERE id = (SELECT ${rawSql(`${level}_id`)} FROM ${tasks} WHERE task_ref_id = ${id})`,
          sql`UPDATE ${tasks} SET host_task_ref_id = ${hostTaskRefId}, task_group_id = ${taskGroupId}
            WHERE task_ref_id = ${id}`,
        );
    }
    await this.write(statements);
  },

  /** @param groups the group ids of tasks. Here, `taskRefId` is the back-end's id of the task. */
  async addTaskGroupIds(
    groups: Partial<Record<TaskLevel, readonly { taskRefId: string; taskGroupId: string }[]>>,
  ): Promise<void> {
    const statements = taskLevels.map((level) =>
      (groups[level] ?? []).map(
        ({ taskRefId, taskGroupId }) =>
          sql`UPDATE ${rawSql(`task_${level}`)} SET task_group_id = ${taskGroupId}
            WHERE host_task_ref_id = ${taskRefId}`,
      ),
    );
    await this.write(...statements);
  },

  /**
   * @param statuses one for each stop of the set, if the back-end has to get the positions. The current statuses of the
   * stops do not change.
   */
  async saveTargetPositionNo(
    processingId: number | null,
    set: GroupageSet,
    statuses: readonly TransactionStatus[] | null,
  ): Promise<void> {
    const statements: Sql[] = [];
    for (const [index, stop] of set.tra().entries()) {
      if (!stop.dbInserted) continue;
      statements.push(updateTask(this, stop, { position_no: stop.positionNo }));
      const status = statuses?.[index];
      if (!status) continue;
      Object.assign(status, { dbId: this.nextAutoId('status_tra'), dbProcessingId: processingId });
      if (stop.dbTaskId) status.dbTaskId = stop.dbTaskId;
      statements.push(...insertStatus(this, stop, status, 'planned'));
    }
    await this.write(statements);
  },

  async updateTrasJSON(stops: readonly Transaction[]): Promise<void> {
    await updateTasks(this, stops, (stop) => ({ json_obj: jsonObjects._generateTraTaskJsonObj(stop) }));
  },

  async updateTransactionPalletsStorageRoom(stops: readonly Transaction[]): Promise<void> {
    await updateTasks(this, stops, (stop) => ({
      pallets_storage_room_active: !!stop.palletsStorageRoomActive.peek(),
    }));
  },

  async updateTransactionSorted(stops: readonly Transaction[]): Promise<void> {
    await updateTasks(this, stops, (stop) => ({ sorted: !!stop.sorted.peek() }));
  },

  async updateJobAppointmentShown(jobs: readonly Job[]): Promise<void> {
    await updateTasks(this, jobs, ({ appointmentShown }) => ({ appointment_shown: appointmentShown }));
  },
} satisfies ThisType<Repository>;
