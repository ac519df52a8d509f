/** The interface between the SQLite access layer and the SQLite plugin. */

/** Name of the database in which browsers keep the log. */
export const LOG_DATABASE = 'reporting';

export type SQLValue = string | number | null;

export enum ExecuteMode {
  /** Runs the statements in the open transaction, if there is one. */
  Plain = 0,
  /** Begins a transaction, then runs the statements. The transaction stays open. */
  Begin = 1,
  Commit = 2,
  Rollback = 3,
  /** Runs the statements in a transaction of their own: all take effect, or none. */
  Atomic = 4,
}

/** The index of the statement in the call, then its parameters. */
export type Execution = [statement: number, ...params: SQLValue[]];

export interface ExecuteRequest {
  name: string;
  mode: ExecuteMode;
  /** The texts of the statements, without duplicates. */
  statements: string[];
  executions: Execution[];
}

export type Row = Record<string, unknown>;

/**
 * A part of the result of an execution. Each execution gets any number of "stream" entries, and then one "success" or
 * "failure".
 */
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
  /** Returns before it calls a callback. May call `success` several times. */
  execute(
    request: ExecuteRequest,
    success: (results: ResultEntry[]) => void,
    failure: (error: unknown) => void,
  ): void;
}
