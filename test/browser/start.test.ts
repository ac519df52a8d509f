import { expect, pictureFile, test } from './browserTest';

/** On the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

test('the app starts', async ({ openApp }) => {
  const page = await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await page.screenshot({ path: pictureFile('start page') });
});

test('an app that cannot start says so, and starts when the driver tries again', async ({
  openApp,
  page,
  pageErrors,
}) => {
  await page.route('**/*.wasm', (route) => route.abort());
  await openApp();
  await page.getByText('The app could not start. Nothing that you entered is lost.').waitFor();
  await page.screenshot({ path: pictureFile('failed start') });
  expect(pageErrors.splice(0)).not.toEqual([]);
  await page.unroute('**/*.wasm');
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();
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
