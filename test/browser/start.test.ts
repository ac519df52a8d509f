import { expect, pictureFile, test } from './browserTest';

test('the app starts', async ({ openApp }) => {
  const page = await openApp();
  await page.getByText('ready').waitFor();
  await page.screenshot({ path: pictureFile('start page') });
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
