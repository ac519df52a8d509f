/*
 * Checks how settings of checkpoints are merged and how click parameters are written as text.
 */
import { expect, test } from 'vitest';
import { perCheckpoint } from './checkpoints';
import { routeTo, stepTo } from './clicks';

test('a checkpoint only differs in the given values', () => {
  // Both checkpoints start from one block object, so the unchanged `NEUTRAL` also proves that
  // merging leaves that block alone.
  const blocks = perCheckpoint(
    ['NEUTRAL', 'SERVICE'],
    () => ({
      title: 'title',
      list: { rows: [1, 2], sorted: true },
      menu: { entries: ['a'] },
    }),
    { SERVICE: { list: { rows: [] }, menu: { entries: ['b'] } } },
  );
  expect(blocks).toEqual({
    NEUTRAL: { title: 'title', list: { rows: [1, 2], sorted: true }, menu: { entries: ['a'] } },
    SERVICE: { title: 'title', list: { rows: [], sorted: true }, menu: { entries: ['b'] } },
  });
});

test('click parameters are spelled as configurations spell them', () => {
  expect(stepTo('setUnitRemark', {}).attr).toBe(
    `{'data-mox-params': '{"result": "setUnitRemark", "resultAddInfo": {}}'}`,
  );
  // Without more information the key disappears, because JSON leaves out undefined members.
  expect(stepTo('registerNewItem').attr).toBe(`{'data-mox-params': '{"result": "registerNewItem"}'}`);
  // JSON turns the line break into `\n`, so `json` does not take it for layout; quoting then
  // doubles the backslash.
  expect(routeTo('directMessage', { lines: ["Driver's", '{\n'], view: false }).attr).toBe(
    String.raw`{href: 'directMessage', 'data-mox-params': '{"lines": ["Driver\'s", "{\\n"], "view": false}'}`,
  );
});
