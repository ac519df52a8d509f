import type { ReportingQuery } from '../../platform/plugins';
import type { LogRecord } from './logRecord';

/** The last records, oldest first, for a platform without a log store. They are lost when the page ends. */
export class MemoryLog {
  private records: LogRecord[] = [];
  private nextId = 0;

  constructor(private readonly size: number) {}

  add(record: LogRecord): void {
    this.records.push({ ...record, id: this.nextId++ });
    if (this.records.length > this.size) this.records.shift();
  }

  /** Removes and returns all records. */
  drain(): LogRecord[] {
    return this.records.splice(0);
  }

  read({ minTimestamp, maxTimestamp, offset, count, ascending }: ReportingQuery): LogRecord[] {
    const isWithin = ({ timestamp }: LogRecord) =>
      (!minTimestamp || timestamp / 1000 >= minTimestamp) &&
      (!maxTimestamp || timestamp / 1000 <= maxTimestamp);
    const direction = ascending ? 1 : -1;
    return this.records
      .filter(isWithin)
      .sort((a, b) => direction * (a.timestamp - b.timestamp) || (a.id as number) - (b.id as number))
      .slice(offset, count ? offset + count : undefined);
  }

  search(errorCodes: readonly string[]): LogRecord[] {
    return this.records.filter(({ errorCode }) => errorCodes.includes(errorCode));
  }

  delete(ids: readonly number[]): number {
    const kept = this.records.filter(({ id }) => !ids.includes(id as number));
    const deleted = this.records.length - kept.length;
    this.records = kept;
    return deleted;
  }
}
