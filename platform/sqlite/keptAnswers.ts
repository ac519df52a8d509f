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
