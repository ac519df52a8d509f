import { SQLError } from '../../core/errors';
import { PromiseHolder } from '../../core/promiseHolder';
import type { Action, DatabaseImpl } from './database';
import { type StatementError, toError } from './errors';
import { ExecuteMode, type Execution, type ResultEntry, type Row, type SQLValue } from './plugin';

/**
 * A transaction sends its statements to the plugin as soon as it has collected this many different texts or this many
 * executions.
 */
const CHUNK_SIZE_STATEMENTS = 100;
const CHUNK_SIZE_EXECUTIONS = 1000;

const READ_ONLY_REGEX =
  /^[\s;]*(?:alter|attach|begin|commit|create|delete|detach|drop|insert|release|reindex|rollback|savepoint|replace|update|vacuum)/i;

enum State {
  /** Nothing was sent yet. */
  Init,
  Started,
  /** The body has run, results are outstanding. */
  InProgress,
  /** Committed, rolled back or failed: nothing more happens. */
  Finished,
}

export class ResultRows<T = Row> extends Array<T> {
  item(index: number): T | undefined {
    return this[index];
  }
}

export interface StatementResult<T = Row> {
  rows: ResultRows<T>;
  rowsAffected?: number;
  /** The row id of the row that an insert added. */
  insertId?: number;
}

export type TransactionBody = (transaction: TransactionImpl) => void;

/**
 * The callbacks of a statement. With `never` as the type of the rows, callbacks of different statements can be stored
 * together.
 */
interface Callbacks<T = never> {
  success?: ((result: StatementResult<T>) => void) | null;
  failure?: ((error: StatementError) => void) | null;
  stream?: ((row: T) => void) | null;
}

interface QueuedExecution extends Callbacks {
  execution: Execution;
  /** The rows received so far. */
  rows: ResultRows;
}

export interface TransactionKind {
  /**
   * "full": a transaction over several calls, which is committed or rolled back at the end. "single": one call that
   * takes effect completely or not at all. If the body queues more than fits in one call, "single" becomes "full".
   */
  txLock?: 'full' | 'single';
  readOnly?: boolean;
  /** Whether result callbacks may queue further statements. */
  allowNesting?: boolean;
}

function toSQLValue(value: unknown): SQLValue {
  if (value == null) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  return typeof value === 'number' || typeof value === 'string' ? value : String(value);
}

/** Collects the statements of a body into calls of the plugin and hands the results to their callbacks. */
export class TransactionImpl implements Action {
  /** Whether later actions have to wait until this one has ended. */
  lock: boolean;
  private state = State.Init;
  private txLock: TransactionKind['txLock'];
  private readonly readOnly: boolean;
  private readonly allowNesting: boolean;
  /** The statements that are sent with the next call of the plugin. */
  private statements: string[] = [];
  private executions: QueuedExecution[] = [];
  /** Executions that were sent and have no final result yet. */
  private pending = 0;
  private readonly outcome = new PromiseHolder();

  constructor(
    private readonly db: DatabaseImpl,
    private fn: TransactionBody | undefined,
    { txLock, readOnly = false, allowNesting = false }: TransactionKind,
  ) {
    this.txLock = txLock;
    this.readOnly = readOnly;
    this.allowNesting = allowNesting;
    this.lock = allowNesting;
  }

  get promise(): Promise<void> {
    return this.outcome.promise;
  }

  /** Queues a statement. */
  execute<T = Row>(
    sql: string,
    params?: readonly unknown[] | null,
    success?: Callbacks<T>['success'],
    failure?: Callbacks['failure'],
  ): void {
    this.enqueue(sql, params, { success, failure });
  }

  /** Queues a statement. Passes its rows one by one to `stream`, and none of them to `success`. */
  stream<T = Row>(
    sql: string,
    params: readonly unknown[] | null | undefined,
    stream: (row: T) => void,
    success?: Callbacks<T>['success'],
    failure?: Callbacks['failure'],
  ): void {
    this.enqueue(sql, params, { success, failure, stream });
  }

