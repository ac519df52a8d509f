// @vitest-environment jsdom
import { observableArray } from 'knockout';
import { expect, test } from 'vitest';
import { showPage, update } from './testing/testPage';

test('a virtual list that is disabled shows all its entries', () => {
  const rows = observableArray(Array.from({ length: 100 }, (_, index) => index));
  const { find } = showPage(
    '<ul data-bind="virtual-foreach: { data: rows, enabled: false }"><li data-bind="text: $data"></li></ul>',
    { rows },
  );
  // With `enabled: false` the element is handed to the plain `foreach`, which renders without a
  // window.
  expect(find('ul').children).toHaveLength(100);
  rows.push(100);
  // Runs the pending binding updates now, so that the pushed entry is in the document before the
  // check.
  update();
  expect(find('ul').lastElementChild?.textContent).toBe('100');
});
