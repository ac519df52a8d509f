/*
 * Tests the log from the filter to the store: which records pass, how they are converted, when
 * they are written in batches, and what is kept in memory without a store. `createLog` returns an
 * initialized log, with a store or without. `createStore` keeps each write pending until the test
 * ends it or lets it fail. Time is faked, so delays and timestamps are exact.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReportingPlugin } from '../../platform/plugins';
import { mox } from '../contracts/mox';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { PlatformError } from './error';
import type { LogRecord } from './logRecord';
import { Reporting, ReportingLevel } from './reporting';

const { VERBOSE, BELOW_NORMAL, NORMAL, IMPORTANT, CRITICAL } = ReportingLevel;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2024, 0, 1, 10) });
});

// The spies sit on shared objects such as the settings in the container, so a leftover one would
// change the next tests.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A log store whose writes end when the test ends them. */
function createStore() {
  const writes: { records: LogRecord[]; end: () => void; fail: () => void }[] = [];
  const configure = vi.fn(async () => {});
  const store = {
    configure,
    getLibVersion: async () => '3.1',
    // Each call adds one entry to `writes`, so its length tells how many batches were handed over.
    insertReports: (records: LogRecord[]) =>
      new Promise<void>((end, fail) => {
        writes.push({ records, end, fail: () => fail('disk full') });
      }),
  } as unknown as ReportingPlugin;
  return { store, writes, configure };
}

function createLog(store?: ReportingPlugin): Reporting {
  const log = new Reporting();
  log.initialize(store);
  return log;
}

/**
 * Uses a level and a tag that pass the default filter, so `count` is also the number of records
 * kept.
 */
const write = (log: Reporting, count: number) => {
  for (let i = 0; i < count; i++) log.report(NORMAL, 'software', 'device/test', 'write', `line ${i}`);
};

const texts = async (log: Reporting, ...query: Parameters<Reporting['getReportEntries']>) =>
  (await log.getReportEntries(...query)).map(({ text }) => text);

// One sufficient tag is enough. Without tags only a critical record passes. "constructor" is the
// name of a property that plain objects inherit, and it must not count as a level in the filter.
test.each([
  [CRITICAL, 'headset', true],
  [IMPORTANT, ['headset', 'application'], true],
  [VERBOSE, 'scanner', true],
  [BELOW_NORMAL, 'geo', false],
  [IMPORTANT, undefined, false],
  [IMPORTANT, 'constructor', false],
])('the default filter writes level %s with the tags %j: %s', (level, tags, passes) => {
  expect(createLog().checkFilter(level, tags)).toBe(passes);
});

test('without a filter every record is written, with an empty one only the critical ones', () => {
  // The log reads its settings in `initialize`, so the spy must be in place before `createLog`.
  // null means no filter, while an empty object has no level for any tag and lets only critical
  // records through.
  const filter = vi.spyOn(Container.get(MdSettings), 'getSettings').mockReturnValue(null as never);
  expect(createLog().checkFilter(VERBOSE, 'headset')).toBe(true);
  filter.mockReturnValue({} as never);
  expect(createLog().checkFilter(IMPORTANT, 'software')).toBe(false);
});

test('a record keeps single tags and pairs as lists, and an error with its message', async () => {
  const log = createLog();
  log.report(
    NORMAL,
    'software',
    'device/nfc',
    'read',
    'read failed',
    ['error', new TypeError('No tag')],
    'X',
  );
  // With nothing but a level, the other fields become empty texts and empty lists, not undefined.
  log.report(CRITICAL);
  const [failed, empty] = await log.getReportEntries();
  expect(failed).toMatchObject({
    timestamp: Date.now(),
    level: 4,
    tags: '["software"]',
    module: 'device/nfc',
    function: 'read',
    text: 'read failed',
    errorCode: 'X',
  });
  // The single pair was wrapped into a list. Plain `JSON.stringify` would turn the error into an
  // empty object, because its message is not enumerable.
  expect(JSON.parse(failed.values)).toEqual([
    ['error', expect.objectContaining({ name: 'TypeError', message: 'No tag' })],
  ]);
  expect(empty).toMatchObject({
    tags: '[]',
    module: '',
    function: '',
    text: '',
    errorCode: '',
    values: '[]',
  });
});

test('a value that cannot be converted to JSON does not disturb the caller', async () => {
  const log = createLog();
  const circular: { self?: object } = {};
  // `JSON.stringify` throws on a circular object. `report` catches this and drops the record.
  circular.self = circular;
  log.report(CRITICAL, 'software', 'device/test', 'write', 'circular', ['value', circular]);
  expect(await texts(log)).toEqual([]);
});

test('a burst of records becomes one write a second after the last, a larger one is written at once', () => {
  const { store, writes } = createStore();
  const log = createLog(store);
  write(log, 250);
  vi.advanceTimersByTime(999);
  // Restarts the delay: the second 250 records come at 999 ms, so the write is due at 1999 ms, not
  // at 1000. Together they are 500, which does not yet exceed the buffer.
  write(log, 250);
  vi.advanceTimersByTime(999);
  expect(writes).toHaveLength(0);
  vi.advanceTimersByTime(1);
  expect(writes.map(({ records }) => records.length)).toEqual([500]);

  // Ends the first write, so that the next batch does not have to wait for it. Advancing by 0 lets
  // the promise callbacks run.
  writes[0].end();
  return vi.advanceTimersByTimeAsync(0).then(() => {
    // One record above the buffer size of 500, so the batch goes out without the delay.
    write(log, 501);
    expect(writes.map(({ records }) => records.length)).toEqual([500, 501]);
  });
});

