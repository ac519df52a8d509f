/**
 * Runs tests in a real browser. Each test has its own back-end and its own browser context with storage, files and
 * permissions. It fails if a page reports an error.
 */
import { fileURLToPath } from 'node:url';
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { expect, inject, test as plainTest } from 'vitest';
import { type BackendOptions, startBackend } from '../../backend/backend';
import { Driver } from './driver';
import { loadModuleInto, openEmptyPage } from './loadModule';

export { expect, loadModuleInto, openEmptyPage };

/** Returns the file for a picture of a page: `page.screenshot({ path: pictureFile('start page') })`. */
export const pictureFile = (name: string): string =>
  fileURLToPath(new URL(`../output/${name.replace(/[^\p{L}\p{N}.-]+/gu, '-')}.png`, import.meta.url));

/** Ends the process of the page at once, as a phone does when it needs the memory. */
export async function kill(page: Page): Promise<void> {
  const crashed = page.waitForEvent('crash');
  page.goto('chrome://crash').catch(() => undefined);
  await crashed;
  await page.close();
}

/** Stops the clock of the page. From now on, time only passes when the test says so, however slow the machine is. */
export async function stopClock(page: Page): Promise<void> {
  const now = Date.now();
  await page.clock.install({ time: now });
  await page.clock.pauseAt(now + 3_600_000);
}

const browser = await chromium.connect(inject('browserEndpoint'));

export const test = plainTest
  /** Operations of the back-end with other answers: `test.extend('operations', { … })`. */
  .extend('operations', {} as NonNullable<BackendOptions['operations']>)

  .extend('backend', async ({ operations }, { onCleanup }) => {
    const appFolder = inject('appFolder');
    const backend = await startBackend({ appFolder, log: () => undefined, operations });
    onCleanup(() => backend.close());
    return backend;
  })

  /** All errors of the pages. A test that expects an error removes it from the list. */
  .extend('pageErrors', (): string[] => [])

  /** Language, size, permissions and other options of the browser: `test.extend('contextOptions', { … })`. */
  .extend('contextOptions', {} as BrowserContextOptions)

  .extend('context', async ({ backend, contextOptions, pageErrors, task }, { onCleanup }) => {
    const context = await browser.newContext({
      baseURL: backend.url,
      locale: 'en-GB',
      viewport: { width: 400, height: 720 },
      // Otherwise the browser would ask for the permission, and nobody would answer.
      permissions: ['geolocation'],
      ...contextOptions,
    });
    context.setDefaultTimeout(120_000);
    context.on('weberror', (error) => pageErrors.push(String(error.error().stack ?? error.error())));
    context.on('console', (message) => {
      // The browser also reports failed requests and connections. Those to the back-end do not count, because the app
      // has to handle them.
      const { url } = message.location();
      const isHandled = url.includes('/DataServices/') || message.text().startsWith('WebSocket connection');
      if (message.type() === 'error' && !isHandled) pageErrors.push(`${message.text()} (${url})`);
    });
    onCleanup(async () => {
      if (task.result?.state === 'fail') {
        for (const page of context.pages())
          await page.screenshot({ path: pictureFile(`failed-${task.name}`) }).catch(() => undefined);
      }
      await context.close();
      expect(pageErrors, 'errors on the page').toEqual([]);
    });
    return context;
  })

  .extend('page', ({ context }) => context.newPage())

  .extend('driver', ({ page }) => new Driver(page))

  /** Opens the app. */
  .extend('openApp', ({ page }) => async (): Promise<Page> => {
    await page.goto('/');
    return page;
  })

  /** A driver who has set up the app and sees the main menu. */
  .extend('readyDriver', async ({ driver, openApp }) => {
    await openApp();
    await driver.setsUp();
    return driver;
  })

  /**
   * Loads a module into an empty page that has the styles of the app:
   *
   *     const canvas = await loadModule<typeof import('../../src/core/canvas')>('src/core/canvas.ts');
   *     await canvas.evaluate(({ draw }, width) => draw(width), 300);
   */
  .extend(
    'loadModule',
    ({ page }) =>
      <Module>(path: string) =>
        loadModuleInto<Module>(page, path),
  );

test.override = () => {
  throw new Error('That would reach the other files of the process. `test.extend` does the same for one.');
};
