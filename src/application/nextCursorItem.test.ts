import { expect, test } from 'vitest';
import { type Box, type Direction, findNextCursorItem } from './nextCursorItem';

/**
 * Returns the boxes of a picture such as "aab": equal letters side by side are one wide box. Neighbouring boxes touch.
 * The picture is below the header of the page.
 */
function draw(picture: string): Map<string, Box> {
  const boxes = new Map<string, Box>();
  picture
    .trim()
    .split('\n')
    .forEach((line, row) => {
      const top = 50 + row * 10;
      for (const { 0: name, index } of line.trim().matchAll(/(\w)\1*/g))
        boxes.set(name, {
          left: index * 10,
          right: (index + name.length) * 10,
          top,
          bottom: top + 10,
        });
    });
  return boxes;
}

const list = draw(`
  aaaa
  bbbb
  cccc
`);
const form = draw(`
  aaa.bbb
  cccccccc
  ddd.eee
  ....fff
`);
const tiles = draw(`
  aa.bb
  cc.dd
`);
const areas = draw(`
  abbbb
  cdddd
`);

test.each<[string, Map<string, Box>, string, Direction, string]>([
  ['the next one below', list, 'aaaa', 'down', 'bbbb'],
  ['the first one, down from the last', list, 'cccc', 'down', 'aaaa'],
  ['the last one, up from the first', list, 'aaaa', 'up', 'cccc'],
  ['the first one of the page if there was no cursor', form, '', 'down', 'aaa'],
  ['the next one in the row', form, 'aaa', 'right', 'bbb'],
  ['the first one of the row, right from its last', form, 'bbb', 'right', 'aaa'],
  ['the leftmost one of the next row', form, 'cccccccc', 'down', 'ddd'],
  ['the one straight below, past the left column', form, 'eee', 'down', 'fff'],
  ['the next row if nothing is straight below', form, 'ddd', 'down', 'fff'],
  ['the tile below', tiles, 'bb', 'down', 'dd'],
  ['the one straight below, not its neighbour', areas, 'bbbb', 'down', 'dddd'],
  ['the tile at the other end of the column', tiles, 'bb', 'up', 'dd'],
  ['the row above', form, 'fff', 'up', 'eee'],
  ['no other one if it is alone in its row', list, 'aaaa', 'left', ''],
])('the cursor goes to %s', (_name, boxes, from, direction, to) => {
  const nowhere = { left: 0, right: 0, top: 0, bottom: 0 };
  const index = findNextCursorItem(direction, boxes.get(from) ?? nowhere, [...boxes.values()]);
  expect([...boxes.keys()][index] ?? '').toBe(to);
});
