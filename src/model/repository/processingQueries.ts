import type { StatementResult } from '../../device/sqlite/transaction';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Image } from '../data/image';
import { isInitialized } from '../data/lazy';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import type { Process } from '../data/task/process';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { getParentLevel } from '../utils/groupage';
import { removeFromPool } from './imagePool';
import { toJsonText } from './jsonColumn';
import { cleanUpReferences, deleteEmptyProcessings, isEmptyProcessing } from './orphanedRows';
import {
  addStatus,
  changeStatus,
  markStatuses,
  mergeStatuses,
  moveNewTasks,
  movePreliminaryStatuses,
  replaceOlderStatuses,
  restoreStatuses,
  saveAddInfo,
  selectRestorable,
} from './processingRows';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql, type Sql, sql } from './sql';
import { deleteTasks } from './taskDeletion';

/** Reads row ids from the results of one query for each level. */
const readIds = (results: readonly StatementResult[]): Record<TaskLevel, number[]> =>
  forLevels((level) => results[taskLevels.indexOf(level)].rows.map(({ id }) => id as number));

/** Selects the tasks that were made within the processing, and new tasks that other work has added below them. */
function selectNewTasks(level: TaskLevel, processingId: number): Sql {
  const select = sql`SELECT task.id FROM ${rawSql(`task_${level}`)} AS task
    JOIN ${rawSql(`status_${level}`)} AS target ON target.id = task.target_status_id
    WHERE target.value = 'REG'`;
  const own = sql`${select} AND target.processing_id = ${processingId}`;
  const parentLevel = getParentLevel(level);
  if (!parentLevel) return own;
  return sql`${own} UNION ${select} AND task.id IN (
    SELECT ${rawSql(`task_${level}_id`)} FROM ${rawSql(`rel_${parentLevel}_${level}`)}
    WHERE ${rawSql(`task_${parentLevel}_id`)} IN (${selectNewTasks(parentLevel, processingId)}))`;
}

