/*
 * Checks that answers are found again after a round trip through JSON, and that malformed texts
 * give undefined instead of an exception.
 */
import { expect, test } from 'vitest';
import { findAnswer, readKeptAnswers } from './keptAnswers';

test('stored answers in the format of another version are ignored', () => {
  const question = { name: 'app', mode: 0, statements: ['SELECT 1'], executions: [[0] as [number]] };
  const answer = [{ idx: 0, type: 'success' as const, rows: [{ one: 1 }] }];
  const kept = { name: 'app', isComplete: true, answers: [[question, answer]] };
  expect(findAnswer(readKeptAnswers(JSON.stringify(kept)), question)).toEqual(answer);
  // `null` throws when its name is read, which is caught. The last entry has no wrong answers, so
  // only its missing name rules it out.
  const others = [
    {},
    [],
    null,
    { ...kept, answers: { a: 1 } },
    { ...kept, answers: [question] },
    { answers: [] },
  ];
  const texts = ['', '{"name":', ...others.map((other) => JSON.stringify(other))];
  expect(texts.map(readKeptAnswers)).toEqual(texts.map(() => undefined));
});
