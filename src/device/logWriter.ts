import type { ReportingPlugin } from '../../platform/plugins';
import { ignoreError } from '../core/ignoreError';
import type { LogRecord } from './logRecord';

const QUIET_TIME = 1000; // milliseconds

/** Hands the records to the log store in batches: one write after each burst of records. */
export class LogWriter {
  private timer?: ReturnType<typeof setTimeout>;
  private runningWrites = 0;
  /** Whether the waiting records have to be written as soon as the running write has ended. */
  private isDue = false;

  constructor(
    private readonly store: ReportingPlugin,
    private readonly batchSize: number,
    private waiting: LogRecord[],
  ) {}

  add(record: LogRecord): void {
    this.waiting.push(record);
    if (this.waiting.length > this.batchSize * (this.runningWrites ? 5 : 1)) {
      this.flush();
    } else if (!this.isDue) {
      clearTimeout(this.timer);
      this.timer = setTimeout(() => {
        if (this.runningWrites) this.isDue = true;
        else this.flush();
      }, QUIET_TIME);
    }
  }

  /** Writes at once, even if another write is running. A batch that cannot be written is lost. */
  flush(): void {
    clearTimeout(this.timer);
    this.isDue = false;
    if (this.waiting.length === 0) return;
    const batch = this.waiting;
    this.waiting = [];
    this.runningWrites++;
    this.store
      .insertReports(batch)
      .catch(ignoreError)
      .then(() => {
        this.runningWrites--;
        if (!this.runningWrites && this.isDue) this.flush();
      });
  }
}
