/*
 * Runs showAll inside the browser and expects the list of problems that it returns to be empty.
 */
import { expect, test } from './browserTest';

test('any text of damage reports, master data and messages is shown as it is, and no code in it runs', async ({
  loadModule,
}) => {
  const pages = await loadModule<typeof import('./hostileTextPage')>('test/browser/hostileTextPage.ts');
  expect(await pages.evaluate(({ showAll }) => showAll())).toEqual([]);
});
