/*
 * Drives the configuration tool and the preview of the app inside it, then checks that the
 * ordinary app in the same browser is not affected. Edits go in through the host, by mouse,
 * keyboard or form, and their outcome is read from the preview, the tree, the message line and the
 * undo button. The steps of the first test build on each other: on the page of components, each
 * group of edits is undone completely before the next one begins. The second test embeds the
 * preview in a page of another origin.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Locator, Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import type { LiveConfigInterface } from '../../src/application/liveConfig/liveConfigInterface';
import type { Mox } from '../../src/contracts/mox';
import { expect, pictureFile, test } from './browserTest';

type PreviewWindow = Window & { mox: Mox & { liveConfig: LiveConfigInterface } };

const QUESTION = 'Is the load secured?';

/**
 * Drags with real mouse events. The element is grabbed 8 pixels inside its upper left corner, and
 * `x` and `y` count from the upper left corner of the target, not from its middle. Both elements
 * must be visible, because an invisible one has no box and the call then fails.
 */
async function drag(page: Page, from: Locator, to: Locator, x: number, y: number): Promise<void> {
  const [start, end] = [(await from.boundingBox())!, (await to.boundingBox())!];
  await page.mouse.move(start.x + 8, start.y + 8);
  await page.mouse.down();
  // The mouse arrives 6 pixels above the goal and then sinks in three small moves. With `y` = 12
  // it first stops at 6 and is released at 12, so the target gets several moves before the drop.
  await page.mouse.move(end.x + x, end.y + y - 6, { steps: 5 });
  await page.mouse.move(end.x + x, end.y + y, { steps: 3 });
  await page.mouse.up();
}

/** Opens the page of the configuration tool (the host). Its preview of the app shows the main menu. */
async function openHost(host: Page) {
  await host.setViewportSize({ width: 1200, height: 800 });
  await host.goto('/configurator');
  const app = host.frameLocator('#preview');
  const screen = app.locator('.mox-active-page');
  // The link is looked up again at each click, so the same function works on whichever page is
  // active by then.
  const goOn = () => screen.locator('.mox-footer-navbar a:visible').last().click();
  await screen.getByText('Privacy policy').first().waitFor();
  await goOn();
  await screen.getByPlaceholder('Name').fill('Erika Example');
  await screen.getByPlaceholder('E-Mail').fill('erika@fleet.example');
  await goOn();
  await screen.getByText('Main page').first().waitFor();
  return { screen, press: (name: string) => host.getByRole('button', { name, exact: true }).click() };
}

