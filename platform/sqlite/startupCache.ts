import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';

/** The queries of a start to a database, with their answers. */
export interface StartupCache {
  name: string;
  /** Whether these are all queries of the start, so that the next start does not need the database engine. */
  isComplete: boolean;
  answers: (readonly [query: ExecuteRequest, answer: ResultEntry[]])[];
}

export function findCachedAnswer(kept: StartupCache | undefined, query: unknown): ResultEntry[] | undefined {
  const text = JSON.stringify(query);
  return kept?.answers.find(([known]) => JSON.stringify(known) === text)?.[1];
}

/**
 * Parses stored answers. Returns undefined if the text is incomplete, or in the format of another version of the app.
 */
export function parseStartupCache(text: string): StartupCache | undefined {
  try {
    const kept: StartupCache = JSON.parse(text);
    const isAnswer = (pair: unknown) => Array.isArray(pair) && pair[0] && Array.isArray(pair[1]);
    return typeof kept.name === 'string' && kept.answers.every(isAnswer) ? kept : undefined;
  } catch {
    return undefined;
  }
}
