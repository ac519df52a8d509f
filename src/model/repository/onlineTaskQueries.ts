import type { Repository } from './repository';
import { type Sql, sql } from './sql';

/** A request that is repeated until it succeeds. */
export interface OnlineTaskRow {
  dbId: number;
  category: number;
  priority: number;
  tries: number;
  // biome-ignore lint/suspicious/noExplicitAny: every category has parameters of its own
  parameters: any;
}

export const onlineTasks = {
  /**
   * Saves a request and returns its row id.
   *
   * @param statements are written in the same transaction
   */
  async saveOnlineTask(
    category: number,
    priority: number,
    parameters?: unknown,
    statements: readonly Sql[] = [],
  ): Promise<number> {
    const text = parameters == null ? null : JSON.stringify(parameters);
    const [{ insertId = 0 }] = await this.write(
      sql`INSERT INTO online_task (category, priority, parameters) VALUES (${category}, ${priority}, ${text})`,
      ...statements,
    );
    return insertId;
  },

  async setOnlineTaskTriesCount(dbId: number, tries: number): Promise<void> {
    await this.write(sql`UPDATE online_task SET tries = ${tries} WHERE id = ${dbId}`);
  },

  /**
   * Returns the requests, the most urgent first. If the parameters of a request cannot be read, the error is reported,
   * and the request is returned without parameters.
   */
  async loadOnlineTasks(): Promise<OnlineTaskRow[]> {
    const rows = await this.select<OnlineTaskRow & { parameters: string | null }>(
      sql`SELECT id AS dbId, category, priority, tries, parameters FROM online_task ORDER BY priority DESC, id`,
    );
    return rows.map((row) => {
      let parameters = {};
      try {
        parameters = JSON.parse(row.parameters || '{}');
      } catch (error) {
        this.errorHandler.notifyError(error as Error);
      }
      return { ...row, parameters };
    });
  },

  /** Deletes the requests of a category, or all requests if there is no category. */
  async deleteOnlineTasks(category?: number): Promise<void> {
    await this.write(
      category === undefined
        ? sql`DELETE FROM online_task`
        : sql`DELETE FROM online_task WHERE category = ${category}`,
    );
  },

  async deleteOnlineTaskById(dbId: number): Promise<void> {
    await this.write(sql`DELETE FROM online_task WHERE id = ${dbId}`);
  },
} satisfies ThisType<Repository>;
