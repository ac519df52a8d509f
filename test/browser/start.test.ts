import { LONGEST_START } from '../../src/device/sqlite/patience';
import { test as browserTest, expect, loadModuleInto, pictureFile, stopClock } from './browserTest';

/** On the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

/**
 * Opens the app while time passes slowly, until it has its first page. Otherwise a busy machine takes longer for it than
 * other work of the app waits.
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

test('the browser is asked to keep what the driver enters, once he has the first page', async ({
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

test('the first page does not wait until the driver says whether the app may know where he is', async ({
  openSlowly,
  page,
}) => {
  await page.addInitScript(() => {
    Permissions.prototype.query = async () => Object.assign(new EventTarget(), { state: 'prompt' }) as never;
    Geolocation.prototype.getCurrentPosition = () => {
      document.body.dataset.asked ??= document.querySelector('.mox-active-page')?.textContent ?? '';
    };
  });
  await openSlowly();
  await expect.poll(() => page.evaluate(() => document.body.dataset.asked)).toContain(FIRST_TEXT);
});

test('a start does without what the device never tells', async ({ openApp, page }) => {
  await page.addInitScript(() => {
    const neverAnswer = () => new Promise<never>(() => undefined);
    Object.assign(navigator, { getBattery: neverAnswer });
    Permissions.prototype.query = neverAnswer;
    StorageManager.prototype.estimate = neverAnswer;
  });
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
});

test('the main menu comes before the tour that the device holds', async ({ driver, openApp, page }) => {
  await openApp();
  await driver.setsUp();
  const database = await loadModuleInto<typeof import('../speed/grownDatabase')>(
    page,
    'test/speed/grownDatabase.ts',
    true,
  );
  await database.evaluate(({ addTour }) => addTour());
  // Notes what the driver sees when the app asks for packages.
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
  ['its database cannot run', '**/*.wasm', 'The app could not start. Nothing that you entered is lost.'],
  ['the script of its database does not arrive', '**/worker.js', 'The app could not start.'],
  ['a script does not arrive', '**/app.js', 'The app could not be loaded.'],
])(
  'when %s the app says so, and starts when the driver tries again',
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

test('without any texts the driver is told so, and sees no page of their keys', async ({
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
  'a start does not wait for the texts of the driver, which come later',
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

test('a start that gets no answer leaves the driver a choice, and goes on when the answer comes', async ({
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
  await page.clock.fastForward(LONGEST_START);
  await page.getByText('Starting takes unusually long.').waitFor();
  await page.screenshot({ path: pictureFile('slow start') });
  answer();
  await page.getByText(FIRST_TEXT).waitFor();
});

test('a second page says in the language of the driver that the app is open already', async ({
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

test('support opens a screen from outside of the page', async ({ openApp, page }) => {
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
