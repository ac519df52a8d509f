/*
 * Presses real keys and checks which element is highlighted, what the fields contain and which
 * button was pressed, which the title of the page tells. Each test first fills the page through
 * show, whose second argument is the footer. The clock is stopped before the module is loaded, so
 * a key counts as held for long only if a test lets the time pass.
 */
import type { Page } from 'playwright-core';
import { test as browserTest, expect, stopClock } from './browserTest';

type CursorPage = typeof import('../../src/application/testing/cursorPage');

const test = browserTest.extend('cursorPage', async ({ loadModule, page }) => {
  await stopClock(page);
  const cursorPage = await loadModule<CursorPage>('src/application/testing/cursorPage.ts');
  await cursorPage.evaluate(({ start }) => start());
  return {
    // A function in the page takes a single argument, so both texts travel in one array.
    show: (content: string, footer = '') =>
      cursorPage.evaluate(({ showPage }, values) => showPage(values[0], values[1]), [content, footer]),
    blockInput: (blocked: boolean) =>
      cursorPage.evaluate((module, value) => module.blockInput(value), blocked),
  };
});

/** In milliseconds. */
const LONG_PRESS = 1000;

/** Presses keys one after another. Returns the id of the highlighted element after each of them. */
async function press(page: Page, ...keys: string[]): Promise<string[]> {
  const positions: string[] = [];
  for (const key of keys) {
    await page.keyboard.press(key);
    // Read at once, without polling: the highlight has to move while the key is being handled.
    positions.push(await page.evaluate(() => document.querySelector('.mox-cursor')?.id ?? ''));
  }
  return positions;
}

const getValues = (page: Page) =>
  page.evaluate(() =>
    Array.from(document.querySelectorAll('input, textarea'), (field) => (field as HTMLInputElement).value),
  );

const getFocus = (page: Page) => page.evaluate(() => document.activeElement?.id ?? '');

test('arrow keys and Tab move a highlight between usable elements, and Enter presses one', async ({
  cursorPage,
  page,
}) => {
  await cursorPage.show(
    `<p style="margin-top: 20px"><span id="text">text</span></p>
     <div id="row"><div id="cell"><a id="a" class="mox-btn">A</a></div> <a id="b" data-bind="click: x">B</a></div>
     <p><a id="off" class="mox-btn" disabled="true">off</a> <a class="mox-btn" style="display: none">gone</a></p>
     <div class="mox-header"><a class="mox-btn">head</a></div>
     <p><canvas tabindex="0"></canvas><input id="c" tabindex="-1"><input id="d"></p>`,
    '<a>next</a>',
  );
  // There is no highlight before the first arrow key or Tab, so these keys have no target.
  expect(await press(page, 'Enter', 'x')).toEqual(['', '']);
  // The plain text, the disabled and the invisible button, the header, the canvas and the field
  // with tabindex -1 are skipped. After the last stop, the highlight returns to the first.
  expect(await press(page, 'ArrowDown', 'ArrowDown', 'Tab', 'ArrowDown')).toEqual(['a', 'b', 'd', 'a']);
  const within = await page.evaluate(() =>
    Array.from(document.querySelectorAll('.mox-cursor-within'), ({ id }) => id),
  );
  // The highlighted element and the elements around it carry this class, from the outside to the
  // inside.
  expect(within).toEqual(['row', 'cell', 'a']);
  await press(page, 'Enter');
  await page.evaluate(() => document.querySelector('.mox-cursor')?.setAttribute('disabled', 'true'));
  await press(page, 'Enter');
  await cursorPage.blockInput(true);
  // While input is blocked, the highlight stays where it is. Of the three times Enter is pressed,
  // only the first finds a usable button.
  expect(await press(page, 'ArrowDown', 'Enter')).toEqual(['a', 'a']);
  expect(await page.title()).toBe('A');
});

test('Enter edits a field, and typing replaces the text of a highlighted field', async ({
  cursorPage,
  page,
}) => {
  await cursorPage.show('<p><input id="a" value="old"></p><p><input id="b" value="kept"></p>', '<a>next</a>');
  // The keys before Enter must not touch the text. Then End and "!" give "old!", and ArrowLeft
  // puts "?" before the last character: "old?!".
  await press(page, 'ArrowDown', 'Shift', 'Control', 'Escape', 'F5', 'Enter', 'End', '!', 'ArrowLeft', '?');
  expect(await getValues(page)).toEqual(['old?!', 'kept']);
  await press(page, 'Enter');
  expect(await getFocus(page)).toBe('');
  // The field is highlighted but not being edited, so "N" replaces the whole text and the next
  // letters continue it. ArrowDown leaves the field, and Backspace empties the next one at once.
  expect(await press(page, 'N', 'e', 'w', 'ArrowDown', 'Backspace')).toEqual(['a', 'a', 'a', 'b', 'b']);
  expect([await getValues(page), await page.title()]).toEqual([['New', ''], '']);
});

