/*
 * Checks that stored answers survive a round trip through JSON, and that text of any other shape
 * gives undefined instead of an error.
 */
import { expect, test } from 'vitest';
import { findCachedAnswer, parseStartupCache } from './startupCache';

test('stored answers in the format of another version are ignored', () => {
  const query = { name: 'app', mode: 0, statements: ['SELECT 1'], executions: [[0] as [number]] };
  const answer = [{ idx: 0, type: 'success' as const, rows: [{ one: 1 }] }];
  const kept = { name: 'app', isComplete: true, answers: [[query, answer]] };
  expect(findCachedAnswer(parseStartupCache(JSON.stringify(kept)), query)).toEqual(answer);
  const others = [
    {},
    [],
    null,
    { ...kept, answers: { a: 1 } },
    { ...kept, answers: [query] },
    { answers: [] },
  ];
  // The first two texts already fail in `JSON.parse`. Null and the `answers` object throw later,
  // inside the same try block.
  const texts = ['', '{"name":', ...others.map((other) => JSON.stringify(other))];
  expect(texts.map(parseStartupCache)).toEqual(texts.map(() => undefined));
});
