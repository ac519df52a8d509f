/*
 * Tests the workflow engine and the templates with a small demo package instead of the screens of
 * the app. The demo fixture loads the module of the demo into the page, and start then builds its
 * screens there. One test goes through the whole workflow, one adds a package to the real app, and
 * one exchanges the template of a page that is already open.
 */
import type { Page } from 'playwright-core';
import { test as browserTest, expect, pictureFile } from './browserTest';

const test = browserTest.extend('demo', ({ loadModule }) =>
  loadModule<typeof import('./demo/demoPage')>('test/browser/demo/demoPage.ts'),
);

/** Taps on texts of the active page, one after another. */
async function tap(page: Page, ...texts: string[]): Promise<void> {
  // Texts such as "Yes" and "Back" occur on several pages, so the search is limited to the active
  // one.
  const top = page.locator('.mox-active-page');
  for (const text of texts) await top.getByText(text, { exact: true }).click();
}

test('a workflow leads from page to page and back, and keeps the entries', async ({ demo, page }) => {
  await demo.evaluate(({ start }) => start());
  const state = page.getByText('The app is ready.');
  await state.waitFor();
  await page.screenshot({ path: pictureFile('demo menu') });

  await tap(page, 'Finish the check');
  await page.getByText('The lights are not checked yet.').waitFor();
  await page.screenshot({ path: pictureFile('demo message') });
  // The first two answers lead to the question about the indicators. Going back from there must
  // show the brake lights again; then "Yes" returns to the indicators and "No" records the defect.
  await tap(page, 'Go on', 'Check the lights', 'Yes', 'Yes');
  await page.getByText('Do the indicators work?').waitFor();
  await tap(page, 'Back');
  await page.getByText('Do the brake lights work?').waitFor();
  await page.screenshot({ path: pictureFile('demo question') });
  await tap(page, 'Yes', 'No');
  expect(await state.innerText()).toBe('The app is ready. Lights: defect, remark: none');

  await tap(page, 'Note a remark');
  await page.getByRole('textbox').fill('mirror bent');
  await page.screenshot({ path: pictureFile('demo remark') });
  await tap(page, 'OK');
  expect(await state.innerText()).toBe('The app is ready. Lights: defect, remark: mirror bent');
  await tap(page, 'Note a remark');
  await page.goBack();
  await tap(page, 'Finish the check');
  await page.getByText('The check is finished.').waitFor();
});

test('code after the script of the app can register another package', async ({ openApp, page }) => {
  // The package registers its own route named startup, and its greeting in place of the first
  // screen shows that the route was used.
  const ownPackage = `
    registerTemplate('own', '<p data-bind="text: greeting"></p>');
    registerModule('ownWf', () => ({
      extendViewmodel: () => ({ greeting: 'Hello driver' }),
      defineWorkflow: () => ({
        steps: [{ id: 'a', type: 'viewStep', params: { template: "'own'" } }],
        flow: [{ steps: 'start', results: 'every', followStep: 'a' }],
      }),
    }));
    registerRoutes(['startup', 'Own', 'ownWf', 'own']);`;
  await page.route('**/app.js', async (route) => {
    const response = await route.fetch();
    // The package is appended to the script of the app, so the register functions already exist
    // when it runs.
    await route.fulfill({ response, body: `${await response.text()}\n${ownPackage}` });
  });
  await openApp();
  await page.getByText('Hello driver').waitFor();
});

test('an open page changes at once when a configuration contains another template for it', async ({
  demo,
  page,
}) => {
  // The text is passed as an argument, because the function runs in the page and cannot see
  // variables of the test.
  const configure = (message: string) =>
    demo.evaluate((module, text) => module.configure({ demo: { message: text } }), message);
  await demo.evaluate(({ start }) => start());
  await tap(page, 'Finish the check');
  await page.getByText('Go on').waitFor();

  const text = { type: 'mox-text', attributes: { text: `getViewStepData($element).stepParams.text` } };
  const slots = { default: [text] };
  await configure(JSON.stringify({ type: 'mox-page', attributes: { caption: "'Configured'" }, slots }));
  await page.getByText('Configured').waitFor();
  // The text of the step is still there while the old button is gone: the template was exchanged,
  // but the step and its data were kept.
  expect(await page.getByText('The lights are not checked yet.').count()).toBe(1);
  expect(await page.getByText('Go on').count()).toBe(0);

  // A template may also be plain HTML. Its link calls next on the same view model, so the workflow
  // goes on from the page that was open.
  await configure('<a data-bind="click: $root.next">Back to the menu</a>');
  await tap(page, 'Back to the menu');
  await page.getByText('The app is ready.').waitFor();
});
