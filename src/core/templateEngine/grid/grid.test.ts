// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { Attributes, TemplateNode } from '../template';
import { drawGrid, makeContainer, makeGrid } from '../testing/layout';

// Drawings show twelve columns per row: letters for a component, dots for free columns. In the
// second case the removed cell has 1 free column before it, 3 of its own and 2 after it. Its right
// neighbour gets the sum, 6, as its offset and still begins at column 2 + 6 = 8.
test.each([
  ['the right neighbour keeps its place', ['aaaaaabbbbbb'], 0, ['......bbbbbb']],
  ['both neighbours keep their places', ['aa.bbb..cccc'], 1, ['aa......cccc']],
  ['the end of the row stays free', ['aaaa..bb....', 'cccccccccccc'], 1, ['aaaa........', 'cccccccccccc']],
  [
    'an empty row disappears',
    ['aaaaaabbbbbb', 'cc..........', 'dddddddddddd'],
    2,
    ['aaaaaabbbbbb', 'dddddddddddd'],
  ],
])('after a component was removed, %s', (_, before, index, after) => {
  const grid = makeGrid(...before);
  const removed = makeContainer(grid).removeChild('default', index);
  expect(drawGrid(grid)).toEqual(after);
  expect(drawGrid(grid).join('')).not.toContain(removed?.attributes?.name);
});

// Between its neighbours the component has 6 columns, so size 13 shrinks to 6 and takes up the
// offset too. With size 2 the offset can be 4 at most, which is what 9 becomes, whereas 12 falls
// back to 0.
test.each<[change: string, values: Attributes, after: string[]]>([
  ['wider', { size: 4 }, ['aa.bbbb.cccc']],
  ['as wide as there is room', { size: 13 }, ['aabbbbbbcccc']],
  ['further right', { offset: 4 }, ['aa....bbcccc']],
  ['too far right', { offset: 9 }, ['aa....bbcccc']],
  ['out of range, back to the default', { offset: 12 }, ['aabb....cccc']],
  ['with the same columns in all', { size: 3, offset: 0 }, ['aabbb...cccc']],
  ['with free columns after it, which its neighbour has already', { offsetRight: 2 }, ['aa.bb...cccc']],
])('a component becomes %s', (_, values, after) => {
  const grid = makeGrid('aa.bb...cccc');
  const [, component] = makeContainer(grid).getSlots().default;
  component.setAttributes(values);
  expect(drawGrid(grid)).toEqual(after);
});

// Rows are found by adding up columns. Without free columns stored after the first component, 4 +
// 4 would fit into twelve and the second row would move up into the first.
test('the last component of a row keeps the rest of it free', () => {
  const grid = makeGrid('aa..........', 'bbbb........');
  makeContainer(grid).getSlots().default[0].setAttributes({ size: 4 });
  expect(drawGrid(grid)).toEqual(['aaaa........', 'bbbb........']);
});

test('paddings without a unit are in "em"', () => {
  const grid = makeGrid('aaaaaaaaaaaa');
  const [component] = makeContainer(grid).getSlots().default;
  component.setAttributes({ paddingLeft: '1,5', paddingRight: '2px', paddingTop: '', paddingBottom: 'auto' });
  expect(grid.slots?.default[0].attributes).toMatchObject({
    paddingLeft: '1.5em',
    paddingRight: '2px',
    paddingBottom: 'auto',
  });
});

// The cases give the grid, the indexes to copy, the index to insert after, and the result. In the
// last one, index 2 stands for its whole row, so the copies follow index 3. They come in grid
// order, although 3 is listed before 1.
test.each<[string[], number[], number, string[]]>([
  [['aa.bb...cccc', 'dddddddddddd'], [1, 2], 0, ['aa.bb...cccc', '...bb...cccc', 'dddddddddddd']],
  // The row has room for the copy, but the copy still begins a new one.
  [['aa..........', 'dddddddddddd'], [0], 0, ['aa..........', 'aa..........', 'dddddddddddd']],
  [
    ['aaaaaabbbbbb', 'cc..dd......'],
    [3, 1],
    2,
    ['aaaaaabbbbbb', 'cc..dd......', '......bbbbbb', '....dd......'],
  ],
])('copies keep their columns in new rows: %j', (before, indexes, index, after) => {
  const grid = makeGrid(...before);
  // Templates written by hand do not fill their rows.
  for (const node of grid.slots?.default ?? []) delete node.attributes?.offsetRight;
  // Made after the deletions, so that adding the copies has to fill the row itself.
  const container = makeContainer(grid);
  const copies = container.copyChildren('default', indexes);
  const added = makeContainer(grid).addChildrenAfterIndex('default', copies, index);
  expect(drawGrid(grid)).toEqual(after);
  expect(added?.map((place) => grid.slots?.default[place])).toEqual(copies);
});

test('changes of a missing child or slot are ignored', () => {
  const grid: TemplateNode = makeGrid('aaaaaaaaaaaa');
  const container = makeContainer(grid);
  // Entries are evaluated in order, so the drawing shows the grid after all four calls.
  expect([
    container.removeChild('default', 1),
    container.removeChild('other', 0),
    container.addChildrenAfterIndex('other', [], 0),
    container.copyChildren('other', [0]),
    drawGrid(grid),
  ]).toEqual([undefined, undefined, undefined, [], ['aaaaaaaaaaaa']]);
});
