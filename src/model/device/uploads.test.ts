// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { PlatformError } from '../../core/errors';
import type { LogRecord } from '../../device/logRecord';
import { startRepository } from '../repository/testing/startRepository';
import { modelWith } from '../testing/modelWith';

const MINUTE = 60_000;
/**
 * Months count from 0, so 2 is March. The time is a whole second, so nothing is lost when periods
 * are converted to seconds.
 */
const NOON = Date.UTC(2026, 2, 10, 12);

beforeEach(() => {
  vi.useFakeTimers({ now: NOON });
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers();
});

/** A model whose log store holds records of these times. */
function withLog(times: number[], interval = 0) {
  // The index serves as the id, which is how deleteReportEntries below finds the records.
  let log = times.map((timestamp, id) => ({ id, timestamp }) as LogRecord);
  const sent: number[][] = [];
  const model = modelWith({
    app: { type: 'VEHICLECHECK' },
    mdSettings: { getSettings: () => interval, addListener: () => undefined },
    registration: { getDeviceId: () => '4711' },
    webService: {
      sendReportEntries: async (_no: string, _time: unknown, records: LogRecord[]) =>
        sent.push(records.map(({ timestamp }) => timestamp)),
    },
    reporting: {
      report: () => undefined,
      searchReportEntries: async () => [],
      getReportEntries: async (
        start: number,
        end: number,
        offset: number,
        count: number,
        ascending: boolean,
      ) => {
        // The limits arrive in seconds while records have milliseconds. An end of 0 means that
        // there is no upper limit.
        const found = log.filter(
          ({ timestamp }) => timestamp >= start * 1000 && (!end || timestamp <= end * 1000),
        );
        // The filter has made a new array, so reversing it leaves the log in its order.
        return (ascending ? found : found.reverse()).slice(offset, offset + count);
      },
      deleteReportEntries: async (ids: number[]) => {
        // Records that were sent really disappear, so the next batch can start at offset 0 again.
        log = log.filter(({ id }) => !ids.includes(id!));
        return ids.length;
      },
    },
    onlineTasks: {
      // Runs the attempt at once and stores no task.
      tryUntilDone: (_category: unknown, _request: unknown, attempt: () => unknown) => attempt(),
    },
  });
  return { model, sent, countLeft: () => log.length };
}

test('a long log is sent in pieces, each record once', async () => {
  const times = Array.from({ length: 12_000 }, (_, index) => NOON + index);
  const { model, sent, countLeft } = withLog(times);
  // The second call waits for the first one, finds an empty log and sends nothing.
  await Promise.all([model.sendReportDB(), model.sendReportDB()]);
  // Two full batches of 5000 make the loop go on, and the 2000 left over end it.
  expect(sent.map(({ length }) => length)).toEqual([5000, 5000, 2000]);
  // Without a start time, the newest batch goes first, so the times must be sorted. Sorting them
  // as text works because they all have the same number of digits.
  expect(sent.flat().sort()).toEqual(times);
  expect(countLeft()).toBe(0);
});

test('the log is sent at its interval, even after the clock was set back', async () => {
  const { model, sent } = withLog([NOON], 10);
  model.uploads.sendLogWhenDue();
  await vi.advanceTimersByTimeAsync(0);
  vi.setSystemTime(NOON - 24 * 60 * MINUTE);
  // The first upload emptied the log, so this supplies a record for the next one.
  Object.assign(model.reporting, { getReportEntries: async () => [{ id: 1, timestamp: NOON }] });
  // After 9 minutes the interval of 10 is not over. After 2 more it is 11, so the second upload
  // follows, although the wall clock is a day behind.
  for (const minutes of [9, 2]) {
    expect(sent).toEqual([[NOON]]);
    await vi.advanceTimersByTimeAsync(minutes * MINUTE);
    model.uploads.sendLogWhenDue();
    await vi.advanceTimersByTimeAsync(0);
  }
  expect(sent).toHaveLength(2);
});

test('a serious error makes the device send its log from a minute before to a minute after it', async () => {
  // The outer two records lie one second beyond the minute on either side, and the next two lie
  // exactly on the limits, which belong to the period.
  const around = [-61_000, -60_000, 0, 60_000, 61_000].map((offset) => NOON + offset);
  const { model, sent } = withLog(around);
  model.uploads.sendLogWhenDue();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent, 'there is no serious error').toEqual([]);

  Object.assign(model.reporting, { searchReportEntries: async () => [{ timestamp: NOON }] });
  // No time has passed since the first check, so this call returns before it searches.
  model.uploads.sendLogWhenDue();
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent, 'errors are only searched once a minute').toEqual([]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  model.uploads.sendLogWhenDue();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent).toEqual([around.slice(1, 4)]);
});

