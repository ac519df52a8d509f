import { START_TIMEOUT } from '../../src/device/sqlite/timeouts';
import { test as browserTest, expect, loadModuleInto, pictureFile, stopClock } from './browserTest';

/** A text on the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

/**
 * Opens the app with a slow clock until the first page is shown. Otherwise, on a busy machine, other work of the app
 * would not wait for this page.
 */
const test = browserTest.extend('openSlowly', ({ openApp, page }) => async (): Promise<void> => {
  await stopClock(page);
  await openApp();
  const isThere = async () => {
    await page.clock.runFor(20);
    return page.getByText(FIRST_TEXT).isVisible();
  };
  await expect.poll(isThere, { interval: 200 }).toBe(true);
  await page.clock.resume();
});

const germanTest = test.extend('contextOptions', { locale: 'de-DE' });

test('the app starts', async ({ openApp }) => {
  const page = await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await page.screenshot({ path: pictureFile('start page') });
});

test('the browser is asked to keep the stored data after the first page is shown', async ({
  openSlowly,
  page,
}) => {
  await page.addInitScript(() => {
    StorageManager.prototype.persist = async () => {
      document.body.dataset.isKept ??= document.querySelector('.mox-active-page')?.textContent ?? '';
      return true;
    };
  });
  await openSlowly();
  const getText = () => page.evaluate(() => document.body.dataset.isKept);
  await expect.poll(getText).toContain(FIRST_TEXT);
});

test('the first page does not wait for the permission to use the position', async ({ openSlowly, page }) => {
  await page.addInitScript(() => {
    Permissions.prototype.query = async () => Object.assign(new EventTarget(), { state: 'prompt' }) as never;
    Geolocation.prototype.getCurrentPosition = () => {
      document.body.dataset.asked ??= document.querySelector('.mox-active-page')?.textContent ?? '';
    };
  });
  await openSlowly();
  await expect.poll(() => page.evaluate(() => document.body.dataset.asked)).toContain(FIRST_TEXT);
});

test('the app starts even if the browser never reports battery, permissions and storage size', async ({
  openApp,
  page,
}) => {
  await page.addInitScript(() => {
    const neverAnswer = () => new Promise<never>(() => undefined);
    Object.assign(navigator, { getBattery: neverAnswer });
    Permissions.prototype.query = neverAnswer;
    StorageManager.prototype.estimate = neverAnswer;
  });
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
});

test('the main menu is shown before the stored tour is read', async ({ driver, openApp, page }) => {
  await openApp();
  await driver.setsUp();
  const database = await loadModuleInto<typeof import('../speed/grownDatabase')>(
    page,
    'test/speed/grownDatabase.ts',
    true,
  );
  await database.evaluate(({ addTour }) => addTour());
  // Notes which page is shown when the app reads packages.
  await page.addInitScript(() => {
    window.Worker = class extends Worker {
      override postMessage(message: unknown): void {
        if (JSON.stringify(message).includes('FROM task_uni'))
          document.body.dataset.shown = document.querySelector('.mox-active-page')?.textContent ?? '';
        super.postMessage(message);
      }
    };
  });
  await openApp();
  await expect.poll(() => page.evaluate(() => document.body.dataset.shown)).toContain('Main page');
});

test.for([
  ['there is no database engine', '**/*.wasm', 'The app could not start. Nothing that you entered is lost.'],
  ['the script of the database worker cannot be loaded', '**/worker.js', 'The app could not start.'],
  ['a script of the page cannot be loaded', '**/app.js', 'The app could not be loaded.'],
])(
  'if %s, the driver gets a message and can start the app again',
  async ([, file, message], { openApp, page, pageErrors }) => {
    await page.route(file!, (route) => route.abort());
    await openApp();
    await page.getByText(message!).waitFor();
    await page.screenshot({ path: pictureFile(`failed start ${file}`) });
    // The browser itself reports most missing files.
    pageErrors.splice(0);
    await page.unroute(file!);
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByText(FIRST_TEXT).waitFor();
  },
);

test('if no texts can be loaded, the driver gets a message instead of a page with the keys of texts', async ({
  openApp,
  page,
  pageErrors,
}) => {
  await page.route('**/languages/en.js', (route) => route.abort());
  await openApp();
  await expect.poll(() => pageErrors.join()).toContain('MOXError');
  await page.getByText('The app could not be loaded.').waitFor();
  pageErrors.splice(0);
  await page.unroute('**/languages/en.js');
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();
});

germanTest(
  'the first page is shown before the texts in the language of the driver are loaded',
  async ({ openApp, page }) => {
    let answer = () => {};
    await page.route('**/languages/de.js', async (route) => {
      await new Promise<void>((resolve) => {
        answer = resolve;
      });
      await route.continue();
    });
    await openApp();
    await page.getByText(FIRST_TEXT).waitFor();
    answer();
    await page.getByText(FIRST_TEXT).waitFor({ state: 'detached' });
  },
);

test('if the database engine is loaded slowly, the driver can try again, or wait until the app starts', async ({
  openApp,
  page,
}) => {
  await page.clock.install();
  let answer = () => {};
  await page.route('**/*.wasm', async (route) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    await route.continue();
  });
  const asked = page.waitForRequest('**/*.wasm');
  await openApp();
  await asked;
  await page.clock.fastForward(START_TIMEOUT);
  await page.getByText('Starting takes unusually long.').waitFor();
  await page.screenshot({ path: pictureFile('slow start') });
  answer();
  await page.getByText(FIRST_TEXT).waitFor();
});

test('a second page says in the language of the driver that the app is already open', async ({
  openApp,
  context,
  page,
}) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await page.evaluate(() => localStorage.setItem('lastLanguage', 'fr'));
  const second = await context.newPage();
  await second.goto('/');
  await second.getByText("L'application est déjà ouverte dans une autre fenêtre.").waitFor();
  await second.screenshot({ path: pictureFile('second page') });
  await page.close();
  await second.getByRole('button', { name: 'Réessayer' }).click();
  await second.getByText(FIRST_TEXT).waitFor();
});

test('support staff can open a screen from outside of the page', async ({ openApp, page }) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await page.evaluate(() => {
    window.mox.debug!.routeTo('vehicleCheck');
  });
  await page.locator('.mox-active-page').getByText('Vehicle data').waitFor();
});

test('a module runs in an empty page', async ({ loadModule, page }) => {
  const container = await loadModule<typeof import('../../src/core/dependencyInjection')>(
    'src/core/dependencyInjection.ts',
  );
  const message = await container.evaluate(({ Container }) => {
    class Missing {}
    try {
      return Container.get(Missing);
    } catch (error) {
      return (error as Error).message;
    }
  });
  expect(message).toBe("Unknown service: 'Missing'");
  expect(await page.evaluate(() => document.styleSheets.length)).toBe(1);
});
