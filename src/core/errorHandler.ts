import { Service } from './dependencyInjection';
import { PlatformError, SQLError, WebServiceError } from './errors';
import { TypedEventEmitter } from './events';

export type DetectionSource = 'error' | 'onerror' | 'unhandledrejection';

/**
 * Records by error object. Each error has only one record, so that it is reported once even if it is passed in several
 * times.
 */
const records = new WeakMap<object, MOXError>();

/** The members in which different browsers store the place of an error. */
interface ErrorLike {
  name?: string;
  message?: string;
  stack?: string;
  fileName?: string;
  sourceURL?: string;
  lineNumber?: number;
  line?: number;
  columnNumber?: number;
  column?: number;
}

/** The record of an error. */
export class MOXError {
  detectionSource: DetectionSource = 'error';
  description = '';
  message = '';
  stack = '';
  sourcefile = '';
  lineno = 0;
  colno = 0;
  error?: unknown;
  reported = false;

  static fromError(error: object, source: DetectionSource = 'error'): MOXError {
    const known = records.get(error);
    if (known) return known;
    const from = error as ErrorLike;
    const record = Object.assign(new MOXError(), {
      detectionSource: source,
      description: from.name ?? '',
      message: from.message ?? '',
      stack: from.stack ?? '',
      sourcefile: from.fileName ?? from.sourceURL ?? '',
      lineno: from.lineNumber ?? from.line ?? 0,
      colno: from.columnNumber ?? from.column ?? 0,
      error,
    });
    records.set(error, record);
    return record;
  }

  /** Returns the record of an error that the web view has caught, possibly without an error object. */
  static fromGlobalError(
    message?: unknown,
    sourcefile?: string,
    lineno?: number,
    colno?: number,
    error?: Error | null,
  ): MOXError {
    const known = error ? records.get(error) : undefined;
    if (known) return known;
    const record = Object.assign(new MOXError(), {
      detectionSource: 'onerror',
      message: error?.message || (message == null ? '' : String(message)),
      stack: error?.stack ?? '',
      sourcefile: sourcefile ?? '',
      lineno: lineno ?? 0,
      colno: colno ?? 0,
      error: error ?? undefined,
    });
    if (error) records.set(error, record);
    return record;
  }

  /** Whether the failure is expected. Such failures are handled where they occur. */
  isExpected(): boolean {
    return this.error instanceof WebServiceError || this.error instanceof PlatformError;
  }

  /** Whether the error handler does not report the error. The repository reports its own errors. */
  isIgnored(): boolean {
    return this.isExpected() || this.error instanceof SQLError;
  }
}

/** Collects the unexpected errors of the whole application and passes each on once. */
@Service()
export class ErrorHandler {
  private readonly onErrorEmitter = new TypedEventEmitter<MOXError>();
  readonly onError = this.onErrorEmitter.event;
  private errorCount = 0;

  notifyError(error?: MOXError | object | null): void {
    if (!error) return;
    const record = error instanceof MOXError ? error : MOXError.fromError(error);
    if (record.isIgnored() || record.reported) return;
    record.reported = true;
    console.error('ERROR: ', record);
    this.errorCount++;
    this.onErrorEmitter.emit(record);
  }

  getErrorCount(): number {
    return this.errorCount;
  }
}
