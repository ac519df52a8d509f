// @vitest-environment jsdom
import { applyBindings } from 'knockout';
import { expect, test } from 'vitest';
import { settingsElements } from './settingsElements';

/**
 * Has the prefix by which getDataByElement recognises a template. The name "own" in the page below
 * lacks it.
 */
const FOUND = 'masterData/templates/check/list';

document.body.innerHTML = `
  <div class="mox-active-page">
    <h1 data-settings="caption"></h1>
    <ul data-settings="menu.entries">
      <li data-settings-index="0"></li><li data-settings-index="1"><a><i data-settings="icon"></i></a></li>
      <li data-settings-index="2"></li><li data-settings-index="3"></li>
    </ul>
    <p data-settings="title, text"></p>
    <nav data-settings-root="core.footer"></nav>
    <div data-mox-template-name="${FOUND}"><b></b><em data-mox-template-name="own"></em></div>
  </div><aside></aside>`;
const page = document.body.firstElementChild!;
// Binds just the page, so the aside next to it has no view model. The dots of the path become
// slashes: "startup/main".
applyBindings({ viewGetSettingsPath: () => 'startup.main' }, page);
const find = (selector: string) => document.querySelector(selector)!;

/** The entries are shown in rows of two. Each is 100 wide and 50 high. */
const entries = [...page.querySelectorAll('li')];
/**
 * jsdom does no layout, and entries without height would be skipped as hidden. Index 3 gets x 100
 * and y 50.
 */
const placeOf = (index: number) => new DOMRect((index % 2) * 100, Math.floor(index / 2) * 50, 100, 50);
entries.forEach((entry, index) => {
  entry.getBoundingClientRect = () => placeOf(index);
});

// The icon inside the second entry yields the entry itself, because the search goes from the
// outside inwards and ends at the first index.
test.each([
  ['h1', 'h1', [{ path: 'startup/main/caption' }], undefined],
  ['li:nth-child(2) i', 'li:nth-child(2)', [{ path: 'startup/main/menu/entries', index: 1 }], undefined],
  ['p', 'p', [{ path: 'startup/main/title' }, { path: 'startup/main/text' }], undefined],
  ['nav', 'nav', [{ path: 'core/footer' }], undefined],
  ['b', 'div div', [], FOUND],
])('%s shows settings', (selector, shown, settings, template) => {
  expect(settingsElements.getDataByElement(find(selector))).toEqual({
    element: find(shown),
    settings,
    template,
  });
});

// The inner template name replaces the outer one, so the em element does not report the template
// around it.
test('an element without settings or without a view model has no data', () => {
  expect(settingsElements.getDataByElement(find('em'))).toBeUndefined();
  expect(settingsElements.getDataByElement(find('aside'))).toBeUndefined();
});

// At 250, 10 the pointer is right of the first row, so the entry goes before the first one of the
// next row, index 2. Behind or below the last row it gets 3 + 1 = 4.
test.each([
  [50, 10, 0],
  [150, 10, 1],
  [250, 10, 2],
  [250, 60, 4],
  [50, 200, 4],
])('an entry that is dropped at %i, %i gets the index %i', (x, y, index) => {
  const list = find('ul');
  expect(settingsElements.getIndexFromPoint(list, x, y)).toBe(index);
  const path = 'startup/main/menu/entries';
  expect(settingsElements.dropElementAtPoint(['other', path], x, y)).toEqual({ path, index });
  // Entry 1 leaves its old place first, so later indexes shrink by one: 4 becomes 3, and 2 becomes
  // 1, where it already was.
  const [entry] = settingsElements.getElementFromPath({ path, index: 1 });
  expect(settingsElements.moveElementToPoint(entry, x, y)).toEqual({
    path,
    index: index > 1 ? index - 1 : index,
  });
});

test('the first entry of an empty list gets the index 0', () => {
  expect(settingsElements.getIndexFromPoint(find('nav'), 5, 5)).toBe(0);
});
