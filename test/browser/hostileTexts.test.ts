import { expect, test } from './browserTest';

test('whatever stands in a damage report, in master data or in a message is shown, and nothing of it runs', async ({
  loadModule,
}) => {
  const pages = await loadModule<typeof import('./hostileTextPage')>('test/browser/hostileTextPage.ts');
  expect(await pages.evaluate(({ showAll }) => showAll())).toEqual([]);
});
