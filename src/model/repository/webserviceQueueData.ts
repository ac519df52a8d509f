import type { Repository } from './repository';
import { isOneOf, type Sql, sql, where } from './sql';

/** A queue entry: the stored row of a request. */
export interface WebserviceTaskRow {
  dbId: number;
  taskType: string;
  /** Missing if the stored text cannot be read. */
  // biome-ignore lint/suspicious/noExplicitAny: every type of task has parameters of its own
  parameters?: any;
  /** The parameters as they are stored. */
  text: string;
  sendTries: number;
  /**
   * Identifies the request, so that the back-end does not process it twice. If requests can be merged, they get their id
   * when they are first sent.
   */
  uniqueRequestId: string | null;
}

export type NewWebserviceTask = Pick<WebserviceTaskRow, 'taskType' | 'parameters'> & {
  uniqueRequestId?: string;
};

/** Returns the JSON text of a value. For undefined, which JSON does not have, this is "null". */
const toText = (value: unknown) => JSON.stringify(value ?? null);

function read(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Returns the name under which the queue stores the back-end's number of a message that the driver has written. */
export const messageNumberKey = (messageId: string): string => `messageEntryNo.${messageId}`;

const isMessageNumber = sql`name GLOB ${messageNumberKey('*')}`;

function readValues(rows: readonly { name: string; value: string }[]): Record<string, unknown> {
  const values: Record<string, unknown> = {};
  for (const { name, value } of rows) values[name] = read(value);
  return values;
}

/**
 * Returns the name under which the queue stores since when a request has been unanswered. The value is deleted with the
 * request.
 */
export const unansweredSinceKey = (uniqueRequestId: string | null): string =>
  `unansweredSince.${uniqueRequestId}`;

/** Returns the statement that deletes a queue entry, for transactions that also change other data. */
export const deleteWebserviceTaskSql = (dbId: number): Sql[] => [
  sql`DELETE FROM webservice_queue WHERE id = ${dbId}`,
];

/**
 * Returns the statement that stores a value, for the transaction that also deletes the request from which the value
 * comes.
 */
export const saveWebserviceDataSql = (name: string, value: unknown): Sql =>
  sql`INSERT OR REPLACE INTO webservice_data (name, value) VALUES (${name}, ${toText(value)})`;

export const deleteWebserviceDataSql = (name: string): Sql =>
  sql`DELETE FROM webservice_data WHERE name = ${name}`;

/**
 * Returns the statements that replace a queue entry by others. The new entries come first in the queue, in their order.
 *
 * @param sendTries the number of attempts with which each new entry starts
 */
export function replaceWebserviceTaskSql(
  dbId: number,
  tasks: readonly NewWebserviceTask[],
  sendTries: number,
): Sql[] {
  const insertions = [...tasks].reverse().map(
    ({ taskType, parameters, uniqueRequestId }) =>
      sql`INSERT INTO webservice_queue (id, task_type, parameters, unique_request_id, send_tries)
        SELECT MIN(id) - 1, ${taskType}, ${toText(parameters)}, ${uniqueRequestId || null}, ${sendTries}
        FROM webservice_queue`,
  );
  return [...insertions, ...deleteWebserviceTaskSql(dbId)];
}

/** The data of the queue: its entries, and values that the requests share by name. */
export const webserviceQueueData = {
  async saveWebserviceTask(taskType: string, parameters: unknown, uniqueRequestId?: string): Promise<void> {
    await this.saveWebserviceTasks([{ taskType, parameters, uniqueRequestId }]);
  },

  /** @param statements are written in the same transaction, before the tasks */
  async saveWebserviceTasks(
    tasks: readonly NewWebserviceTask[],
    statements: readonly Sql[] = [],
  ): Promise<void> {
    const insertions = tasks.map(
      ({ taskType, parameters, uniqueRequestId }) =>
        sql`INSERT INTO webservice_queue (task_type, parameters, unique_request_id)
          VALUES (${taskType}, ${toText(parameters)}, ${uniqueRequestId || null})`,
    );
    await this.write(statements, insertions);
  },

  /**
   * Returns the next queue entries, the oldest first.
   *
   * @param taskTypes if given, only tasks of these types are returned
   * @param passed the first and the last row id of a range that is skipped
   */
  async loadNextWebserviceTasks(
    count: number,
    taskTypes?: string[],
    passed?: readonly [number, number],
  ): Promise<WebserviceTaskRow[]> {
    const conditions = [
      ...(taskTypes ? [isOneOf('task_type', taskTypes)] : []),
      ...(passed ? [sql`id NOT BETWEEN ${passed[0]} AND ${passed[1]}`] : []),
    ];
    const rows = await this.select<WebserviceTaskRow>(
      sql`SELECT id AS dbId, task_type AS taskType, parameters AS text, send_tries AS sendTries,
          unique_request_id AS uniqueRequestId
        FROM webservice_queue ${where(conditions)}
        ORDER BY id LIMIT ${count}`,
    );
    return rows.map((row) => ({ ...row, parameters: read(row.text) }));
  },

  /** Replaces several queue entries by one, at the position of the first. */
  async mergeWebserviceTasks(
    [first, ...others]: number[],
    taskType: string,
    parameters: unknown,
  ): Promise<void> {
    await this.write(
      sql`UPDATE webservice_queue SET task_type = ${taskType}, parameters = ${toText(parameters)}
        WHERE id = ${first}`,
      sql`DELETE FROM webservice_queue WHERE ${isOneOf('id', others)}`,
    );
  },

  async saveUniqueRequestIdToWebserviceTask(dbId: number, uniqueRequestId: string): Promise<void> {
    await this.write(
      sql`UPDATE webservice_queue SET unique_request_id = ${uniqueRequestId} WHERE id = ${dbId}`,
    );
  },

  async saveSendTriesToWebserviceTask(dbId: number, sendTries: number): Promise<void> {
    await this.write(sql`UPDATE webservice_queue SET send_tries = ${sendTries} WHERE id = ${dbId}`);
  },

  /**
   * This function and `saveWebserviceData` are only used by other apps of the family. The queue itself changes other
   * data in the same transaction.
   */
  async deleteWebserviceTask(dbId: number): Promise<void> {
    await this.write(deleteWebserviceTaskSql(dbId));
  },

  async saveWebserviceData(values: Record<string, unknown>): Promise<void> {
    await this.write(Object.entries(values).map(([name, value]) => saveWebserviceDataSql(name, value)));
  },

  /** Deletes the values with these names. Without names, all values are deleted. */
  async deleteWebserviceData(names?: readonly string[]): Promise<void> {
    await this.write(names ? names.map(deleteWebserviceDataSql) : sql`DELETE FROM webservice_data`);
  },

  async loadAllWebserviceData(): Promise<Record<string, unknown>> {
    return { ...(await this.loadWebserviceData()), ...(await this.loadMessageNumbers()) };
  },

  /**
   * Returns all values except for the numbers of messages. There are more and more of these numbers, and every start of
   * the app would have to read them.
   */
  async loadWebserviceData(): Promise<Record<string, unknown>> {
    return readValues(
      await this.select(sql`SELECT name, value FROM webservice_data WHERE NOT ${isMessageNumber}`),
    );
  },

  async loadMessageNumbers(): Promise<Record<string, unknown>> {
    return readValues(
      await this.select(sql`SELECT name, value FROM webservice_data WHERE ${isMessageNumber}`),
    );
  },
} satisfies ThisType<Repository>;
