import { expect, test } from './browserTest';

test('the built app knows the German names of months and weekdays', async ({ loadModule }) => {
  const date = await loadModule<typeof import('../../src/core/date')>('src/core/date.ts');
  const text = await date.evaluate(({ moment, setDateLanguage }) => {
    setDateLanguage('de', {});
    return moment('2024-03-05').format('dddd, MMMM');
  });
  expect(text).toBe('Dienstag, März');
});
