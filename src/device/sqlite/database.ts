import { SQLError } from '../../core/errors';
import type { Row, SQLitePlugin } from './plugin';
import {
  type StatementResult,
  type TransactionBody,
  TransactionImpl,
  type TransactionKind,
} from './transaction';

const MAX_PARALLEL_ACTIONS = 10;

/** A transaction or another operation on a database, which waits until it may start. */
export interface Action {
  /** Whether later actions have to wait until this one has ended. */
  readonly lock: boolean;
  start(): void;
}

export interface TransactionOptions {
  /** Whether result callbacks may queue further statements. */
  allowNesting?: boolean;
}

/** The handle of one open database. */
export class DatabaseImpl {
  closed = false;
  /** The running actions, in the order in which they were started. */
  private readonly active: Action[] = [];
  /** The waiting actions, in the order in which they were requested. */
  private readonly queue: Action[] = [];
  private isStarting = false;

  constructor(
    readonly name: string,
    readonly plugin: SQLitePlugin,
    private readonly onClosed: () => void,
  ) {}

  transaction(body: TransactionBody, { allowNesting = false }: TransactionOptions = {}): Promise<void> {
    return this.run(body, { txLock: allowNesting ? 'full' : 'single', allowNesting });
  }

  readTransaction(body: TransactionBody, { allowNesting = false }: TransactionOptions = {}): Promise<void> {
    return this.run(body, { readOnly: true, allowNesting });
  }

  /** Runs one statement, outside of any transaction. */
  async execute<T = Row>(sql: string, params?: readonly unknown[] | null): Promise<StatementResult<T>> {
    let result!: StatementResult<T>;
    await this.run((transaction) => {
      transaction.execute<T>(sql, params, (done) => {
        result = done;
      });
    }, {});
    return result;
  }

  export(uri: string): Promise<unknown> {
    return this.runLocked(async () => this.plugin.export({ name: this.name, uri }));
  }

  /** Closes the database after all earlier actions. */
  async close(): Promise<void> {
    this.closed = true;
    await this.runLocked(async () => this.plugin.close({ name: this.name }));
    this.onClosed();
  }

  endAction(action: Action): void {
    const index = this.active.indexOf(action);
    if (index >= 0) this.active.splice(index, 1);
    this.startNextAction();
  }

  private async run(body: TransactionBody, kind: TransactionKind): Promise<void> {
    if (this.closed) throw new SQLError('Database is closed');
    const transaction = new TransactionImpl(this, body, kind);
    this.enqueue(transaction);
    return transaction.promise;
  }

  private runLocked<T>(work: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const action: Action = {
        lock: true,
        start: () => {
          const end = () => this.endAction(action);
          const result = work();
          result.then(end, end);
          result.then(resolve, reject);
        },
      };
      this.enqueue(action);
    });
  }

  private enqueue(action: Action): void {
    this.queue.push(action);
    this.startNextAction();
  }

  private startNextAction(): void {
    // An action may request another one while it is being started, before it has set its own lock. So this function is
    // not run within itself: the loop below starts the other action, or leaves it in the queue.
    if (this.isStarting) return;
    this.isStarting = true;
    while (
      this.queue.length > 0 &&
      this.active.length < MAX_PARALLEL_ACTIONS &&
      !this.active[this.active.length - 1]?.lock
    ) {
      const action = this.queue.shift()!;
      this.active.push(action);
      action.start();
    }
    this.isStarting = false;
  }
}