/** Reads and writes processings. All statuses of a processing are sent, held back, moved or deleted together. */
export const processings = {
  /** @param id from `nextAutoId` */
  async beginProcessing(
    id: number,
    registrationId: number | null,
    processingRefId: string,
    hostProcessingRefId?: string | null,
    preliminary = false,
    parentId?: number | null,
    resumeData?: unknown,
  ): Promise<number> {
    const row = { id, registrationId, processingRefId, hostProcessingRefId, preliminary, parentId };
    const sendState = SendState.SEND_STATE_IN_PROGRESS;
    await this.write(this.qb.insertProcessing({ ...row, sendState, resumeData: toJsonText(resumeData) }));
    return id;
  },

  /**
   * Stores the current statuses of the changed tasks. The statuses have their row ids as soon as the call returns,
   * before the promise resolves.
   */
  async addStatusWithinProcessing(set: GroupageSet, processingId: number): Promise<void> {
    /** Row ids of add infos by `refId`. Tasks that were signed for together share one, which is stored only once. */
    const addInfoIds = new Map<string, number>();
    const firstIds = new Map<TaskLevel, number>();
    const statements: Sql[] = [];
    set.forEachItem((task, level) => {
      if (!task.changed) return;
      const status: BaseTaskStatus = task.currentStatus;
      const isNew = !status.dbId || status.dbProcessingId !== processingId;
      if (isNew) {
        status.dbId = this.nextAutoId(`status_${level}`);
        status.dbProcessingId = processingId;
        if (!firstIds.has(level)) firstIds.set(level, status.dbId);
      }
      const addInfo = isInitialized(status, 'addInfo') ? status.addInfo : null;
      if (addInfo?.refId) {
        const known = addInfoIds.get(addInfo.refId);
        addInfo.dbId = known || addInfo.dbId || this.nextAutoId('add_info');
        addInfoIds.set(addInfo.refId, addInfo.dbId);
        if (!known) statements.push(saveAddInfo(this.qb, addInfo, processingId));
      }
      if (isNew) statements.push(addStatus(this.qb, task, status));
      else statements.push(...changeStatus(this.qb, task, status));
    });
    for (const [level, firstId] of firstIds)
      statements.push(...replaceOlderStatuses(level, processingId, firstId));
    await this.write(statements);
  },

  /**
   * Ends a processing. Returns its tasks that also have a status outside of it.
   *
   * @param parentId the outer processing, which gets the statuses
   * @param followUpId a new processing. It gets the preliminary statuses that still have to wait, because their tasks
   * have no status in the ended processing. All other preliminary statuses are sent.
   * @param isNotCurrent the statuses are sent, but the tasks get their former statuses back
   * @param isMultiple other statuses of the same tasks are kept as well
   * @param process the options with which the processing is sent
   * @param images photos that are deleted from the pool
   */
  async endProcessing(
    id: number,
    parentId: number | null | undefined,
    sendState: SendState,
    followUpId?: number | null,
    isNotCurrent = false,
    isMultiple = false,
    process?: object | null,
    images: readonly Image[] = [],
  ): Promise<Record<TaskLevel, number[]>> {
    const statements = removeFromPool(images);
    for (const level of taskLevels) {
      if (isNotCurrent || isMultiple) statements.push(markStatuses(level, id, isNotCurrent, isMultiple));
      if (isNotCurrent) statements.push(restoreStatuses(level, id));
      if (parentId) statements.push(...mergeStatuses(level, id, parentId));
      else statements.push(moveNewTasks(level, id));
      if (!parentId && followUpId) statements.push(movePreliminaryStatuses(level, id, followUpId));
    }
    const processText = toJsonText(process);
    if (parentId) {
      statements.push(
        sql`UPDATE processing SET parent_id = ${parentId} WHERE parent_id = ${id}`,
        this.qb.deleteProcessing(id),
      );
    } else {
      if (followUpId)
        statements.push(
          sql`UPDATE processing SET send_state = ${SendState.SEND_STATE_TO_BE_SENT},
              processing_process = ${processText}
            WHERE send_state = ${SendState.SEND_STATE_PRELIMINARY} AND NOT (${isEmptyProcessing})`,
          this.qb.updateProcessing(followUpId, SendState.SEND_STATE_PRELIMINARY),
        );
      statements.push(
        this.qb.updateProcessing(id, sendState, processText ?? undefined),
        deleteEmptyProcessings(sql`id = ${id}`),
      );
    }
    return readIds(
      await this.write(
        taskLevels.map((level) => selectRestorable(level, id)),
        statements,
        cleanUpReferences,
      ),
    );
  },

  /**
   * Deletes everything that was entered within a processing, including new tasks. Returns the tasks that have got their
   * former statuses back.
   */
  async abortProcessing(id: number): Promise<Record<TaskLevel, number[]>> {
    const newTasks = taskLevels.map((level) => ({ level, select: selectNewTasks(level, id) }));
    const deletion = deleteTasks(newTasks, false);
    const results = await this.write(
      deletion,
      taskLevels.map((level) => selectRestorable(level, id)),
      taskLevels.map((level) => restoreStatuses(level, id)),
      taskLevels.map((level) => sql`DELETE FROM ${rawSql(`status_${level}`)} WHERE processing_id = ${id}`),
      this.qb.deleteProcessing(id),
      cleanUpReferences,
    );
    return readIds(results.slice(deletion.length));
  },

  /** Returns the ids of the processings, the latest first. */
  async getProcessingsBySendState(sendState: SendState): Promise<number[]> {
    const rows = await this.select<{ id: number }>(
      sql`SELECT id FROM processing WHERE send_state = ${sendState} ORDER BY id DESC`,
    );
    return rows.map(({ id }) => id);
  },

  async updateProcessingSendState(
    processingRefIds: readonly string[],
    sendState = SendState.SEND_STATE_READY,
  ): Promise<void> {
    await this.write(this.changeSendStateSql(processingRefIds, sendState));
  },

  /** Returns the statements that change the send state, for the transaction that also queues the processings. */
  changeSendStateSql(processingRefIds: readonly string[], sendState = SendState.SEND_STATE_READY): Sql[] {
    return processingRefIds.map(
      (refId) => sql`UPDATE processing SET send_state = ${sendState} WHERE processing_ref_id = ${refId}`,
    );
  },

  async updateProcessingSendStateByPrcId(id: number, sendState = SendState.SEND_STATE_READY): Promise<void> {
    await this.write(this.qb.updateProcessing(id, sendState));
  },

  /**
   * Deletes the data with which screens resume processings after a restart. Without ids, this applies to all
   * processings.
   */
  async disableResumeProcessing(ids?: readonly number[] | null): Promise<void> {
    await this.write(
      ids
        ? ids.map((id) => sql`UPDATE processing SET resume_data = NULL WHERE id = ${id}`)
        : sql`UPDATE processing SET resume_data = NULL`,
    );
  },

  async saveServerProcessingOpened(
    tours: readonly Pick<Process, 'refId' | 'serverProcessingOpened'>[],
  ): Promise<void> {
    await this.write(
      tours.map(
        ({ refId, serverProcessingOpened }) =>
          sql`UPDATE pro SET server_processing_opened = ${!!serverProcessingOpened} WHERE ref_id = ${refId}`,
      ),
    );
  },

  /** @param labels the labels of the tours; if several tours have the same one, only the first is changed */
  async saveProcessActiveForTransfer(labels: readonly string[], isActive: boolean): Promise<void> {
    await this.write(
      labels.map(
        (label) =>
          sql`UPDATE task_pro SET active_for_transfer = ${isActive}
            WHERE id = (SELECT task_id FROM status_pro WHERE ref_id_label = ${label} ORDER BY id LIMIT 1)`,
      ),
    );
  },
} satisfies ThisType<Repository>;