test('typing does not change a checkbox or a read-only field', async ({ cursorPage, page }) => {
  await cursorPage.show('<p><input value="fixed" readonly></p><p><input value="tick" type="checkbox"></p>');
  // A checkbox has a value too, so treating it like a text field would turn "tick" into "x".
  await press(page, 'ArrowDown', 'x', 'ArrowDown', 'x');
  expect(await getValues(page)).toEqual(['fixed', 'tick']);
});

test('Enter in the only field of a page presses the last button of the footer, unless it is disabled', async ({
  cursorPage,
  page,
}) => {
  // In the first case, the last button is invisible, so the one before it counts. In the second,
  // the last one is disabled, and the one before it must not be pressed instead.
  for (const [footer, title] of [
    ['<a>prev</a><a>next</a><a style="display: none">gone</a>', 'next'],
    ['<a>prev</a><a disabled="true">next</a>', ''],
  ]) {
    await cursorPage.show('<input id="a">', footer);
    await press(page, 'ArrowDown', 'Enter');
    expect(await page.title()).toBe(title);
  }
});

test('holding Enter presses a button only once, so that it does not press one of the next page', async ({
  cursorPage,
  page,
}) => {
  await cursorPage.show('<input id="a">', '<a>next</a>');
  await press(page, 'ArrowDown');
  // Pressing a key again without releasing it produces the repeated events of a held key.
  for (let turn = 0; turn < 3; turn++) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  expect(await page.title()).toBe('next');
});

test('a text area handles all keys until Enter is held or Tab is pressed', async ({ cursorPage, page }) => {
  await cursorPage.show(
    '<p><textarea id="a"></textarea></p><p><input type="number" id="b" value="5"></p><input id="c">',
  );
  // Enter adds a line break here, and the arrow keys move within the text, so the highlight stays.
  await press(page, 'ArrowDown', 'x', 'Enter', 'y', 'Enter', 'ArrowUp', 'ArrowDown');
  expect(await getValues(page)).toEqual(['x\ny\n', '5', '']);
  await page.keyboard.down('Enter');
  await page.clock.runFor(LONG_PRESS);
  expect(await getFocus(page)).toBe('');
  await page.keyboard.up('Enter');
  // Leaving the text area this way also removes the line break that was typed at the end before.
  expect((await getValues(page))[0]).toBe('x\ny');

  expect(await press(page, 'y', 'Tab')).toEqual(['a', 'b']);
  // After Enter, the number field is being edited. ArrowUp then belongs to the field and raises 5
  // to 6 instead of moving the highlight.
  expect(await press(page, 'Enter', 'ArrowUp')).toEqual(['b', 'b']);
  expect((await getValues(page))[1]).toBe('6');
});

test('if there is no other field, Tab does not change a text, and typing continues it', async ({
  cursorPage,
  page,
}) => {
  await cursorPage.show('<textarea></textarea>');
  // Tab finds no other field and ends nothing, so "y" is added to "x". After a real change of
  // fields, typing would replace the text.
  await press(page, 'ArrowDown', 'x', 'Tab', 'y');
  expect(await getValues(page)).toEqual(['xy']);
});

test('a tap moves the highlight, and an arrow key scrolls if there is no further element', async ({
  cursorPage,
  page,
}) => {
  await cursorPage.show(
    '<p><input id="a"></p><div class="mox-btn" id="b"><i id="icon">B</i></div><input id="c"><p style="height: 900px">',
  );
  await press(page, 'ArrowDown');
  await page.click('#icon');
  // The tap hits the icon, but the highlight goes to the button around it. Shift changes nothing
  // and only serves to read the position.
  expect(await press(page, 'Shift')).toEqual(['b']);
  await page.click('#c');
  expect([await press(page, 'z'), await getValues(page)]).toEqual([['c'], ['', 'z']]);

  await cursorPage.show('<input id="a"><p style="height: 900px">');
  // The first key highlights the field. The other two find no further element and scroll the
  // content, by 40 pixels in total.
  await press(page, 'ArrowDown', 'ArrowDown', 'ArrowDown');
  await expect
    .poll(() => page.evaluate(() => document.querySelector('.mox-page-content')?.scrollTop))
    .toBe(40);
});
