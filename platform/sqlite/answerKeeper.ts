import { ExecuteMode, type ExecuteRequest, type ResultEntry } from '../../src/device/sqlite/plugin';
import type { AnswerFile } from './answerFile';
import type { Connection } from './connection';

/** In milliseconds without a change. */
const REST = 1000;
/** Of all answers, which are read and written again after each change. The last is the length of their JSON. */
const MOST_ROWS = 500;
const LONGEST = 200_000;

const isQuestion = ({ mode, statements }: ExecuteRequest): boolean =>
  mode === ExecuteMode.Plain && statements.every((text) => /^\s*SELECT\b/i.test(text));

const countRows = (answer: ResultEntry[]): number =>
  answer.reduce((sum, { rows = [] }) => sum + rows.length, 0);

/** A failure is no answer, and bytes do not survive as JSON. */
const canBeKept = ({ type, rows = [] }: ResultEntry): boolean =>
  type === 'success' && rows.every((row) => Object.values(row).every((value) => !ArrayBuffer.isView(value)));

/**
 * Keeps what a start reads until its first page, for the next start, which reads the same. The answers go before a change
 * is stored, and are kept anew when the database rests. So they are right or missing, whenever the app is killed.
 */
export class AnswerKeeper {
  private readonly questions: ExecuteRequest[] = [];
  private isStarting: boolean;
  private isComplete = true;
  private rows = 0;
  private connection?: Connection;
  private rest?: ReturnType<typeof setTimeout>;

  /** @param name the database that the app starts with; other pages have none, and keep nothing */
  constructor(
    private readonly file: AnswerFile,
    private readonly name: string,
  ) {
    this.isStarting = !!name;
  }

  take(request: ExecuteRequest, answer: ResultEntry[], connection: Connection): void {
    if (!this.isStarting || request.name !== this.name) return;
    if (!this.file.agrees(request, answer)) this.file.forget();
    this.connection = connection;
    this.rows += countRows(answer);
    if (isQuestion(request) && this.rows <= MOST_ROWS) this.questions.push(request);
    else this.isStarting = this.isComplete = false;
    this.keepLater();
  }

  end(): void {
    this.isStarting = false;
  }

  /** The database is about to change. */
  forget(name: string): void {
    if (name === this.file.kept?.name) this.file.forget();
    if (name === this.name && this.connection) this.keepLater();
  }

  private keepLater(): void {
    clearTimeout(this.rest);
    this.rest = setTimeout(() => this.keep(this.connection!), REST);
  }

  private keep(connection: Connection): void {
    if (!connection.isOpen) return;
    // What is not stored yet may never be.
    if (connection.inTransaction) {
      this.keepLater();
      return;
    }
    const answers = this.questions.map((question) => [question, connection.execute(question)] as const);
    const canKeep = answers.every(([, answer]) => answer.every(canBeKept));
    if (!canKeep || JSON.stringify(answers).length > LONGEST) {
      // For the rest of this run.
      this.questions.length = answers.length = 0;
      this.isStarting = this.isComplete = false;
    }
    this.file.keep({ name: this.name, isComplete: this.isComplete, answers });
  }
}
