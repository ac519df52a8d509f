// @vitest-environment jsdom
import { observable } from 'knockout';
import { expect, test } from 'vitest';
import { parseText } from '../parseText';
import { showPage, update } from './testing/testPage';

test('expressions in attributes become bindings', () => {
  const name = observable('A');
  const { page, find } = showPage(
    `<a title="Plate {{ name }}, {{ missing }}" class="{{ name }}" style="width: {{ width }}px" id="{a}"></a>
     <input value="{{ name }}">`,
    { name, missing: null, width: 7 },
  );
  const link = find('a');
  // `missing` is null and joins as an empty string, which leaves "Plate A, ". The style has text
  // around its expression, so it is set through `attr.style`. Single braces are no expression.
  expect([link.title, link.className, link.style.width, link.id]).toEqual(['Plate A, ', 'A', '7px', '{a}']);
  const input = find<HTMLInputElement>('input');
  // An expression that fills the whole attribute becomes the binding `value`, which also writes
  // back: "B" reaches `name`, and from there the title of the link.
  input.value = 'B';
  input.dispatchEvent(new Event('change'));
  update();
  expect(page.querySelector('a')?.title).toBe('Plate B, ');
});

test('an event calls its handler as a method of the owner', () => {
  const calls: unknown[][] = [];
  const entry = {
    open(this: unknown, ...values: unknown[]) {
      calls.push([this, ...values]);
    },
  };
  // `entry.open` is a plain path, so it is wrapped and keeps `entry` as `this`. The function
  // expression is left as it is and passes its own argument.
  const { page, find, viewmodel } = showPage(
    `<p data-bind="event.pageactive: entry.open, click: function (data) { entry.open(data.entry) }"></p>`,
    { entry },
  );
  const event = new Event('pageactive');
  find('p').dispatchEvent(event);
  find('p').click();
  expect(calls).toEqual([
    [entry, viewmodel, event],
    [entry, entry],
  ]);
  expect(page.textContent).toBe('');
});

test('no expression in a message is executed, wherever it is', () => {
  const ran: string[] = [];
  // A tagged template calls `push` without parentheses, so the expression fits inside those of the
  // link.
  const run = 'ran.push`here`';
  const message = `[link](x:{{${run}}}) ![{{${run}}}](x) {{${run}}} <b title="{{${run}}}">`;
  const { find } = showPage('<p data-bind="dynhtml: markup"></p>', { ran, markup: parseText(message) });
  // The braces have survived as text, so the empty `ran` below does not merely mean that the
  // expression was lost.
  expect(find('a').getAttribute('href')).toContain('{{');
  expect(ran).toEqual([]);
});
