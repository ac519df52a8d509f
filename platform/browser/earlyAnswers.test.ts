import { beforeEach, expect, test, vi } from 'vitest';
import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import type { CallDatabase } from '../sqlite/operations';
import { answerEarly } from './earlyAnswers';

const question: ExecuteRequest = { name: 'app', mode: 0, statements: ['SELECT a FROM t'], executions: [[0]] };
const answerOf = (a: number): ResultEntry[] => [{ idx: 0, type: 'success', rows: [{ a }] }];
const kept = { name: 'app', isComplete: true, answers: [[question, answerOf(1)] as const] };

/** What has reached the database. */
let calls: string[];
let stored: number;
let isBroken: boolean;
const startAnew = vi.fn();

const callDatabase: CallDatabase = async (_plugin, operation) => {
  calls.push(operation);
  if (isBroken) throw { message: 'database disk image is malformed' };
  return operation === 'execute' ? answerOf(stored) : {};
};

beforeEach(() => {
  calls = [];
  stored = 1;
  isBroken = false;
  startAnew.mockClear();
});

const start = async () => {
  const call = answerEarly(callDatabase, () => kept, startAnew);
  await call('SQLite', 'open', { name: 'app' });
  const answer = await call('SQLite', 'execute', { ...question });
  return { call, answer };
};

test('the first page has its answers before the database is asked, which confirms them before it hears more', async () => {
  const { call, answer } = await start();
  expect(answer).toEqual(answerOf(1));
  expect(calls).toEqual([]);
  // The app may change what it got.
  (answer as unknown as ResultEntry[])[0]!.rows!.length = 0;
  await call('SQLite', 'export', { name: 'app' });
  expect(calls).toEqual(['open', 'execute', 'export']);
  await call('SQLite', 'execute', { ...question });
  expect(calls, 'later questions go to the database').toHaveLength(4);
  expect(startAnew).not.toHaveBeenCalled();
});

test.each([
  ['has changed', () => (stored = 2)],
  ['cannot be opened', () => (isBroken = true)],
])('nothing is written after a start with answers of a database that %s', async (_text, spoil) => {
  const { call } = await start();
  spoil();
  const write = vi.fn();
  call('SQLite', 'execute', { ...question, statements: ['DELETE FROM t'] }).then(write, write);
  await vi.waitFor(() => expect(startAnew).toHaveBeenCalledOnce());
  expect(write).not.toHaveBeenCalled();
  expect(calls).toEqual(['open', 'execute']);
});
