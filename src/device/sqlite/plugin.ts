/** What passes between the SQLite access layer and the SQLite plugin. */

/** Where browsers keep the log. */
export const LOG_DATABASE = 'reporting';

export type SQLValue = string | number | null;

export enum ExecuteMode {
  /** As they are, in the open transaction if there is one. */
  Plain = 0,
  /** Begin a transaction, then as `Plain`; it stays open. */
  Begin = 1,
  Commit = 2,
  Rollback = 3,
  /** In a transaction of their own: all take effect, or none. */
  Atomic = 4,
}

/** The index of the statement in the call, then its parameters. */
export type Execution = [statement: number, ...params: SQLValue[]];

export interface ExecuteRequest {
  name: string;
  mode: ExecuteMode;
  /** Each text once. */
  statements: string[];
  executions: Execution[];
}

export type Row = Record<string, unknown>;

/** Every execution gets any number of "stream" entries and then exactly one of the other two. */
export interface ResultEntry {
  /** The index of the execution in its call. */
  idx: number;
  type: 'stream' | 'success' | 'failure';
  rows?: Row[];
  rowsAffected?: number;
  /** The row id of the row that an insert added. */
  insertId?: number;
  message?: string;
  statement?: string;
}

/** Runs the calls of one database in the order in which they are made. */
export interface SQLitePlugin {
  open(request: { name: string }): Promise<unknown>;
  close(request: { name: string }): Promise<unknown>;
  delete(request: { name: string }): Promise<unknown>;
  export(request: { name: string; uri: string }): Promise<unknown>;
  /** Either callback comes after this has returned; the first one may come several times. */
  execute(
    request: ExecuteRequest,
    success: (results: ResultEntry[]) => void,
    failure: (error: unknown) => void,
  ): void;
}
