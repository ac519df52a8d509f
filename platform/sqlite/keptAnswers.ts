import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';

/** The queries of a start to a database, with their answers. */
export interface KeptAnswers {
  name: string;
  /** Whether these are all queries of the start, so that it does not need the database engine. */
  isComplete: boolean;
  answers: (readonly [question: ExecuteRequest, answer: ResultEntry[]])[];
}

export function findAnswer(kept: KeptAnswers | undefined, question: unknown): ResultEntry[] | undefined {
  const text = JSON.stringify(question);
  return kept?.answers.find(([known]) => JSON.stringify(known) === text)?.[1];
}

/**
 * Parses stored answers. Returns undefined if the text is incomplete, or in the format of another version of the app.
 */
export function readKeptAnswers(text: string): KeptAnswers | undefined {
  try {
    const kept: KeptAnswers = JSON.parse(text);
    const isAnswer = (pair: unknown) => Array.isArray(pair) && pair[0] && Array.isArray(pair[1]);
    return typeof kept.name === 'string' && kept.answers.every(isAnswer) ? kept : undefined;
  } catch {
    return undefined;
  }
}
