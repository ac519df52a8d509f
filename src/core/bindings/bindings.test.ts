// @vitest-environment jsdom
import { observable, observableArray, removeNode } from 'knockout';
import { expect, test, vi } from 'vitest';
import { Camera } from '../../contracts/camera';
import { Container } from '../dependencyInjection';
import { press, showPage, update } from './testing/testPage';

const ENTER = 13;
const TAB = 9;

test('keys call their handlers with the data of the row', () => {
  const calls: unknown[] = [];
  const rows = [{ no: 'A' }];
  const { find } = showPage(
    `<!-- ko foreach: rows --><input data-bind="enter: $root.call, arrowUp: function (row) { $root.call(row, 'up') }">
     <!-- /ko -->`,
    { rows, call: (row: unknown, event: Event | string) => calls.push(row, typeof event) },
  );
  for (const keyCode of [ENTER, TAB, 38, 40, 65]) press(find('input'), keyCode);
  expect(calls).toEqual([rows[0], 'object', rows[0], 'object', rows[0], 'string']);
});

test('a class name replaces the one before, and flags add or remove theirs', () => {
  const value = observable<unknown>('mox-red');
  const { find } = showPage('<p class="mox-font-xl" data-bind="color: value"></p>', { value });
  const classes = [find('p').className];
  for (const next of ['mox-green mox-bold', '', { a: true, b: observable(false) }]) {
    value(next);
    update();
    classes.push(find('p').className);
  }
  expect(classes).toEqual([
    'mox-font-xl mox-red',
    'mox-font-xl mox-green mox-bold',
    'mox-font-xl',
    'mox-font-xl a',
  ]);
});

test('links can be disabled', () => {
  const isAllowed = observable(false);
  const { find } = showPage('<a data-bind="enable: isAllowed"></a><input data-bind="disable: isAllowed">', {
    isAllowed,
  });
  expect(find('a').getAttribute('disabled')).toBe('true');
  isAllowed(true);
  update();
  expect(find('a').hasAttribute('disabled')).toBe(false);
  expect(find<HTMLInputElement>('input').disabled).toBe(true);
});

test('"next" is allowed while the expression of the page is true', () => {
  const isReady = observable(false);
  const { stepData, find } = showPage('<p data-bind="allowNext: isReady"></p>', { isReady });
  expect(stepData.allowNext()).toBe(false);
  isReady(true);
  expect(stepData.allowNext()).toBe(true);
  isReady(false);
  removeNode(find('p'));
  expect(stepData.allowNext()).toBe(true);
});

test('a click ends the step, and the workflow runs its handler', () => {
  const opened: unknown[] = [];
  const page = {
    rows: [{ no: 'A' }],
    open(this: unknown, ...values: unknown[]) {
      opened.push(this, ...values);
    },
  };
  const { find, results, viewmodel } = showPage(
    '<!-- ko foreach: rows --><a data-bind="stepClick: $root.open"></a><!-- /ko -->',
    page,
  );
  const click = new MouseEvent('click', { bubbles: true, cancelable: true });
  find('a').dispatchEvent(click);
  const [[result, { func }]] = results as [[string, { func(): void }]];
  expect([result, opened, click.defaultPrevented]).toEqual(['stepClick', [], true]);
  func();
  expect([...opened, click.currentTarget]).toEqual([viewmodel, page.rows[0], click, find('a')]);
});

test.each([
  ['true', '7', 7],
  ['false', '0', 7],
  ['empty', '', ''],
])('a number field prefilled "%s" starts with "%s"', (prefilled, text, initial) => {
  const amount = observable<unknown>(7);
  const { find } = showPage('<input data-bind="numericValue: amount, prefilled: prefilled">', {
    amount,
    prefilled,
  });
  const input = find<HTMLInputElement>('input');
  expect([input.value, amount()]).toEqual([text, initial]);
  const written = ['1.5', 'abc', '', ' 3 ', '801,5'].map((typed) => {
    input.value = typed;
    input.dispatchEvent(new Event('change'));
    return amount();
  });
  expect(written).toEqual([1.5, 1.5, '', 3, 801.5]);
});

test('a chosen suggestion is written as its value, and any other text disappears from the field', () => {
  const options = observableArray<object>();
  const value = observable<unknown>(2);
  const { find, page } = showPage(
    `<input data-bind="datalist: { options: options, optionsText: 'name', optionsValue: 'no',
       optionsDescription: 'town', value: value }">`,
    { options, value },
  );
  const input = find<HTMLInputElement>('input');
  const choose = (text: string): unknown[] => {
    input.value = text;
    input.dispatchEvent(new Event('change'));
    update();
    return [value(), input.value];
  };
  expect([value(), input.value]).toEqual([2, '']);

  options([
    { no: 1, name: 'North', town: 'Kiel' },
    { no: 2, name: 'South', town: 'Ulm' },
  ]);
  update();
  expect([value(), input.value]).toEqual([2, 'South']);
  expect(page.querySelector(`#${input.getAttribute('list')}`)?.innerHTML).toBe(
    '<option value="North">Kiel</option><option value="South">Ulm</option>',
  );
  expect(choose('North')).toEqual([1, 'North']);
  expect(choose('West')).toEqual(['West', '']);
  expect(choose('West')).toEqual(['West', '']);
});

test('the camera shows its preview again whenever the page comes back, but not on a removed page', () => {
  vi.useFakeTimers();
  const bind = vi.fn(() => true);
  Container.provide<Camera>(Camera, () => ({ bind }));
  const options = { config: {} };
  showPage('<p data-bind="bindCamera: options"></p>', { options });
  const { page, find } = showPage('<p data-bind="bindCamera: options"></p>', { options });
  vi.runAllTimers();
  page.dispatchEvent(new Event('pageactive'));
  vi.useRealTimers();
  expect(bind.mock.calls).toEqual([
    [find('p'), options],
    [find('p'), options],
  ]);
});

test('a page can compute a value, call a function, format a number and mark unchecked boxes', () => {
  vi.useFakeTimers();
  const run = vi.fn();
  const { find, viewmodel } = showPage(
    `<i data-bind="computed: price() * 2, computedName: 'double'"></i>
     <p data-bind="execute: run, changeCheckboxColor: { metaChecked: isChecked }"></p>
     <input data-bind="spinbox: $root.double">`,
    { price: observable(2), isChecked: observable<boolean | undefined>(false), run },
  );
  expect(run).not.toHaveBeenCalled();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(run.mock.calls).toEqual([[]]);
  expect(find('p').className).toBe('data-noEdit');
  expect(find<HTMLInputElement>('input').value).toBe('4.0');
  viewmodel.price(3);
  viewmodel.isChecked(undefined);
  update();
  expect(find<HTMLInputElement>('input').value).toBe('6.0');
  expect(find('p').className).toBe('data-noEdit');
  viewmodel.isChecked(true);
  update();
  expect(find('p').className).toBe('');
});
