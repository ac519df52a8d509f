/*
 * Tests what surrounds the start of the app: the log that outlives a reload, old web views, the
 * browser check and the branding of the start page. Tests of the app itself wait for the first
 * text. Tests of the start page hold back the app script instead, so that the page is not replaced
 * while its styles are read. Init scripts have to be added before the page is opened, because they
 * prepare the browser for the next navigation.
 */
import type { Page } from 'playwright-core';
import { expect, test } from './browserTest';

/** A text on the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

/** Returns the records of the log, with the oldest one first. */
const readLog = (page: Page) =>
  page.evaluate(() =>
    window.mox.platform.reporting!.getReportEntries({
      minTimestamp: 0,
      maxTimestamp: 0,
      offset: 0,
      count: 0,
      ascending: true,
    }),
  );

/**
 * Reads the computed style, so the result reflects all style rules, with colours and addresses in
 * resolved form.
 */
const getStyle = (page: Page, selector: string, name: 'backgroundColor' | 'backgroundImage') =>
  page.locator(selector).evaluate((element, style) => getComputedStyle(element)[style], name);

/** Opens the start page without the app, so that it stays. */
async function openStartPage(page: Page): Promise<void> {
  // The handler neither answers nor aborts, so the request for the script stays pending.
  await page.route('**/app.js', () => undefined);
  // Waiting for the load event would never end, because the script is still pending.
  await page.goto('/', { waitUntil: 'commit' });
}

test('the records of the log are still there after a reload', async ({ openApp }) => {
  const page = await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  // The first text may be visible before a record is written. An empty log would also make the
  // comparison below pass without testing anything.
  await expect.poll(() => readLog(page)).not.toEqual([]);
  const written = await readLog(page);

  await page.reload();
  await page.getByText(FIRST_TEXT).waitFor();
  // The new start may add records of its own, so only the beginning is compared: with 5 records
  // before the reload, the first 5 must be the same.
  expect((await readLog(page)).slice(0, written.length)).toEqual(written);
});

test('the app starts in an old web view that lacks newer library functions', async ({ openApp, page }) => {
  // Runs before the scripts of the page, so they already find the functions missing.
  await page.addInitScript(() => {
    const added: [object, string][] = [
      [Object, 'fromEntries groupBy hasOwn'],
      [Promise, 'allSettled any try withResolvers'],
      [Promise.prototype, 'finally'],
      [Array.prototype, 'at findLast findLastIndex flat flatMap toReversed toSorted toSpliced with'],
      [String.prototype, 'at matchAll padEnd padStart replaceAll trimEnd trimStart'],
      [Intl, 'ListFormat PluralRules RelativeTimeFormat Segmenter'],
      [Element.prototype, 'replaceChildren toggleAttribute'],
      [Blob.prototype, 'arrayBuffer stream text'],
      [window, 'AbortController ResizeObserver WeakRef globalThis queueMicrotask structuredClone'],
    ];
    // Each text is a list of names separated by spaces: 'at matchAll' removes two functions from
    // the same owner.
    for (const [owner, names] of added)
      for (const name of names.split(' ')) delete (owner as Record<string, unknown>)[name];
  });
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
});

// Chrome 54 is refused and 55 accepted, which pins the limit. Internet Explorer is tried with and
// without 'MSIE' in its name, as version 11 has only 'Trident'.
test.for([
  ['Chrome/54.0.2840.99 Mobile Safari/537.36', 'The Chrome version is not supported!'],
  ['MSIE 10.0; Windows NT 6.2; Trident/6.0', 'Internet Explorer is not supported!'],
  ['Windows NT 10.0; Trident/7.0; rv:11.0', 'Internet Explorer is not supported!'],
  ['Chrome/55.0.2883.91 Mobile Safari/537.36', FIRST_TEXT],
  ['Version/17.5 Safari/605.1.15', FIRST_TEXT],
])('a web view with the name "%s" shows "%s"', async ([userAgent, message], { page }) => {
  // The function runs in the browser and cannot see variables of the test, so the name is passed
  // as an argument.
  await page.addInitScript((value) => {
    Object.defineProperty(navigator, 'userAgent', { value });
  }, `Mozilla/5.0 (${userAgent}`);
  await page.goto('/', { waitUntil: 'commit' });
  await page.getByText(message!).waitFor();
  // The message alone does not show whether the app behind it was started, so this looks for its
  // platform object.
  const started = await page.evaluate(() => 'platform' in window.mox);
  expect(started).toBe(message === FIRST_TEXT);
});

test('the start screen has the colours of the company, which the previous run has stored', async ({
  page,
}) => {
  // Stores the branding before the page runs, as a previous run would have left it.
  await page.addInitScript(() => {
    localStorage.setItem('mdBranding', '.mox-startup-page { background: rgb(1, 2, 3) }');
  });
  await openStartPage(page);
  expect(await getStyle(page, '#page_startup', 'backgroundColor')).toBe('rgb(1, 2, 3)');
});

test('the logo is shown even if the web view has lost its address in a CSS variable', async ({
  backend,
  page,
}) => {
  await page.addInitScript(() => {
    // An empty address in the logo rule simulates the loss, while the variable still holds the
    // real address.
    const lost = '.mox-startup-logo { background-image: url("") }';
    // The doubled backslashes reach the CSS as single ones, which escape the slash and the dot:
    // the address reads images/icon.svg.
    const variable = ':root { --mox-startup-logo-image: url(images\\/icon\\.svg) }';
    localStorage.setItem('mdBranding', lost + variable);
  });
  await openStartPage(page);
  // The computed style contains the absolute address, hence the backend's address in front.
  expect(await getStyle(page, '.mox-startup-logo', 'backgroundImage')).toBe(
    `url("${backend.url}/images/icon.svg")`,
  );
});
