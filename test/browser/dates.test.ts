/*
 * Loads the German language script into a page that has only an empty mox object, and checks that
 * its names reach the formatting of dates.
 */
import { expect, test } from './browserTest';

test('the script of a language contains the names of months and weekdays', async ({ loadModule, page }) => {
  const date = await loadModule<typeof import('../../src/core/date')>('src/core/date.ts');
  await page.addScriptTag({ content: 'mox = {}' });
  await page.addScriptTag({ url: 'languages/de.js' });
  const text = await date.evaluate(({ moment, setDateLanguage }) => {
    setDateLanguage('de', {}, window.mox.languages?.de.addDateNames);
    return moment('2024-03-05').format('dddd, MMMM');
  });
  expect(text).toBe('Dienstag, März');
});
