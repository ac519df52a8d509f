/*
 * Runs layout functions in a real browser page and compares what is drawn with small text
 * pictures. Each string stands for one grid row of twelve columns: a repeated letter is one
 * component as wide as its run, and a dot is a free column. The later tests render whole pages and
 * check which elements appear, how header, content and footer share the screen, and what survives
 * a template change.
 */
import { expect, pictureFile, test } from './browserTest';

const PAGES = 'test/browser/pages.ts';
type Pages = typeof import('./pages');

test('a grid shows the rows of its template, however wide the page is', async ({ loadModule, page }) => {
  const pages = await loadModule<Pages>(PAGES);
  const rows = [
    'aaaaaabbbbbb',
    'c.dd...eeee.',
    'fghijklmnopq',
    '..........rs',
    'ttttuuuuvvvv',
    '.....w......',
  ];
  // None of these widths is divisible by twelve (333 = 27 × 12 + 9), so a layout that only works
  // with whole-pixel columns would show here.
  for (const width of [333, 400, 1021]) {
    await page.setViewportSize({ width, height: 600 });
    const shown = await pages.evaluate(
      ({ drawLayout, makeGrid }, rows) => drawLayout(makeGrid(...rows)),
      rows,
    );
    expect(shown).toEqual(rows);
  }
});

test('a component is added where it is dropped, as far as there is room', async ({ loadModule }) => {
  const pages = await loadModule<Pages>(PAGES);
  // The second row is full, so a drop on the first has to open a new row. At y 0.3 it goes above
  // that row, at y 0.7 below it.
  const two = ['aaaa........', 'bbbbbbbbbbbb'];
  // Columns and rows of the drop count from the top left corner of the grid.
  const drops: [rows: string[], x: number, y: number, size: number, result: string[]][] = [
    [[], 5.5, 0, 4, ['.....nnnn...']],
    [['aaaa........'], 6.5, 0.5, 4, ['aaaa..nnnn..']],
    [['aaaaaaaaa...'], 11.5, 0.5, 12, ['aaaaaaaaannn']],
    [['aa.......bbb'], 4.5, 0.5, 3, ['aa..nnn..bbb']],
    [two, 2.5, 0.3, 2, ['..nn........', ...two]],
    [two, 2.5, 0.7, 12, ['aaaa........', 'nnnnnnnnnnnn', 'bbbbbbbbbbbb']],
    [['aaaa........'], 2.5, 9, 6, ['aaaa........', '..nnnnnn....']],
  ];
  // A drop at x 11.5 with size 12 finds only columns 9 to 11 free, so the component shrinks to 3
  // and starts at 9. A drop at y 9, far below the last row, appends one row.
  const found = await pages.evaluate(
    ({ drop }, drops) => drops.map(([rows, x, y, size]) => drop(rows, { x, y }, { size })),
    drops,
  );
  expect(found).toEqual(drops.map(([, , , , result]) => result));
});

test('a moved component keeps its position relative to the mouse', async ({ loadModule }) => {
  const pages = await loadModule<Pages>(PAGES);
  // The grab offset counts as a share of the component's width: 9.5 - 0.8 × 4 = 6.3 puts 'a' at
  // column 6, and 3.5 - 0.8 × 2 = 1.9 puts 'b' at column 2.
  const found = await pages.evaluate(({ drop }) => {
    const rows = ['aaaabb......', 'cccccccccccc'];
    return [
      drop(rows, { x: 9.5, y: 0.5 }, { name: 'a', grabOffset: { x: 0.8, y: 0 } }),
      drop(rows, { x: 3.5, y: 1.7 }, { name: 'b', grabOffset: { x: 0.8, y: 0 } }),
    ];
  });
  expect(found).toEqual([
    ['....bbaaaa..', 'cccccccccccc'],
    ['aaaa........', 'cccccccccccc', '..bb........'],
  ]);
});

test('every kind of component can be shown as the editor adds it', async ({ loadModule, page }) => {
  const pages = await loadModule<Pages>(PAGES);
  const count = await pages.evaluate(({ getKinds, showPage }) => {
    const kinds = getKinds();
    showPage(
      kinds.map((type) => ({ type, attributes: { size: 6 } })),
      [{ type: 'mox-footer-button' }],
    );
    return kinds.length;
  });
  expect(count).toBe(24);
  // The selector compares the start of the whole class attribute, so col-6 has to be the first
  // class of an element.
  expect(await page.locator('.mox-active-page [class^=col-6]').count()).toBe(24);
  await page.screenshot({ path: pictureFile('all components') });
});

test('a page fills the screen, and keeps its scroll position when its template changes', async ({
  loadModule,
  page,
}) => {
  const pages = await loadModule<Pages>(PAGES);
  const show = (lines: number, isNew = true) =>
    pages.evaluate(
      ({ showPage, changePage }, [lines, isNew]) =>
        (isNew ? showPage : changePage)(
          Array(lines).fill({ type: 'mox-text', attributes: { text: "'line'" } }),
          [{ type: 'mox-footer-button', attributes: { style: { height: '3em' } } }],
        ),
      [lines, isNew] as const,
    );
  const getBoxes = () =>
    page.evaluate(() =>
      ['header', '.mox-page-content', 'footer'].map((part) => {
        const { top, bottom } = document.querySelector(`.mox-active-page ${part}`)!.getBoundingClientRect();
        return [Math.round(top), Math.round(bottom)];
      }),
    );
  await show(3);
  const boxes = await getBoxes();
  const [[top, headerEnd], content, [footerStart, bottom]] = boxes;
  expect([top, content, bottom]).toEqual([0, [headerEnd, footerStart], 720]);

  // A hundred lines must leave the three boxes where they were, so the content scrolls instead of
  // pushing the footer down.
  await show(100);
  expect(await getBoxes()).toEqual(boxes);
  const scrolled = page.locator('.mox-active-page .mox-page-content');
  await scrolled.evaluate((element) => element.scrollTo(0, 300));
  // Eighty lines are still long enough to scroll to 300. With a short page the browser itself
  // would reduce the position.
  await show(80, false);
  expect(await scrolled.evaluate(({ scrollTop }) => scrollTop)).toBe(300);
  expect(await page.locator('.mox-page:visible').count()).toBe(1);
});
