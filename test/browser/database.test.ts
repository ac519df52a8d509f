/*
 * Checks the database engine through the platform object of the running app: what survives a
 * reload or a crash, how a copy is exported, and that a second tab is refused. The helpers open a
 * database called "test" and send statements to it from the page. A test must call open again
 * after each reload or new page before it runs statements. The last test starts its own browser
 * with a stored profile, because it kills the browser and needs the same files afterwards.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { requireBrowser } from '../../scripts/findBrowser.mjs';
import type { mox as Mox } from '../../src/contracts/mox';
import type { ResultEntry } from '../../src/device/sqlite/plugin';
import { expect, test } from './browserTest';

/**
 * Exists only in the page. Functions given to evaluate may use it, but code that runs in the test
 * process may not.
 */
declare const mox: typeof Mox;

const open = (page: Page) => page.evaluate(() => mox.platform.sqlite!.open({ name: 'test' }));

/** Runs the statements in one transaction. Returns the rows of each, or its error. */
const run = (page: Page, ...statements: string[]) =>
  page.evaluate(async (statements) => {
    // Each execution refers to its statement by index, so two statements give [[0], [1]].
    const executions = statements.map((_, index): [number] => [index]);
    const results = await new Promise<ResultEntry[]>((resolve, reject) =>
      mox.platform.sqlite!.execute({ name: 'test', mode: 4, statements, executions }, resolve, reject),
    );
    // A failed statement does not reject here. Its message takes the place of its rows, so a
    // comparison with expected rows shows the error.
    return results.map(({ rows, message }) => message ?? rows);
  }, statements);

const check = (page: Page) => run(page, 'SELECT COUNT(*) AS count FROM t', 'PRAGMA integrity_check');
const whole = (count: number) => [[{ count }], [{ integrity_check: 'ok' }]];

test('a reload during a write does not damage the database', async ({ openApp }) => {
  const page = await openApp();
  await open(page);
  await run(page, 'CREATE TABLE t (a)', 'INSERT INTO t VALUES (1)');
  // The recursion has no end condition, so the insert cannot finish and its transaction is still
  // open when the page reloads. Only the row 1 from before may remain.
  const endless =
    'WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) INSERT INTO t SELECT i FROM n';
  // Not awaited, because it gets no result. The catch keeps the rejection caused by the reload
  // from failing the test.
  run(page, endless).catch(() => undefined);
  await page.waitForTimeout(300);
  await page.reload();
  await open(page);
  expect(await check(page)).toEqual(whole(1));
});

test('a copy of the database is stored with the files of the app', async ({ openApp }) => {
  const page = await openApp();
  await open(page);
  const content = await page.evaluate(async () => {
    const { file, sqlite } = mox.platform;
    const uri = `${await file!.getUri('data')}/copies/test.db`;
    await sqlite!.export({ name: 'test', uri });
    return file!.readFile({ uri, encoding: 'utf-8' });
  });
  expect(content).toMatch(/^SQLite format 3/);
});

test('a second tab cannot open the databases until the first one is closed', async ({ openApp, context }) => {
  const first = await openApp();
  await open(first);
  await run(first, 'CREATE TABLE t (a)');
  const second = await context.newPage();
  await second.goto('/');
  // The error is caught inside the page and returned as a value, so its exact content can be
  // compared.
  const answer = second.evaluate(() => mox.platform.sqlite!.open({ name: 'test' }).catch((error) => error));
  expect(await answer).toEqual({ message: 'The app is open in another tab' });
  expect(await check(first)).toEqual(whole(0));
  await first.close();
  await second.reload();
  await open(second);
  expect(await check(second)).toEqual(whole(0));
});

test('committed data are still there after a crash of the browser', async ({ backend, onTestFinished }) => {
  const profile = await mkdtemp(join(tmpdir(), 'browser-profile-'));
  // Deleting is repeated because processes of the browser may hold files of the profile for a
  // moment after the end.
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 20 }));
  const start = async () => {
    const context = await chromium.launchPersistentContext(profile, { executablePath: requireBrowser() });
    const page = context.pages()[0]!;
    await page.goto(backend.url);
    await open(page);
    return { context, page };
  };

  const { context, page } = await start();
  await run(page, 'CREATE TABLE t (a)');
  let stored = 0;
  const writing = (async () => {
    for (;;) {
      await run(page, 'INSERT INTO t VALUES (1)', 'INSERT INTO t VALUES (2)');
      // Counts only after the answer, so stored never exceeds what was confirmed as committed.
      stored += 2;
    }
  })().catch(() => undefined);
  await expect.poll(() => stored).toBeGreaterThan(20);
  const session = await context.newCDPSession(page);
  session.send('Browser.crash' as 'Browser.close').catch(() => undefined);
  // The loop ends only when the crash makes a run reject. After this, stored no longer changes.
  await writing;
  await context.close().catch(() => undefined);

  const next = await start();
  const [[{ count }], integrity] = (await check(next.page)) as [[{ count: number }], unknown];
  // The crash can come after a commit but before its answer. With stored at 22, both 22 and 24 are
  // right; 23 would be half a transaction, and 20 a lost one.
  expect([stored, stored + 2]).toContain(count);
  expect(integrity).toEqual([{ integrity_check: 'ok' }]);
  await next.context.close();
});