  start(): void {
    try {
      this.fn?.(this);
      this.send();
    } catch (error) {
      this.abort(error);
    }
    this.fn = undefined;
    if (this.state === State.Started) this.state = State.InProgress;
  }

  private enqueue(sql: string, params: readonly unknown[] | null | undefined, callbacks: Callbacks): void {
    if (this.state === State.Finished) throw new SQLError('Transaction is finished');
    if (this.state === State.InProgress && !this.allowNesting)
      throw new SQLError('Transaction is in-progress');
    if (this.readOnly && READ_ONLY_REGEX.test(sql))
      throw new SQLError('Transaction is read-only, but query is not', sql);

    let statement = this.statements.indexOf(sql);
    if (statement < 0) statement = this.statements.push(sql) - 1;
    const execution: Execution = [statement, ...(params ?? []).map(toSQLValue)];
    this.executions.push({ ...callbacks, execution, rows: new ResultRows() });

    if (this.statements.length >= CHUNK_SIZE_STATEMENTS || this.executions.length >= CHUNK_SIZE_EXECUTIONS) {
      if (this.txLock === 'single') {
        this.txLock = 'full';
        this.lock = true;
      }
      this.send();
    }
  }

  private send(): void {
    if (this.state === State.Finished) return;
    const { statements, executions } = this;
    this.statements = [];
    this.executions = [];
    this.pending += executions.length;
    if (this.pending === 0) this.finish();
    if (executions.length === 0) return;

    let mode = ExecuteMode.Plain;
    if (this.state === State.Init) {
      if (this.txLock === 'full') mode = ExecuteMode.Begin;
      if (this.txLock === 'single') mode = ExecuteMode.Atomic;
      this.state = State.Started;
    }
    this.db.plugin.execute(
      { name: this.db.name, mode, statements, executions: executions.map(({ execution }) => execution) },
      (results) => this.handle(results, executions),
      (error) => this.abort(error),
    );
  }

  private handle(results: ResultEntry[], executions: QueuedExecution[]): void {
    if (this.state === State.Finished) return;
    try {
      for (const entry of results) {
        const queued = executions[entry.idx];
        if (!queued) continue;
        if (entry.type === 'failure') {
          const error = toError(entry);
          queued.failure?.(error);
          throw error;
        }
        this.take(entry, queued);
        if (entry.type === 'success') {
          delete executions[entry.idx];
          this.pending--;
        }
      }
      this.send();
    } catch (error) {
      this.abort(error);
    }
  }

  private take({ type, rows = [], rowsAffected, insertId }: ResultEntry, queued: QueuedExecution): void {
    for (const row of rows) {
      if (queued.stream) queued.stream(row as never);
      else if (queued.success) queued.rows.push(row);
    }
    if (type === 'success')
      queued.success?.({ rows: queued.rows as ResultRows<never>, rowsAffected, insertId });
  }

  private finish(): void {
    this.end(ExecuteMode.Commit, (failure) => {
      if (failure)
        this.outcome.reject(new SQLError(`Failed to commit; ${failure.message}`, failure.statement));
      else this.outcome.resolve();
    });
  }

  private abort(reason: unknown): void {
    if (this.state === State.Finished) return;
    const error = toError(reason);
    this.end(ExecuteMode.Rollback, (failure) => {
      if (!failure) this.outcome.reject(error);
      else {
        const both = `Failed to rollback; ${failure.message}\n${error.name}: ${error.message}\n${error.stack}`;
        this.outcome.reject(new SQLError(both, error.statement));
      }
    });
  }

  /** Commits the transaction or rolls it back, if the plugin has begun one. Then ends this action. */
  private end(
    mode: ExecuteMode.Commit | ExecuteMode.Rollback,
    settle: (failure?: StatementError) => void,
  ): void {
    const isOpen = this.txLock === 'full' && this.state !== State.Init;
    this.state = State.Finished;
    const finish = (failure?: StatementError) => {
      this.db.endAction(this);
      settle(failure);
    };
    if (!isOpen) finish();
    else
      this.db.plugin.execute(
        { name: this.db.name, mode, statements: [], executions: [] },
        () => finish(),
        (reason) => finish(toError(reason)),
      );
  }
}