test('settings and pages can be edited in a preview, which does not affect the app in the same browser', async ({
  readyDriver: driver,
  backend,
  context,
  page,
  pageErrors,
}) => {
  const waiting = await context.newPage();
  // The clock is replaced before the page loads, so that the timers of its start already belong to
  // the test. A minute can then pass at once.
  await waiting.clock.install();
  await waiting.goto('/preview.html');
  await waiting.waitForFunction(() => (window as unknown as PreviewWindow).mox.liveConfig);
  await waiting.clock.fastForward(60_000);
  expect(await waiting.locator('.mox-active-page').innerText()).toContain('Initializing');
  expect(await waiting.getByText('Starting takes unusually long.').count()).toBe(0);

  const host = await context.newPage();
  const { screen, press } = await openHost(host);
  // Devices get these settings from the host, but must keep their own back-end.
  const { core } = await (await host.request.get('/defaultSettings.json')).json();
  expect(core.backendCommunication).toMatchObject({ wifi: { backendUrl: '' }, requestTimeout: 240 });
  // `toMatchObject` ignores additional settings, so the absence of this one needs its own check.
  expect(core.backendCommunication).not.toHaveProperty('backendUrl');

  await waiting.evaluate(() => {
    const { liveConfig } = (window as unknown as PreviewWindow).mox;
    // The list is kept at the window, because later calls of `evaluate` have to read it. The
    // listener is added before `initialize`, so that no event of the start is missed.
    Object.assign(window, { seenEvents: [] });
    liveConfig.onEvent(({ type }) => (window as unknown as { seenEvents: string[] }).seenEvents.push(type));
    // Not awaited, because it only resolves when the clock of this page runs again.
    liveConfig.initialize({ username: 'a b!', value: 2 }, {}, { code: 'de', translations: {} });
  });
  await waiting.clock.resume();
  // The German text shows that the language came with `initialize`.
  await waiting.locator('.mox-active-page').getByText('Datenschutz').first().waitFor();
  const getEvents = () => waiting.evaluate(() => (window as unknown as { seenEvents: string[] }).seenEvents);
  await expect.poll(getEvents).toContain('routing');
  // This is checked after `routing` has arrived. Before that, the list could lack the event just
  // because none had been delivered yet.
  expect(await getEvents(), 'the host knows its own language').not.toContain('language');

  // A page that does not consist of components cannot be edited, and still reacts to clicks.
  await press('Edit this page');
  const message = host.locator('#message');
  await expect.poll(() => message.innerText()).toContain('not found!');
  await screen.getByText('Info menu').click();
  await expect.poll(() => host.locator('#events').innerText()).toContain('"moduleName":"infoMenu"');
  // The first link of the footer leaves the info menu again, since the steps below need the main
  // page.
  await screen.locator('.mox-footer-navbar a:visible').first().click();

  // In a small window, the device is as wide as the window.
  await host.setViewportSize({ width: 700, height: 500 });
  await host.getByLabel('Device').selectOption('Tablet');
  await press('Apply');
  expect(await message.innerText()).toContain('Nothing is selected.');
  await host.getByLabel('Device').selectOption('Handheld');
  // Device and window get their size back before the mouse is used, as the drags below aim at
  // positions on the screen.
  await host.setViewportSize({ width: 1200, height: 800 });

  // The menu changes with its settings.
  const entries = screen.locator('.mox-menu > li:visible');
  // For a moment, a new page is covered, so that the mouse does not reach its elements.
  await entries.filter({ hasText: 'Departure control' }).and(entries.first()).hover();
  await press('Change settings');
  // The first entry is dropped near the top of the third one. It lands behind the former second
  // entry, which moves up to the first place, so the dragged entry now has the index 1 in the path
  // below.
  await drag(host, entries.nth(0), entries.nth(2), 40, 12);
  await expect.poll(() => entries.first().innerText()).toBe('Settings');
  expect(await host.locator('#path').innerText()).toBe('startup/mainpage/entries/1');
  const value = host.getByLabel('Value');
  // Each of the later edits starts from this text, not from the result of the edit before.
  const before = await value.inputValue();
  await value.fill('{');
  await press('Apply');
  expect(await message.innerText()).toContain('This is no JSON.');
  // The closing quote is left out inside a JSON string. The text is still valid JSON and is
  // accepted, but the expression in it cannot be evaluated, so the entry becomes blank and an
  // error is reported.
  await value.fill(before.replace("'menu.vehicleCheck'", "'Check the lorry"));
  await press('Apply');
  await expect.poll(() => entries.nth(1).innerText()).toBe('');
  // `splice(0)` also empties the list, so the check near the end of this test sees just the errors
  // that come later.
  expect(pageErrors.splice(0)).toEqual([expect.stringContaining("i18n: 'Check the lorry\n")]);
  await value.fill(before.replace("'menu.vehicleCheck'", "'Check the lorry'"));
  await press('Apply');
  await expect.poll(() => entries.nth(1).innerText()).toBe('Check the lorry');

  // The page, the tree and the undo button show the same state after each step.
  await press('Open the page of components');
  await screen.getByText(QUESTION).waitFor();
  await press('Edit this page');
  // Compares three views in one poll, so they have to agree at the same moment. For the question
  // and "Yes", the tree must read mox-page, mox-text, mox-button, mox-footer-button.
  const shows = async (texts: string[], canUndo: boolean) => {
    const kinds = texts.map((text) => (text === 'Yes' ? 'mox-button' : 'mox-text'));
    await expect
      .poll(async () => [
        await screen.locator('.mox-page-content span').allInnerTexts(),
        await host.locator('#tree a').allInnerTexts(),
        await host.locator('#undo').isEnabled(),
      ])
      .toEqual([texts, ['mox-page', ...kinds, 'mox-footer-button'], canUndo]);
  };
  const question = screen.getByText(QUESTION);
  const newText = screen.getByText('text', { exact: true });
  // The first entry is the state before any action, and `steps[index + 1]` is the state after
  // `actions[index]`. Pasting and deleting cancel each other out, which is why the last state
  // equals the third.
  const steps = [
    [QUESTION, 'Yes'],
    [QUESTION, 'Yes', 'text'],
    ['text', QUESTION, 'Yes'],
    ['text', 'text', QUESTION, 'Yes'],
    ['text', QUESTION, 'Yes'],
  ];
  // These are functions, so that each drag measures its elements when its turn comes. A drop 200
  // pixels below the top of the question adds the text at the end, one 3 pixels below it puts the
  // text before the question. Pasting and deleting then rely on the text still being selected.
  const actions = [
    () => drag(host, host.locator('#drawer span').first(), question, 20, 200),
    () => drag(host, newText, question, 12, 3),
    () => host.keyboard.press('Control+c').then(() => host.keyboard.press('Control+v')),
    () => host.keyboard.press('Delete'),
  ];
  await shows(steps[0], false);
  for (const [index, act] of actions.entries()) {
    await act();
    await shows(steps[index + 1], true);
  }
  await host.screenshot({ path: pictureFile('configurator') });
  // Four actions need four undo steps. After the last one the index is 0, and the button must be
  // disabled.
  for (const index of [3, 2, 1, 0]) {
    await host.keyboard.press('Control+z');
    await shows(steps[index], index > 0);
  }

  // Two components with different sizes get the same size, which stays a number.
  await host.evaluate(
    "api.selectTreeNodes([0, 1].map((index) => ({ data: { path: 'slots/default/' + index } })))",
  );
  const size = host.locator('#attributes label', { hasText: /^size/ }).locator('input');
  await expect.poll(() => size.inputValue()).toBe('');
  await size.fill('4');
  await size.press('Tab');
  // The button becomes enabled when the edit has reached the host, so the sizes are read after
  // that.
  await expect.poll(() => host.locator('#undo').isEnabled()).toBe(true);
  // Reads the stored text instead of the rendered page. A size that had become a string would show
  // up as "4" in quotes and fail the comparison.
  const getSizes = () =>
    host.evaluate<string[]>(`getAt('masterData/templates/' + PAGE).match(/"size":[^,}]+/g)`);
  expect(await getSizes()).toEqual(['"size":4', '"size":4']);
  await press('Undo');
  // A single undo leads back to the start and disables the button, so the change of both
  // components counts as one step.
  await shows(steps[0], false);

  // The first edit is a typing error. The page cannot be shown, but the edit can be undone.
  await question.click({ force: true });
  const text = host.locator('#attributes label', { hasText: /^text/ }).locator('input');
  await text.fill("'Is it");
  await text.press('Tab');
  await expect.poll(() => host.locator('#undo').isEnabled()).toBe(true);
  await press('Undo');
  await shows(steps[0], false);
  await press('Redo');
  await expect.poll(() => host.locator('#undo').isEnabled()).toBe(true);
  // The click moves the focus into the preview, so the shortcut is pressed there and not in the
  // host. `force` skips the checks whether the element can be clicked, as the page cannot be shown
  // at this time.
  await screen.click({ position: { x: 100, y: 400 }, force: true });
  await host.keyboard.press('Control+z');
  await shows(steps[0], false);
  const reported = expect.stringContaining('MOXError');
  // The typing error is applied twice, by the edit and by the redo, and is reported once for each.
  expect(pageErrors.splice(0)).toEqual([reported, reported]);

  // By then, each app has sent the errors in its log, if it sends them at all.
  await host.waitForTimeout(5500);
  await host.close();
  await waiting.close();
  // This page has been open since the start and shares the storage of its context with the pages
  // just closed. It must still start and complete a check.
  await page.reload();
  await driver.sees('mainpage', 'Main page');
  await driver.startsCheck();
  await driver.touchCell(4);
  expect(await driver.signsOff()).toBe('Departure check successfully finished!');
  expect(JSON.stringify(backend.requests)).not.toMatch(/LiveConfig|LVCNFG/);
});

test('a page of another origin is notified that there is a preview, but has no access to it', async ({
  backend,
  page,
}) => {
  // The script stands before the frame, so it already listens when the preview sends its message.
  // The empty icon spares the server a request.
  const body = `<!DOCTYPE html><link rel="icon" href="data:,"><script>
    var messages = [];
    onmessage = function (event) { messages.push(event.data); };
    </script><iframe src="${backend.url}/preview.html" allow="screen-wake-lock"></iframe>`;
  const server = createServer((_, response) => {
    response.writeHead(200, { 'content-type': 'text/html' }).end(body);
  });
  // Port 0 lets the system choose a free port, which is read from the server afterwards. A server
  // of its own gives the page another origin than the preview.
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}`);
  const messages = () => page.evaluate('messages');
  await expect.poll(messages).toEqual([{ type: 'liveConfig-ready' }]);
  // Not awaited here, because the next line expects the promise to be rejected.
  const access = page.evaluate(() => (frames[0] as PreviewWindow).mox.liveConfig.getTree());
  await expect(access).rejects.toThrow('cross-origin');
  expect(await messages()).toHaveLength(1);
});
