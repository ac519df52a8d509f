import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';

/** What a start asks a database, and what that answers. */
export interface KeptAnswers {
  name: string;
  /** The start had all that it read from here. */
  isComplete: boolean;
  answers: (readonly [question: ExecuteRequest, answer: ResultEntry[]])[];
}

export function findAnswer(kept: KeptAnswers | undefined, question: unknown): ResultEntry[] | undefined {
  const text = JSON.stringify(question);
  return kept?.answers.find(([known]) => JSON.stringify(known) === text)?.[1];
}

/** Nothing for a text that was cut short, or that another version of the app has written in another form. */
export function readKeptAnswers(text: string): KeptAnswers | undefined {
  try {
    const kept: KeptAnswers = JSON.parse(text);
    const isAnswer = (pair: unknown) => Array.isArray(pair) && pair[0] && Array.isArray(pair[1]);
    return typeof kept.name === 'string' && kept.answers.every(isAnswer) ? kept : undefined;
  } catch {
    return undefined;
  }
}
