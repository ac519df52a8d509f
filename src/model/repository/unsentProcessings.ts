import { readSafely } from '../../core/readSafely';
import type { Row } from '../../device/sqlite/plugin';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import { Registration } from '../data/registrationRecord';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { execute, joinSql, rawSql, sql } from './sql';

/** A processing, with all data that are sent to the back-end. */
export interface UnsentProcessing {
  processingId: number;
  processingRefId: string;
  hostProcessingRefId: string | null;
  // biome-ignore lint/suspicious/noExplicitAny: each caller of `endProcessing` has its own options
  processingProcess: any;
  /** Sets with one status for each task. If a task has several statuses, the later ones are in later sets. */
  status: GroupageSet[];
  /** Tasks that were made on the device. */
  tasks: GroupageSet;
  registration: Registration;
}

/** Returns the task if it is in memory. It is then used instead of the stored one. Its `_id` must be the row id. */
export type TaskSource = (
  level: TaskLevel,
  taskRefId: string,
  taskDbId: number,
  statusDbId: number,
) => Task | null | undefined;

const { SEND_STATE_READY, SEND_STATE_TO_BE_SENT } = SendState;
const INTERNAL = 4;

/** Ends processings that have nothing to send: neither a status for the back-end nor a new task. */
const endEmptyProcessings = sql`UPDATE processing SET send_state = ${SEND_STATE_READY}
  WHERE send_state = ${SEND_STATE_TO_BE_SENT} AND ${joinSql(
    taskLevels.map((level) =>
      rawSql(`NOT EXISTS (SELECT 1 FROM status_${level}
        WHERE processing_id = processing.id AND (value = 'REG' OR (COALESCE(group_flags, 0) & ${INTERNAL}) = 0))`),
    ),
    ' AND ',
  )}`;

export const unsentProcessings = {
  /**
   * Returns the unsent processings in the order in which they were begun. They stay unsent until
   * `updateProcessingSendState` marks them as queued.
   */
  async loadUnsentGroupageData(sendState: number, getTask: TaskSource): Promise<UnsentProcessing[]> {
    // Checks first whether there is anything to send. Usually there is not, and this function is called after every
    // vehicle check.
    const areWaiting = sql`SELECT 1 FROM processing WHERE send_state IN (${sendState}, ${SEND_STATE_TO_BE_SENT}) LIMIT 1`;
    if ((await this.select(areWaiting)).length === 0) return [];
    const processings = new Map<unknown, UnsentProcessing>();

    const findProcessing = (row: Row): UnsentProcessing => {
      const id = row.processing__processing_ref_id;
      const found = processings.get(id) ?? {
        processingId: row.processing__id as number,
        processingRefId: id as string,
        hostProcessingRefId: row.processing__host_processing_ref_id as string | null,
        processingProcess:
          readSafely(() => JSON.parse((row.processing__processing_process as string) || 'null')) ?? null,
        status: [new GroupageSet()],
        tasks: new GroupageSet(),
        registration: this.objectMapper.map(row, new Registration(), 'registration', 'reg__'),
      };
      processings.set(id, found);
      return found;
    };

    const addTask = (set: GroupageSet, level: TaskLevel, row: Row) => {
      const [taskRefId, ...ids] = [row.task__task_ref_id, row.task__id, row.status__id];
      const task = getTask(level, taskRefId as string, ...(ids as [number, number]));
      if (!task) {
        this.objectMapper.map(row, set, level);
        return;
      }
      set.addItem(task);
      const relation = task.parentRelation?.[0];
      if (relation) set.addRel(relation, null, level);
    };

    const addStatuses = (level: TaskLevel, rows: readonly Row[]) => {
      const seen = new Set<unknown>();
      const inOrder = [...rows].sort((a, b) => (a.status__id as number) - (b.status__id as number));
      for (const row of inOrder) {
        // The query returns a status several times if there are several paths from its task up to a tour.
        if (seen.has(row.status__id)) continue;
        seen.add(row.status__id);
        const { status } = findProcessing(row);
        let set = status.find((held) => !held.getIdMap()[level][String(row.task__id)]);
        if (!set) {
          set = new GroupageSet();
          status.push(set);
        }
        addTask(set, level, row);
      }
    };

    await this.transaction((transaction) => {
      for (const level of taskLevels)
        execute<Row>(transaction, this.qb.getUnsentStatus(level, sendState), ({ rows }) =>
          addStatuses(level, rows),
        );
      for (const level of taskLevels)
        execute<Row>(transaction, this.qb.getUnsentTask(level, sendState), ({ rows }) => {
          for (const row of rows) addTask(findProcessing(row).tasks, level, row);
        });
      execute(transaction, endEmptyProcessings);
    });

    const found = Array.from(processings.values()).sort((a, b) => a.processingId - b.processingId);
    for (const { status, tasks } of found) for (const set of [...status, tasks]) set.finalizeInsert();
    return found;
  },
} satisfies ThisType<Repository>;