test('records wait for the running write, unless they are too many or somebody flushes', async () => {
  const { store, writes } = createStore();
  const log = createLog(store);
  write(log, 1);
  log.flushBuffer();
  write(log, 2);
  // Far longer than the delay of a second, yet the two records wait, because the first write has
  // not ended.
  await vi.advanceTimersByTimeAsync(5000);
  expect(writes).toHaveLength(1);
  writes[0].fail();
  await vi.advanceTimersByTimeAsync(0);
  // A failed write also releases the waiting records. Its own record is not written again, or
  // there would be three.
  expect(writes[1].records).toHaveLength(2);

  // The second write is still running. 2500 records wait for it, and one more makes the log write
  // all 2501 in parallel.
  write(log, 2500);
  expect(writes).toHaveLength(2);
  write(log, 1);
  expect(writes[2].records).toHaveLength(2501);
  write(log, 3);
  // A flush does not wait for running writes, even for only three records.
  log.flushBuffer();
  expect(writes[3].records).toHaveLength(3);
});

test('records from before the log store was ready are written with the next batch', () => {
  const { store, writes } = createStore();
  const log = new Reporting();
  // Before `initialize` the filter is empty, so this record is dropped and only the critical one
  // is kept in memory.
  log.report(NORMAL, 'software', 'main', 'start', 'dropped');
  log.report(CRITICAL, 'software', 'main', 'start', 'early');
  log.initialize(store);
  log.report(NORMAL, 'software', 'main', 'start', 'late');
  log.flushBuffer();
  // `initialize` moves the records from memory to the writer, ahead of later ones.
  expect(writes[0].records.map(({ text }) => text)).toEqual(['early', 'late']);
});

test('without a store the last 500 records can be read, searched and deleted', async () => {
  const log = createLog();
  write(log, 499);
  vi.advanceTimersByTime(500);
  log.report(CRITICAL, 'software', 'device/test', 'write', 'trigger', undefined, 'MOXOBSERVER');
  write(log, 1);

  // Newest first goes by timestamp. The last two records share one, 500 ms after the others, and
  // records of the same time keep the order in which they were added.
  expect(await texts(log, 0, 0, 0, 3, false)).toEqual(['trigger', 'line 0', 'line 1']);
  expect(await texts(log, 0, 0, 1, 2, true)).toEqual(['line 2', 'line 3']);
  const tenOClock = Date.UTC(2024, 0, 1, 10) / 1000;
  // The latest time is 10:00:00.000 exactly, which leaves out the two records at 500 ms. The other
  // 498 are skipped by the offset. Without a latest time, the same offset leaves those two.
  expect(await texts(log, tenOClock, tenOClock, 498)).toEqual([]);
  expect(await texts(log, tenOClock, 0, 498)).toEqual(['trigger', 'line 0']);

  expect(await log.searchReportEntries([])).toEqual([]);
  const [found] = await log.searchReportEntries(['MOXOBSERVER']);
  // The ids count from 0 and do not shift when old records fall out: the trigger came after 499
  // lines.
  expect(found.id).toBe(499);
  // Record 0 has already fallen out, so only one of the two is deleted.
  expect(await log.deleteReportEntries([499, 0])).toBe(1);
  expect(await log.getReportEntries()).toHaveLength(499);
  await expect(log.export('file:///data/log')).rejects.toEqual(new PlatformError('Plugin not available'));
});

test('the log store gets its limits after every change of the settings', () => {
  const { store, configure } = createStore();
  const log = createLog(store);
  // `initialize` alone does not configure the store; a change of the settings does.
  expect(configure).not.toHaveBeenCalled();
  log.onSettingsChanged();
  // The settings are in days and MiB, the store takes seconds and bytes: 14 days are 14 * 86400 =
  // 1209600 seconds, and 128 MiB are 134217728 bytes.
  expect(configure).toHaveBeenCalledWith({
    maxReportTime: 1209600,
    maxStatTime: 1209600,
    maxFileSize: 134217728,
  });
});

test('on the console a record is one line on the channel of its level', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const log = createLog();
  const values = [
    ['name', 'A'],
    ['count', 2],
  ] as const;
  const lost = () => log.report(IMPORTANT, ['geo', 'software'], 'model/geo', 'watch', 'lost', values, 'X');
  lost();
  expect(warn).not.toHaveBeenCalled();
  // The switch is read for each record, so it works on a log that is already running. It is shared
  // by the whole app and must be turned off again.
  mox.reportToConsole = true;
  lost();
  mox.reportToConsole = false;
  expect(warn.mock.calls).toEqual([
    [
      'TRACE: tags: geo,software; source: model/geo, watch; message: "lost"; errorCode: X; values: name:A,count:2',
    ],
  ]);
});