test('while the log is refused, a longer period replaces those that it contains', async () => {
  vi.useRealTimers();
  const repository = await startRepository();
  const model = modelWith({
    repository,
    registration: { getDeviceId: () => '4711' },
    reporting: { report: () => undefined, getReportEntries: async () => [{ id: 1, timestamp: NOON }] },
    webService: { sendReportEntries: () => Promise.reject(new PlatformError('refused')) },
  });
  const toPeriod = ([from, to]: number[]) => ({
    startTime: new Date(from!).toISOString(),
    endTime: new Date(to!).toISOString(),
  });
  // A refused upload rejects, but its task stays in the repository, so the result shows which
  // requests are still waiting.
  const send = async (startTime?: string, endTime?: string) => {
    await expect(model.sendReportDB(startTime, endTime)).rejects.toThrow('refused');
    return (await repository.loadOnlineTasks()).map(({ parameters }) => parameters);
  };
  const [first, longer, later] = [
    [NOON, NOON + MINUTE],
    [NOON, NOON + 2 * MINUTE],
    [NOON + MINUTE, NOON + 3 * MINUTE],
  ].map(toPeriod) as ReturnType<typeof toPeriod>[];
  expect(await send(first!.startTime, first!.endTime)).toEqual([first]);
  expect(await send(longer!.startTime, longer!.endTime)).toEqual([longer]);
  // This period starts within the longer one but ends a minute after it. Neither contains the
  // other, so both stay.
  expect(await send(later!.startTime, later!.endTime)).toEqual([longer, later]);
  // Without times, the period has no limits and contains all the others, so a single task without
  // parameters is left.
  expect(await send()).toEqual([{}]);
});

test('the whole log is sent at the interval of the settings', async () => {
  const { model } = withLog([NOON], 60);
  // The rejection shows that a failed upload also waits for the next interval, because its time is
  // noted before sending.
  const sendReportDB = vi
    .spyOn(model.uploads, 'sendReportDB')
    .mockRejectedValue(new PlatformError('offline'));
  const search = vi.spyOn(model.reporting, 'searchReportEntries');
  for (let minute = 0; minute <= 62; minute++) {
    model.uploads.sendLogWhenDue();
    // The extra millisecond is needed because a check exactly one minute after the last is still
    // refused.
    await vi.advanceTimersByTimeAsync(MINUTE + 1);
  }
  // With 60,001 ms per round, the calls at minute 0 and minute 60 are due. Empty argument lists
  // mean the whole log.
  expect(sendReportDB.mock.calls).toEqual([[], []]);
  expect(search, 'a serious error waits for the whole log').not.toHaveBeenCalled();
});

test('copies of databases are deleted after a week', async () => {
  // The clock stands still, so 169 and 167 hours fall clearly on either side of the limit of 168.
  const hoursAgo = (hours: number) => moment().subtract(hours, 'hours').valueOf();
  const deleteFile = vi.fn(async () => undefined);
  const model = modelWith({
    file: {
      getDataUri: (name = '') => `data/${name}`,
      readDirectory: async () => [
        { name: 'old-application.db', mtime: hoursAgo(169) },
        { name: 'old-report.db', mtime: hoursAgo(169) },
        { name: 'new-application.db', mtime: hoursAgo(167) },
        { name: 'backup.json', mtime: hoursAgo(1000) },
      ],
      deleteFile,
    },
  });
  await model.deleteOldApplicationDBs();
  expect(deleteFile.mock.calls.flat()).toEqual(['data/old-application.db', 'data/old-report.db']);
});

test('expressions of the settings can upload a file', async () => {
  const uploaded: unknown[][] = [];
  const model = modelWith({
    file: { readFile: async () => new Uint8Array([1, 2, 3]) },
    webService: { saveFile: async (...values: unknown[]) => uploaded.push(values) },
    onlineTasks: {
      tryUntilDone: (_category: unknown, _request: unknown, attempt: () => unknown) => attempt(),
    },
  });
  await model.saveFile('4711', 'PHOTO', 'a.jpg', 'file:///a.jpg', 'image/jpeg');
  // AQID is Base64 for the bytes 1, 2 and 3. The frozen clock makes moment() here equal to the
  // default time of saveFile.
  expect(uploaded).toEqual([['4711', 'PHOTO', 'a.jpg', 'AQID', 'image/jpeg', moment(), undefined]]);
});
