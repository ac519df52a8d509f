/*
 * Checks how requests are stored, sent, repeated and dropped, against a real `OnlineTasks` on an
 * SQLite plugin made for tests. The helper `start` builds the queue with rules whose attempts only
 * note their parameters, and fail while an error is set. Starting twice with the same plugin plays
 * a restart of the app: memory is new, the database stays. Tests then compare `attempts`, which
 * shows what was sent and in which order, with `stored`, which shows what the database still has.
 * Fake clocks stand in for long waits, and some tests set an attempt on an entry themselves to
 * control when it ends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { PlatformError, WebServiceError } from '../../core/errors';
import { Reporting } from '../../device/reporting';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import type { Model as AppModel } from '../model';
import { OnlineTaskCategory, OnlineTaskPriority, type OnlineTaskRule } from '../onlineTaskCategory';
import { onlineTaskRules } from '../onlineTaskRules';
import { Repository } from '../repository/repository';
import { KillableRun } from '../repository/testing/killableRun';
import { startRepository } from '../repository/testing/startRepository';
import { OnlineTasks } from './onlineTasks';

const {
  CATEGORY_DEVICEINFO,
  CATEGORY_SAVEFILE,
  CATEGORY_FAILEDWEBSERVICE,
  CATEGORY_REPORTS,
  CATEGORY_DATALOCK,
  CATEGORY_TRANSLATIONUPD,
} = OnlineTaskCategory;

afterEach(() => {
  vi.useRealTimers();
});

async function start(plugin?: SQLitePlugin) {
  const repository = await startRepository(plugin);
  Container.provide(Repository, () => repository);
  const attempts: unknown[] = [];
  const givenUp: unknown[] = [];
  let failure: Error | undefined;
  // Notes the parameters before it fails, so `attempts` also counts the failed tries.
  const attempt = async (parameters: unknown) => {
    attempts.push(parameters);
    if (failure) throw failure;
  };
  // The categories differ in how a request ends. Without `isSingle`, a success also ends earlier
  // requests of the category. A limit with `onGivenUp` leads to deletion, one without it to a
  // pause of a day.
  const rules: { [category: number]: OnlineTaskRule } = {
    [CATEGORY_SAVEFILE]: {
      attempt,
      isSingle: true,
      limit: {
        tries: 5,
        // Other errors leave the number of tries as it is, however often they occur.
        counts: (error) => error instanceof PlatformError,
        onGivenUp: (parameters) => givenUp.push(parameters),
      },
    },
    [CATEGORY_FAILEDWEBSERVICE]: { attempt, isSingle: true, limit: { tries: 4, counts: () => true } },
    [CATEGORY_REPORTS]: { attempt, isSingle: true },
    [CATEGORY_TRANSLATIONUPD]: { attempt },
    [CATEGORY_DATALOCK]: { attempt, isObsolete: () => true },
  };
  // Built directly instead of being taken from the container, so that each start has entries of
  // its own.
  const tasks = new OnlineTasks();
  tasks.lastOnlineState = true;
  // Has to come before `initialize`, which looks up the limits to find out which stored requests
  // are still paused.
  tasks.setRules(rules);
  await tasks.initialize();
  // Reads the database, not the entries in memory, so it shows what a restart would find.
  const stored = async () => (await repository.loadOnlineTasks()).map(({ parameters }) => parameters);
  const failWith = (error?: Error) => {
    failure = error;
  };
  return { tasks, attempts, givenUp, failWith, stored };
}

// Seven calls leave five requests: the second { no: 2 } equals a known one, and { no: 4 } replaces
// { no: 3 }. Number 5 is obsolete, so it is removed without an attempt.
test('requests survive a restart, after which urgent ones are sent first and obsolete ones are dropped', async () => {
  const plugin = createSqlitePlugin();
  const first = await start(plugin);
  await first.tasks.set(CATEGORY_REPORTS, false, { no: 1 });
  await first.tasks.set(CATEGORY_REPORTS, false, { no: 2 });
  await first.tasks.set(CATEGORY_REPORTS, false, { no: 2 });
  await first.tasks.set(CATEGORY_TRANSLATIONUPD, true, { no: 3 });
  await first.tasks.set(CATEGORY_TRANSLATIONUPD, true, { no: 4 });
  await first.tasks.set(CATEGORY_DATALOCK, true, { no: 5 }, OnlineTaskPriority.PRIORITY_IMPORTANT);
  await first.tasks.set(CATEGORY_SAVEFILE, false, { no: 6 }, OnlineTaskPriority.PRIORITY_IMPORTANT);

  const { tasks, attempts, stored } = await start(plugin);
  tasks.lastOnlineState = false;
  await tasks.run();
  expect(attempts).toEqual([]);
  tasks.lastOnlineState = true;
  // Both calls get the promise of the same run. Two separate runs could send a request twice.
  await Promise.all([tasks.run(), tasks.run()]);
  expect(attempts).toEqual([{ no: 6 }, { no: 1 }, { no: 2 }, { no: 4 }]);
  expect(await stored()).toEqual([]);
});

test('a failed request stays, and is tried again after a while', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { tasks, attempts, failWith, stored } = await start();
  await tasks.set(CATEGORY_REPORTS, false, { no: 1 });
  failWith(new Error('no network'));
  await expect(tasks.run()).rejects.toThrow('no network');
  expect(await stored()).toHaveLength(1);
  failWith();
  // The timer was last restarted just before the attempt, and the fake clock has stood still
  // since. So exactly the retry time is enough to fire it.
  vi.advanceTimersByTime(150_000);
  // Nobody holds the promise of the run that the timer starts, so the test has to poll for its
  // effect.
  await expect.poll(() => stored()).toEqual([]);
  expect(attempts).toHaveLength(2);
});

test('a request that fails on the device does not block others', async () => {
  const { tasks, attempts, failWith, stored } = await start();
  await tasks.set(CATEGORY_REPORTS, false, { no: 1 });
  await tasks.set(CATEGORY_REPORTS, false, { no: 2 });
  // The second round tries both requests again, because a run remembers failures only for itself.
  // `splice(0)` empties the list between the rounds.
  for (const failure of [new PlatformError('no file'), new TypeError('a broken rule')]) {
    failWith(failure);
    await expect(tasks.run()).rejects.toBe(failure);
    expect(attempts.splice(0)).toEqual([{ no: 1 }, { no: 2 }]);
  }
  expect(await stored()).toHaveLength(2);
});

test('a request that got no answer is sent after the others in the next run, because it may be too large', async () => {
  const { tasks, attempts, failWith } = await start();
  for (const no of [1, 2]) await tasks.set(CATEGORY_REPORTS, false, { no });
  const request = { httpMethod: 'POST', serviceName: 'Reporting/json', methodName: 'InsertLeanReport' };
  failWith(WebServiceError.createAjaxError(request, {}, { type: 'timeout' }));
  for (let run = 0; run < 2; run++) await expect(tasks.run()).rejects.toThrow('AJAX_ERROR');
  // The first run ends at request 1 and marks it as unanswered. The second run prefers request 2,
  // which has no such mark, although 1 is older.
  expect(attempts).toEqual([{ no: 1 }, { no: 2 }]);
});

test('an attempt gets an empty object if its request has no parameters', async () => {
  const { tasks, attempts } = await start();
  await tasks.set(CATEGORY_REPORTS, false);
  await tasks.run();
  expect(attempts).toEqual([{}]);
});

test('a device info of an older version of the app keeps its version', async () => {
  const setQoreDeviceInfo = vi.fn();
  const rules = onlineTaskRules({ webService: { setQoreDeviceInfo } } as unknown as AppModel);
  await rules[CATEGORY_DEVICEINFO]?.attempt({ appVersion: '', qoreApkVersion: '7' });
  expect(setQoreDeviceInfo).toHaveBeenCalledWith({ appVersion: '7' });
});

test('a run waits for an attempt of another caller instead of starting a second one', async () => {
  const { tasks, attempts } = await start();
  const entry = await tasks.set(CATEGORY_REPORTS, false, { no: 1 });
  let end = () => {};
  // Removes the entry before the promise resolves. Otherwise the run would find the request still
  // open and send it again.
  entry.promise = new Promise<void>((resolve) => {
    end = resolve;
  }).then(() => tasks.remove(entry.dbId));
  const run = tasks.run();
  end();
  await run;
  expect(attempts).toEqual([]);
});

test('a file that cannot be uploaded is given up after the sixth failure, and the next request follows', async () => {
  const { tasks, attempts, failWith, givenUp, stored } = await start();
  await tasks.set(CATEGORY_SAVEFILE, false, { path: 'x' });
  failWith(new Error('not counted'));
  await expect(tasks.run()).rejects.toThrow();
  failWith(new PlatformError('not found'));
  // Five counted failures are still within the limit of 5, so these runs reject. The sixth exceeds
  // it: the request is deleted and the run resolves. With the uncounted failure at the start, that
  // makes seven attempts.
  for (let tries = 1; tries <= 5; tries++) await expect(tasks.run()).rejects.toThrow('not found');
  await tasks.run();
  expect(attempts).toHaveLength(7);
  expect(givenUp).toEqual([{ path: 'x' }]);
  expect(await stored()).toEqual([]);
});

test('a file that is given up deletes no other request, even if it was cleared during its upload', async () => {
  const { tasks, stored } = await start();
  const fail = async () => {
    throw new PlatformError('not found');
  };
  const attempt = async () => {
    await tasks.clear(CATEGORY_SAVEFILE);
    // The table is empty by now, so this request may get the row id of the cleared one. Deleting
    // by that id after the failure would hit the wrong request.
    await tasks.set(CATEGORY_REPORTS, false, { no: 1 });
    await fail();
  };
  const limit = { tries: 0, counts: () => true, onGivenUp: () => undefined };
  tasks.setRules({ [CATEGORY_SAVEFILE]: { attempt, limit }, [CATEGORY_REPORTS]: { attempt: fail } });
  await tasks.set(CATEGORY_SAVEFILE, false, { path: 'x' });
  await expect(tasks.run()).rejects.toThrow();
  expect(await stored()).toEqual([{ no: 1 }]);
});

test('a request that was refused five times is tried once a day and never deleted', async () => {
  // The time of the last refusal is stored by `Date`, while the pause in memory goes by
  // `elapsedTime`. Both have to move together.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const plugin = createSqlitePlugin();
  const { tasks, attempts, failWith, stored } = await start(plugin);
  await tasks.set(CATEGORY_FAILEDWEBSERVICE, false, { no: 1 });
  failWith(new Error('too large'));
  const runFor = async (minutes: number) => {
    // Empties the array in place, because the attempts go on writing to this same one.
    attempts.length = 0;
    for (let passed = 0; passed < minutes; passed += 30) {
      await tasks.run().catch(() => undefined);
      vi.advanceTimersByTime(30 * 60_000);
    }
    return attempts.length;
  };
  // Runs at 0, 30, 60, 90 and 120 minutes fail. The fifth failure exceeds the limit of 4 and
  // pauses the request until hour 26. It is then tried at hours 26, 50 and 74, which gives the
  // three attempts of the next three days.
  expect(await runFor(24 * 60)).toBe(5);
  expect(await runFor(3 * 24 * 60)).toBe(3);
  expect(await stored()).toHaveLength(1);
  // It is hour 96 and the last refusal was at hour 74, so the new start still has to wait for two
  // hours. Its first run sends nothing.
  const next = await start(plugin);
  await next.tasks.run();
  expect(await next.stored(), 'a restart does not forget it').toHaveLength(1);
  vi.advanceTimersByTime(24 * 60 * 60_000);
  await next.tasks.run();
  expect(await next.stored()).toEqual([]);
});

test('an attempt that does not end blocks no other requests, and is only repeated after it has failed', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { tasks, attempts } = await start();
  const entry = await tasks.set(CATEGORY_REPORTS, false, { no: 1 });
  let fail = () => {};
  entry.promise = new Promise((_, reject) => {
    fail = () => reject(new Error('No answer'));
  });
  await tasks.set(CATEGORY_REPORTS, false, { no: 2 });
  const run = tasks.run();
  // After ten minutes the run stops waiting for request 1 and goes on to request 2. Retry timers
  // that fire meanwhile just join the active run.
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  await run;
  await tasks.run();
  expect(attempts).toEqual([{ no: 2 }]);
  fail();
  // Lets the callbacks of the rejected promise run. They clear the attempt and the mark that it is
  // stuck, without which the next run would still skip the request.
  await vi.advanceTimersByTimeAsync(0);
  await tasks.run();
  expect(attempts).toEqual([{ no: 2 }, { no: 1 }]);
});

test('a request is not lost when an older one of its category succeeds', async () => {
  const { tasks, attempts, stored } = await start();
  const older = await tasks.set(CATEGORY_TRANSLATIONUPD, true, { no: 1 });
  await tasks.set(CATEGORY_TRANSLATIONUPD, true, { no: 2 });
  // The newer request has already taken the older one out of the entries, so this call finds
  // nothing to end and deletes no row.
  await tasks.end(older, false);
  expect(await stored()).toEqual([{ no: 2 }]);
  await tasks.run();
  expect(attempts).toEqual([{ no: 2 }]);
});

test.each([
  [CATEGORY_REPORTS, 'remove'],
  [CATEGORY_TRANSLATIONUPD, 'clear'],
])('the success of a request of category %d is logged', async (category, functionName) => {
  const report = vi.spyOn(Container.get(Reporting), 'report');
  const { tasks } = await start();
  await tasks.set(category, false);
  await tasks.run();
  // The first three arguments are level, category and module, which are the same for both cases.
  expect(report.mock.lastCall?.slice(3)).toEqual([functionName, `category=${category}`]);
});

test('a request that was sent twice does not delete another one that has its row id by then', async () => {
  const { tasks, stored } = await start();
  const entry = await tasks.set(CATEGORY_REPORTS, false, { no: 1 });
  await tasks.end(entry, true);
  await tasks.set(CATEGORY_SAVEFILE, false, { no: 2 });
  // `end` looks for this very entry object, not for its row id, which the new request may have
  // taken over.
  await tasks.end(entry, true);
  expect(await stored()).toEqual([{ no: 2 }]);
});

test('one of two requests is still stored if the app is killed while the new one replaces the old one', async () => {
  // Each round uses a new database and a higher number of calls, until the replacement gets
  // through. Old, new or both requests may be left after a kill, but never none, because the new
  // row is written before the old one is deleted.
  for (let calls = 1, survived = false; !survived; calls++) {
    const plugin = createSqlitePlugin();
    await (await start(plugin)).tasks.set(CATEGORY_TRANSLATIONUPD, true, { no: 1 });
    const run = new KillableRun(plugin);
    const { tasks } = await start(run.plugin);
    survived = await run.survives(calls, () => tasks.set(CATEGORY_TRANSLATIONUPD, true, { no: 2 }));
    expect(await (await start(plugin)).stored()).not.toEqual([]);
  }
});
