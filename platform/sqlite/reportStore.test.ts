/*
 * Checks the log store through its plugin interface, with limits, queries and deletions running
 * against SQLite. Most tests share a store that is created anew for each of them, and they express
 * times as seconds after a fixed moment. The test of a broken log builds its own operations
 * instead, on a storage that refuses to open until something is removed.
 */
import { rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CORRUPTION_MESSAGE, IO_ERROR_MESSAGE } from '../../src/device/sqlite/errors';
import type { ReportingPlugin } from '../plugins';
import { createLogStore } from '../testing/sqlite';
import { loadSQLite } from './loadSQLite';
import { createMemoryStorage } from './memoryStorage';
import { createOperations } from './operations';

/**
 * Months count from 0, so 4 is May.
 */
const NOON = Date.UTC(2024, 4, 6, 12);
/**
 * Limits of 0 are ignored, so a test can spread these and set just the one it needs.
 */
const noLimits = { maxReportTime: 0, maxStatTime: 0, maxFileSize: 0 };

const record = (seconds: number, others: object = {}) => ({
  timestamp: NOON + seconds * 1000,
  level: 4,
  tags: '["application"]',
  module: 'model/model',
  function: 'start',
  text: `after ${seconds} s`,
  errorCode: '',
  values: '[["count",1]]',
  ...others,
});

let store: ReportingPlugin;
beforeEach(() => {
  store = createLogStore();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * A `maxTimestamp` or `count` of 0 means no limit, so without arguments this returns all reports,
 * oldest first.
 */
const read = async (query: object = {}) =>
  (
    await store.getReportEntries({
      minTimestamp: 0,
      maxTimestamp: 0,
      offset: 0,
      count: 0,
      ascending: true,
      ...query,
    })
  ).map(({ timestamp }) => (timestamp - NOON) / 1000);

test('entries are returned with new ids, which are never used again', async () => {
  // The given id 77 is dropped, because an insert binds only the fields of the table.
  await store.insertReports([record(0, { id: 77 }), record(1)]);
  const entries = await store.searchReportEntries(['']);
  expect(entries).toEqual([
    { ...record(0), id: 1 },
    { ...record(1), id: 2 },
  ]);
  expect(await store.deleteReportEntries([2, 99])).toBe(1);
  // Id 2 was the highest one. Without AUTOINCREMENT, SQLite would give it out again here.
  await store.insertReports([record(2)]);
  expect(await store.searchReportEntries([''])).toMatchObject([{ id: 1 }, { id: 3 }]);

  const statistics = { reason: 'periodic', timestamp: NOON, data: '{}' };
  await store.insertStats([statistics]);
  const query = { minTimestamp: 0, maxTimestamp: 0, offset: 0, count: 0, ascending: true };
  // Statistics have their own table, so their ids start at 1 again.
  expect(await store.getStatEntries(query)).toEqual([{ ...statistics, id: 1 }]);
  expect(await store.deleteStatEntries([1])).toBe(1);
});

test.each([
  [{}, [0, 0.5, 1, 2]],
  [{ ascending: false }, [2, 1, 0.5, 0]],
  [{ count: 2, ascending: false }, [2, 1]],
  [{ offset: 1, count: 2 }, [0.5, 1]],
  [{ offset: 3 }, [2]],
  [{ minTimestamp: NOON / 1000 + 1 }, [1, 2]],
  [{ maxTimestamp: NOON / 1000 }, [0]],
])('the query %o returns the matching entries in their order', async (query, expected) => {
  // The insertion order differs from the time order, so sorting by id alone would fail. Queries
  // give seconds and entries milliseconds: a minimum of NOON / 1000 + 1 excludes 0.5 but includes
  // 1.
  await store.insertReports([1, 0, 2, 0.5].map((seconds) => record(seconds)));
  expect(await read(query)).toEqual(expected);
});

test('entries are found by their error codes', async () => {
  await store.insertReports([record(0), record(1, { errorCode: 'A' }), record(2, { errorCode: 'B' })]);
  expect(await store.searchReportEntries(['A', 'C'])).toMatchObject([{ errorCode: 'A' }]);
  expect(await store.searchReportEntries([])).toEqual([]);
});

test.each([CORRUPTION_MESSAGE, IO_ERROR_MESSAGE])(
  'a log that cannot be opened any more is replaced by an empty one: %s',
  async (message) => {
    const library = await loadSQLite();
    const storage = createMemoryStorage(library);
    let isBroken = true;
    const { Reporting } = createOperations(library, {
      ...storage,
      // Opening works only after `remove`, so the insert below succeeds only if the log is deleted
      // and opened a second time.
      open(name) {
        if (isBroken) throw new Error(message);
        return storage.open(name);
      },
      remove() {
        isBroken = false;
      },
    });
    Reporting.insertReports({ entries: [record(0)] });
    expect(Reporting.searchReportEntries({ errorCodes: [''] }).entries).toHaveLength(1);
  },
);

test('entries that are too old are deleted', async () => {
  vi.useFakeTimers({ now: NOON + 10_000, toFake: ['Date'] });
  await store.insertReports([0, 5, 9].map((seconds) => record(seconds)));
  // The clock is at 10 s, so everything before 10 - 6 = 4 s goes.
  await store.configure({ ...noLimits, maxReportTime: 6 });
  expect(await read()).toEqual([5, 9]);
  // The limit stays in force: the next insert moves the border to 12 - 6 = 6 s, which removes 5.
  vi.setSystemTime(NOON + 12_000);
  await store.insertReports([record(12)]);
  expect(await read()).toEqual([9, 12]);
});

test('the oldest entries are deleted if the store gets too large, and a new limit makes the file smaller', async () => {
  const text = 'x'.repeat(10_000);
  const size = async () => ((await store.getSize()) as { size: number }).size;
  const fill = () => store.insertReports(Array.from({ length: 200 }, (_, i) => record(i, { text })));
  await fill();
  expect(await size()).toBeGreaterThan(2_000_000);
  // Deletion goes in tenths, 20 of the 200 entries first. It only frees pages; the exported file
  // shrinks because `configure` also runs VACUUM.
  await store.configure({ ...noLimits, maxFileSize: 1_000_000 });
  const file = join(tmpdir(), `log-${process.pid}.db`);
  await store.export({ uri: pathToFileURL(file).href });
  expect(statSync(file).size).toBeLessThan(1_000_000);
  rmSync(file);
  await fill();
  expect(await size()).toBeLessThan(1_000_000);
  expect((await read()).pop()).toBe(199);
  // NaN > 0 is false, so this lifts the limit and the store can grow again.
  await store.configure({ ...noLimits, maxFileSize: Number.NaN });
  await fill();
  expect(await size()).toBeGreaterThan(2_000_000);
});
