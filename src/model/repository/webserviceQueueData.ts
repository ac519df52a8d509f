import type { Repository } from './repository';
import { isOneOf, type Sql, sql, where } from './sql';

/** A request that waits for its way to the back-end. */
export interface WebserviceTaskRow {
  dbId: number;
  taskType: string;
  /** Missing when the stored text cannot be read. */
  // biome-ignore lint/suspicious/noExplicitAny: every type of task has parameters of its own
  parameters?: any;
  /** The parameters as they are stored. */
  text: string;
  sendTries: number;
  /** Missing until it is sent for the first time; it stays the same for every further try. */
  uniqueRequestId: string | null;
}

export type NewWebserviceTask = Pick<WebserviceTaskRow, 'taskType' | 'parameters'> & {
  uniqueRequestId?: string;
};

/** JSON has no text for a missing value. */
const toText = (value: unknown) => JSON.stringify(value ?? null);

function read(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Under such names the queue keeps the back-end's numbers of the messages that the driver has written. */
export const entryNumberOf = (messageId: string): string => `messageEntryNo.${messageId}`;

const isMessageNumber = sql`name GLOB ${entryNumberOf('*')}`;

function readValues(rows: readonly { name: string; value: string }[]): Record<string, unknown> {
  const values: Record<string, unknown> = {};
  for (const { name, value } of rows) values[name] = read(value);
  return values;
}

/** Under this name stands since when a request has not got through. It goes with the request. */
export const unansweredSince = (uniqueRequestId: string | null): string =>
  `unansweredSince.${uniqueRequestId}`;

/** For transactions in which the task finds another place. */
export const deletionOfWebserviceTask = (dbId: number): Sql[] => [
  sql`DELETE FROM webservice_queue WHERE id = ${dbId}`,
];

/** For transactions in which the task ends that has brought the value. */
export const storageOfWebserviceData = (name: string, value: unknown): Sql =>
  sql`INSERT OR REPLACE INTO webservice_data (name, value) VALUES (${name}, ${toText(value)})`;

export const deletionOfWebserviceData = (name: string): Sql =>
  sql`DELETE FROM webservice_data WHERE name = ${name}`;

/**
 * For transactions in which others take the place of the task. They go before all that waits, in their order.
 *
 * @param sendTries each counts as tried so often
 */
export function replacementOfWebserviceTask(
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
  return [...insertions, ...deletionOfWebserviceTask(dbId)];
}

/** What the queue keeps: its tasks, and values that they share under a name. */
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
   * The oldest come first; with a list of types only tasks of these.
   *
   * @param passed the first and the last id of those that are left out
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

  /** One task takes the place of several, that of the first. */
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

  /** This and the next two are for other apps of the family: the queue itself does more in one transaction. */
  async deleteWebserviceTask(dbId: number): Promise<void> {
    await this.write(deletionOfWebserviceTask(dbId));
  },

  async saveWebserviceData(values: Record<string, unknown>): Promise<void> {
    await this.write(Object.entries(values).map(([name, value]) => storageOfWebserviceData(name, value)));
  },

  /** Without names all goes. */
  async deleteWebserviceData(names?: readonly string[]): Promise<void> {
    await this.write(names ? names.map(deletionOfWebserviceData) : sql`DELETE FROM webservice_data`);
  },

  async loadAllWebserviceData(): Promise<Record<string, unknown>> {
    return { ...(await this.loadWebserviceData()), ...(await this.loadMessageNumbers()) };
  },

  /** All but the numbers of messages: what each start reads must not grow with them. */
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
