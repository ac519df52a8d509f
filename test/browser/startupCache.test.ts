import type { Page, Route } from 'playwright-core';
import type { StartupCache } from '../../platform/sqlite/startupCache';
import type { ResultEntry } from '../../src/device/sqlite/plugin';
import { START_TIMEOUT } from '../../src/device/sqlite/timeouts';
import { runSql } from './appDatabase';
import { expect, kill, openEmptyPage, pictureFile, test } from './browserTest';
import { Driver } from './driver';

declare global {
  interface Window {
    startupCache?: StartupCache;
  }
}

/**
 * Keeps the stored answers of the last run in `window.startupCache`. The page receives them before its database is
 * open.
 */
function watchWorker(): void {
  window.Worker = class extends Worker {
    constructor(url: string | URL, options?: WorkerOptions) {
      super(url, options);
      this.addEventListener('message', ({ data }) => {
        if (data.kept) window.startupCache = data.kept;
      });
    }
  };
}

/** Returns how many stored answers the start has got, and how many of them differ from the database. */
const countAnswers = (page: Page) =>
  page.evaluate(async () => {
    const { answers = [] } = window.startupCache ?? {};
    const ask = (question: StartupCache['answers'][0][0]) =>
      new Promise<ResultEntry[]>((resolve, reject) =>
        window.mox.platform.sqlite!.execute(question, resolve, reject),
      );
    let wrong = 0;
    for (const [question, answer] of answers)
      if (JSON.stringify(await ask(question)) !== JSON.stringify(answer)) wrong++;
    return { kept: answers.length, wrong };
  });

const write = (page: Page, value: number) =>
  runSql(page, `INSERT OR REPLACE INTO persistant_data (name, value) VALUES ('last entry', '${value}')`);

/** Milliseconds after which the answers are stored again, even on slow machines. */
const STORING_TIME = 4000;

test('the database answers that are stored for the next start match the database, whenever the app is killed', async ({
  context,
  driver,
  page,
}) => {
  await context.addInitScript(watchWorker);
  await page.goto('/');
  await driver.setsUp();
  await write(page, 0);
  await page.waitForTimeout(STORING_TIME);
  await kill(page);

  const found = { kept: 0, wrong: 0 };
  // Milliseconds from the last change until the app is killed. The answers are stored a second after the change.
  for (const [run, delay] of [0, STORING_TIME, 5, 900, 990, 1005, 1020, 1050, 0].entries()) {
    const next = await context.newPage();
    await next.goto('/');
    await new Driver(next).sees('mainpage', 'Main page');
    const { kept, wrong } = await countAnswers(next);
    found.kept += kept;
    found.wrong += wrong;
    await write(next, 2 * run + 1);
    await next.waitForTimeout(run % 2 === 0 ? 1200 : 30);
    write(next, 2 * run + 2).catch(() => undefined);
    await next.waitForTimeout(delay);
    await kill(next);
  }
  expect(found.wrong).toBe(0);
  expect(found.kept).toBeGreaterThan(1);
});

/**
 * Leaves the app when it has stored the answers for its next start. On a slow machine, this may take several attempts.
 */
async function leaveWithAnswers(page: Page): Promise<void> {
  const countBytes = async () => {
    await page.goto('/');
    await page.waitForTimeout(STORING_TIME);
    await openEmptyPage(page);
    return page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory();
      return (await (await folder.getFileHandle('startAnswers')).getFile()).size;
    });
  };
  await expect.poll(countBytes).toBeGreaterThan(0);
}

/**
 * Starts the app after the page has got the stored answers. On a slow machine, the app would otherwise ask the database
 * before that, and not use them.
 */
async function startWithAnswers(page: Page): Promise<void> {
  const waitForAnswers = async (route: Route) => {
    await page.waitForFunction(() => window.startupCache);
    await route.continue();
  };
  await page.route('**/app.js', waitForAnswers, { times: 1 });
  await page.goto('/');
}

/**
 * Returns a function that counts the starts of the app. It counts requests for the page, because on a slow machine the
 * app may restart before the page is loaded.
 */
function watchStarts(page: Page): () => number {
  let starts = 0;
  page.on('request', (request) => {
    if (request.isNavigationRequest()) starts++;
  });
  return () => starts;
}

test('the app restarts if the database answers that were stored for the start are out of date', async ({
  driver,
  page,
}) => {
  await page.addInitScript(watchWorker);
  await page.goto('/');
  await driver.setsUp();
  await leaveWithAnswers(page);
  // Changes the stored answers, as if another version of the app had used the database. The last page may still have
  // the file open.
  const change = () =>
    page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory();
      const handle = await folder.getFileHandle('startAnswers');
      const text = await (await handle.getFile()).text();
      const file = await handle.createWritable();
      await file.write(text.replace(/"rows":\[\{"name":/, '"rows":[{"name":"old","value":"1"},{"name":'));
      await file.close();
    });
  await expect.poll(() => change().then(() => 'changed', String)).toBe('changed');
  const countStarts = watchStarts(page);
  await startWithAnswers(page);
  await expect.poll(countStarts).toBe(2);
  await driver.sees('mainpage', 'Main page');
  await page.waitForTimeout(1000);
  expect(countStarts()).toBe(2);
});

test('the app restarts only once, even if the database answers that are stored for the start stay wrong', async ({
  context,
  driver,
  page,
}) => {
  await page.goto('/');
  await driver.setsUp();
  await leaveWithAnswers(page);
  await page.close();
  await context.addInitScript(watchWorker);
  await context.addInitScript(() => {
    window.Worker = class extends Worker {
      constructor(url: string | URL, options?: WorkerOptions) {
        super(url, options);
        this.addEventListener('message', ({ data }) => {
          for (const [, [answer]] of data.kept?.answers ?? []) answer.rows?.push({ name: 'old', value: '1' });
        });
      }
    };
  });
  const next = await context.newPage();
  const countStarts = watchStarts(next);
  await startWithAnswers(next);
  await expect.poll(countStarts).toBe(2);
  await new Driver(next).sees('mainpage', 'Main page');
  await next.waitForTimeout(1000);
  expect(countStarts()).toBe(2);
});

test('no entry of the driver is lost if the database engine is not loaded for a long time', async ({
  driver,
  page,
}) => {
  await page.addInitScript(watchWorker);
  await page.goto('/');
  await driver.setsUp();
  await leaveWithAnswers(page);
  await page.clock.install();
  // With a simulated clock, a page does not know whether it was reloaded.
  await page.addInitScript(() => Object.assign(performance, { navigation: { type: 0, TYPE_RELOAD: 1 } }));
  await page.route('**/*.wasm', () => undefined);
  await startWithAnswers(page);
  await driver.entersVehicle({ plate: 'E-EE 5' });
  await driver.touchCell(4);
  await page.clock.fastForward(START_TIMEOUT);
  const notice = page.locator('.mox-slow-start');
  await notice.getByText('Starting takes unusually long.').waitFor();
  await page.screenshot({ path: pictureFile('no database yet') });
  await page.unroute('**/*.wasm');
  await notice.getByRole('button', { name: 'Try again' }).click();
  await driver.sees('viewVehicleCheckList', 'Departure checklist');
  await driver.goesBack('viewVehicleData', 'Vehicle data');
  expect(await driver.screen.locator('input:visible').first().inputValue()).toBe('E-EE 5');
});
