/*
 * Runs answerFromCache against a scripted database whose answers, failures and network the tests
 * switch through shared variables while a start is under way. Each test first lets `start` open
 * the database and run one query from stored answers, then makes a call without a stored answer,
 * which forces the confirmation. The recorded operations and the two reload mocks show whether
 * that call got through, had to wait or was held back for good.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mox } from '../../src/contracts/mox';
import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import { START_TIMEOUT } from '../../src/device/sqlite/timeouts';
import type { CallDatabase } from '../sqlite/operations';
import { answerFromCache } from './answerFromCache';

const query: ExecuteRequest = { name: 'app', mode: 0, statements: ['SELECT a FROM t'], executions: [[0]] };
const answerOf = (a: number): ResultEntry[] => [{ idx: 0, type: 'success', rows: [{ a }] }];

/** The operations that the database has been asked to run. */
let calls: string[];
/**
 * The kept answer holds 1, so any other value makes the comparison of the answers fail.
 */
let stored: number;
let isBroken: boolean;
/** How the network reacts when the database engine is loaded. */
let network: 'brings it' | 'refuses it' | 'is silent';
const reloadPage = vi.fn();
const reloadEngine = vi.fn();

/**
 * A failure with `isMissing` leads to a pause and another attempt. The failure without it counts
 * as a wrong answer and reloads the page.
 */
const callDatabase: CallDatabase = async (_plugin, operation) => {
  calls.push(operation);
  if (network === 'refuses it') throw { message: 'Failed to fetch', isMissing: true };
  // The call stays pending, and goes on by itself if the network returns before `waitUntil` gives
  // up.
  if (network === 'is silent') await vi.waitUntil(() => network === 'brings it');
  if (isBroken) throw { message: 'database disk image is malformed' };
  return operation === 'execute' ? answerOf(stored) : {};
};

beforeEach(() => {
  calls = [];
  stored = 1;
  isBroken = false;
  network = 'brings it';
  reloadPage.mockClear();
  reloadEngine.mockClear();
});
afterEach(() => {
  // `mox` is shared by the tests, so a notice left here would also be called by later ones.
  delete mox.showSlowStart;
  vi.useRealTimers();
});

/**
 * Neither call reaches `callDatabase`, because the confirmation only begins with the first call
 * that has no stored answer.
 */
const start = async () => {
  const kept = { name: 'app', isComplete: true, answers: [[query, answerOf(1)] as const] };
  const call = answerFromCache(callDatabase, () => kept, reloadPage, reloadEngine);
  await call('SQLite', 'open', { name: 'app' });
  const answer = await call('SQLite', 'execute', { ...query });
  return { call, answer };
};

test('a start gets stored answers, and the database has to confirm them before it gets other calls', async () => {
  const { call, answer } = await start();
  expect(answer).toEqual(answerOf(1));
  expect(calls).toEqual([]);
  // The app may change the answers that it gets.
  (answer as unknown as ResultEntry[])[0]!.rows!.length = 0;
  await call('SQLite', 'export', { name: 'app' });
  expect(calls).toEqual(['open', 'execute', 'export']);
  await call('SQLite', 'execute', { ...query });
  // The same query is no longer answered from the cache once the confirmation has begun. The count
  // also relies on `mox.hasStarted` being unset, since `endStart` would be recorded too.
  expect(calls, 'later queries go to the database').toHaveLength(4);
  expect(reloadPage).not.toHaveBeenCalled();
});

test.each([
  ['has changed', () => (stored = 2)],
  ['cannot be opened', () => (isBroken = true)],
])('after a start with stored answers, nothing is written to a database that %s', async (_text, spoil) => {
  const { call } = await start();
  spoil();
  const write = vi.fn();
  // This promise never settles after the page reload is requested, so it cannot be awaited. One
  // mock takes both outcomes and would reveal either.
  call('SQLite', 'execute', { ...query, statements: ['DELETE FROM t'] }).then(write, write);
  await vi.waitFor(() => expect(reloadPage).toHaveBeenCalledOnce());
  expect(write).not.toHaveBeenCalled();
  expect(calls).toEqual(['open', 'execute']);
});

test('if the database engine cannot be loaded, the page stays and tries it again until it succeeds', async () => {
  vi.useFakeTimers();
  const { call } = await start();
  network = 'refuses it';
  const answer = call('SQLite', 'execute', { ...query, statements: ['SELECT b FROM t'] });
  // Attempts fail at 0, 5000 and 10,000 ms, with a reload of the engine before the second and the
  // third. The next one follows at 15,000 ms, within the 5000 ms added below.
  await vi.advanceTimersByTimeAsync(11_000);
  expect(reloadEngine).toHaveBeenCalledTimes(2);
  network = 'brings it';
  await vi.advanceTimersByTimeAsync(5000);
  expect(await answer).toEqual(answerOf(1));
  expect(reloadPage).not.toHaveBeenCalled();
});

test('if loading the database engine takes too long, the driver gets a notice and can try again, even twice', async () => {
  vi.useFakeTimers();
  const hide = vi.fn();
  const showSlowStart = vi.fn((_tryAgain: () => void) => hide);
  Object.assign(mox, { showSlowStart });
  const { call } = await start();
  network = 'is silent';
  const answer = call('SQLite', 'execute', { ...query, statements: ['SELECT b FROM t'] });
  for (let tries = 1; tries <= 2; tries++) {
    await vi.advanceTimersByTimeAsync(START_TIMEOUT);
    expect(showSlowStart).toHaveBeenCalledTimes(tries);
    // Calls the function that the latest notice received for trying again, which also starts the
    // wait for the next notice.
    showSlowStart.mock.lastCall![0]();
    expect(reloadEngine).toHaveBeenCalledTimes(tries);
  }
  await vi.advanceTimersByTimeAsync(START_TIMEOUT);
  network = 'brings it';
  await vi.advanceTimersByTimeAsync(1000);
  expect(await answer).toEqual(answerOf(1));
  // Trying again replaces the function that hides the earlier notice without calling it, so only
  // the third notice is hidden through the mock.
  expect(hide).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(2 * START_TIMEOUT);
  expect(showSlowStart).toHaveBeenCalledTimes(3);
  expect(reloadPage).not.toHaveBeenCalled();
});
