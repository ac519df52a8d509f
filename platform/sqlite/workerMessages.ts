import type { KeptAnswers } from './keptAnswers';
import type { CallDatabase } from './operations';

/** From the page to the worker of the databases. The worker answers in the order of the questions. */
export interface Question {
  id: number;
  call: Parameters<CallDatabase>;
}

export interface Answer {
  id: number;
  result?: unknown;
  error?: CallFailure;
}

export interface CallFailure {
  message: string;
  /** The network has not brought the engine. Nothing was asked of the databases yet. */
  isMissing?: boolean;
}

/** What the worker says unasked, once and before any answer. */
export interface Offer {
  kept: KeptAnswers;
}
