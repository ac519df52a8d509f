/*
 * Runs `answerEarly` against a fake database whose content, health and network can change in the
 * middle of a test. Each test first calls `start`, which is served from the kept answers, and then
 * makes a call that these cannot answer, so that the open and the query are replayed before it.
 * `calls` and the two mocks then show what was sent, and whether the page or only the engine would
 * be loaded again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mox } from '../../src/contracts/mox';
import { LONGEST_START } from '../../src/device/sqlite/patience';
import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import type { CallDatabase } from '../sqlite/operations';
import { answerEarly } from './earlyAnswers';

const question: ExecuteRequest = { name: 'app', mode: 0, statements: ['SELECT a FROM t'], executions: [[0]] };
const answerOf = (a: number): ResultEntry[] => [{ idx: 0, type: 'success', rows: [{ a }] }];

/** What has reached the database. */
let calls: string[];
/**
 * The value that the fake database returns now. The kept answer holds 1, so a 2 makes the
 * comparison fail.
 */
let stored: number;
let isBroken: boolean;
/** What the network does when it is asked for the engine. */
let network: 'brings it' | 'refuses it' | 'is silent';
const startAnew = vi.fn();
const loadAnew = vi.fn();

const callDatabase: CallDatabase = async (_plugin, operation) => {
  // Recorded before any failure, so refused attempts are listed too.
  calls.push(operation);
  // `isMissing` separates an engine that did not load, which is tried again, from an error of the
  // database as below, which leads to `startAnew`.
  if (network === 'refuses it') throw { message: 'Failed to fetch', isMissing: true };
  if (network === 'is silent') await vi.waitUntil(() => network === 'brings it');
  if (isBroken) throw { message: 'database disk image is malformed' };
  return operation === 'execute' ? answerOf(stored) : {};
};

beforeEach(() => {
  calls = [];
  stored = 1;
  isBroken = false;
  network = 'brings it';
  startAnew.mockClear();
  loadAnew.mockClear();
});
afterEach(() => {
  // `mox` outlives a single test, so the notice would otherwise stay for the next one.
  delete mox.showSlowStart;
  vi.useRealTimers();
});

const start = async () => {
  const kept = { name: 'app', isComplete: true, answers: [[question, answerOf(1)] as const] };
  const call = answerEarly(callDatabase, () => kept, startAnew, loadAnew);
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
  // `write` is passed for both outcomes, because the call has to stay pending: neither a success
  // nor a failure may reach the app before the reload.
  call('SQLite', 'execute', { ...question, statements: ['DELETE FROM t'] }).then(write, write);
  await vi.waitFor(() => expect(startAnew).toHaveBeenCalledOnce());
  expect(write).not.toHaveBeenCalled();
  expect(calls).toEqual(['open', 'execute']);
});

test('the page stays when the network refuses the engine, which is asked for until it comes', async () => {
  vi.useFakeTimers();
  const { call } = await start();
  network = 'refuses it';
  const answer = call('SQLite', 'execute', { ...question, statements: ['SELECT b FROM t'] });
  // Refused at 0, 5000 and 10,000 ms. The engine is loaded again after each pause of 5000, so
  // twice by 11,000, and the attempt at 15,000 succeeds.
  await vi.advanceTimersByTimeAsync(11_000);
  expect(loadAnew).toHaveBeenCalledTimes(2);
  network = 'brings it';
  await vi.advanceTimersByTimeAsync(5000);
  expect(await answer).toEqual(answerOf(1));
  expect(startAnew).not.toHaveBeenCalled();
});

test('when the network falls silent the driver hears of it, and tries again as often as he likes', async () => {
  vi.useFakeTimers();
  const hide = vi.fn();
  const showSlowStart = vi.fn((_tryAgain: () => void) => hide);
  Object.assign(mox, { showSlowStart });
  const { call } = await start();
  network = 'is silent';
  const answer = call('SQLite', 'execute', { ...question, statements: ['SELECT b FROM t'] });
  for (let tries = 1; tries <= 2; tries++) {
    await vi.advanceTimersByTimeAsync(LONGEST_START);
    expect(showSlowStart).toHaveBeenCalledTimes(tries);
    showSlowStart.mock.lastCall![0]();
    expect(loadAnew).toHaveBeenCalledTimes(tries);
  }
  // Nobody reacts to the third notice, so it is still open when the engine arrives. The first two
  // were each replaced by a new wait when their callback ran, which is why `hide` is called only
  // once.
  await vi.advanceTimersByTimeAsync(LONGEST_START);
  network = 'brings it';
  await vi.advanceTimersByTimeAsync(1000);
  expect(await answer).toEqual(answerOf(1));
  expect(hide).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(2 * LONGEST_START);
  expect(showSlowStart).toHaveBeenCalledTimes(3);
  expect(startAnew).not.toHaveBeenCalled();
});
