import type { CallDatabase } from './operations';
import type { StartupCache } from './startupCache';

/** A call from the page to the worker of the databases. The worker answers in the order of the calls. */
export interface WorkerCall {
  id: number;
  call: Parameters<CallDatabase>;
}

export interface WorkerAnswer {
  id: number;
  result?: unknown;
  error?: CallFailure;
}

export interface CallFailure {
  message: string;
  /** Whether the database engine could not be loaded, so that the call was not run. */
  isMissing?: boolean;
}

/** The stored answers of the last run, which the worker sends once and before it answers any call. */
export interface CacheMessage {
  kept: StartupCache;
}
