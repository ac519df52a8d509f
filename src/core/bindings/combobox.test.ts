// @vitest-environment jsdom
import { observable, observableArray } from 'knockout';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BusyStack } from '../busyStack';
import { Container } from '../dependencyInjection';
import { press, showPage, type, update } from './testing/testPage';

const [ENTER, ESCAPE, UP, DOWN, TAB, KEY_A] = [13, 27, 38, 40, 9, 65];

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const towns = ['Aachen', 'Ulm', 'Neu-Ulm', 'Kiel'].map((name, no) => ({ name, no }));

/**
 * `options` is pasted behind the last option in the binding, so it has to start with a comma.
 * `members` are names that these options can use, and they replace default members such as `town`.
 */
function showCombobox(options = '', members: object = {}) {
  const model = {
    towns: observableArray(towns),
    town: observable<unknown>(null),
    text: observable<unknown>(''),
    ...members,
  };
  const { page, find } = showPage(
    `<div id="box" data-bind="combobox: { data: towns, label: 'name', selectedValue: town, value: text${options} }"></div>
     <p></p>`,
    model,
  );
  const input = find<HTMLInputElement>('input');
  const list = () => find('.dropdown-menu');
  // The list is missing from the page until it is opened for the first time. After that it stays
  // there and is merely hidden, so both states count as closed.
  const isOpen = () => !!list() && list().style.display !== 'none';
  const rows = () => Array.from(page.querySelectorAll<HTMLElement>('.mox-combobox-row'));
  const names = () => rows().map((row) => row.querySelector('span')?.textContent);
  const active = () => names().filter((_, index) => rows()[index].classList.contains('active'));
  const key = (keyCode: number) => {
    const event = press(input, keyCode);
    update();
    // Knockout prevents the browser's default action unless the handler returns true. So true
    // means that the combobox has left the key to the browser.
    return !event.defaultPrevented;
  };
  const enter = (text: string) => {
    type(input, text);
    // This is the delay of the model's filter. With less time, the list would still show the rows
    // for the previous text.
    vi.advanceTimersByTime(250);
    update();
  };
  return { ...model, find, input, list, isOpen, rows, names, active, key, enter };
}

test('typing opens the list, which is filtered when the driver pauses', () => {
  const blocked: unknown[] = [];
  // The listener has to be there before the first key, because input is blocked just for the first
  // opening, when the list is built.
  Container.get(BusyStack).addListener((isBusy, { blockerTime }) => blocked.push([isBusy, blockerTime]));
  const { input, isOpen, names, key, enter } = showCombobox();
  expect(isOpen()).toBe(false);
  expect(key(KEY_A)).toBe(true);
  expect(isOpen()).toBe(true);
  type(input, 'ULM');
  // One millisecond before the end of the delay, the list still has its four unfiltered rows.
  vi.advanceTimersByTime(249);
  update();
  expect(names()).toHaveLength(4);
  vi.advanceTimersByTime(1);
  update();
  expect(names()).toEqual(['Ulm', 'Neu-Ulm']);
  enter('Bonn');
  expect(isOpen(), 'without a town there is no list').toBe(false);
  enter('');
  // The list was hidden for lack of rows, but the model still counted it as visible. So it returns
  // with the rows, without another key.
  expect([isOpen(), names().length]).toEqual([true, 4]);
  // Input is not blocked after the list was built, so that the next key of a fast typist counts.
  expect(blocked).toEqual([
    [true, 0],
    [false, 0],
  ]);
});

// "ulm" matches two of the four towns. Three characters are too few for a minimum of 4, and four
// records too few for a minimum of 5, so nothing is filtered there. `maxCount` cuts the list after
// filtering.
test.each([
  [', filter: false', 4],
  [', filterMinValueLength: 4', 4],
  [', filterMinDataLength: 5', 4],
  [', maxCount: 1', 1],
  [', maxCount: 3, filter: false', 3],
])('{ %s } shows %i towns for "ulm"', (options, count) => {
  const { names, key, enter } = showCombobox(options);
  key(KEY_A);
  enter('ulm');
  expect(names()).toHaveLength(count);
});

test('arrow keys move through the list and start again at its end, and Enter chooses a town', () => {
  const { town, text, active, key, isOpen } = showCombobox();
  // While the list is closed, these keys neither open it nor are they withheld from the browser.
  // Escape does not open it either, but is withheld.
  expect([ENTER, UP, DOWN, TAB].map(key)).toEqual([true, true, true, true]);
  expect([key(ESCAPE), isOpen()]).toEqual([false, false]);
  key(KEY_A);
  // Up without an active row starts at the end: 0 + 4 - 1 = 3, Kiel. Down leads to 4 % 4 = 0,
  // Aachen, and then to 1, Ulm. Up leads back to (1 + 3) % 4 = 0 and then to 3.
  const reached = [UP, DOWN, DOWN, UP, UP].map((keyCode) => {
    key(keyCode);
    return active()[0];
  });
  expect(reached).toEqual(['Kiel', 'Aachen', 'Ulm', 'Aachen', 'Kiel']);
  expect(key(ENTER)).toBe(false);
  expect([town(), text(), isOpen()]).toEqual([towns[3], 'Kiel', false]);

  key(KEY_A);
  // The previous choice has cleared the active row. Enter then chooses nothing, closes the list
  // and is left to the browser.
  expect([active(), key(ENTER), isOpen()]).toEqual([[], true, false]);
  key(KEY_A);
  expect([key(TAB), isOpen()]).toEqual([true, false]);
});

test('the text follows the chosen town, and another text removes the choice', () => {
  const changes = vi.fn();
  const { town, text, input, enter, find, rows } = showCombobox(', onChange: changes', {
    town: observable(towns[1]),
    changes,
  });
  expect([text(), input.value]).toEqual(['Ulm', 'Ulm']);
  // "Ul" is no longer the label of the chosen town, so the choice becomes null while the typed
  // text stays.
  enter('Ul');
  expect([town(), changes.mock.calls.length > 0]).toEqual([null, true]);
  input.click();
  update();
  // The filter text is "Ul" by now, so the rows are Ulm and Neu-Ulm, and the second one is
  // `towns[2]`.
  rows()[1].click();
  update();
  expect([town(), text(), input.value]).toEqual([towns[2], 'Neu-Ulm', 'Neu-Ulm']);
  town(towns[0]);
  update();
  expect(find<HTMLInputElement>('input').value).toBe('Aachen');
});

test('a town that is chosen from the start filters the list', () => {
  const { names, key } = showCombobox('', { town: observable(towns[1]) });
  key(KEY_A);
  // No time has to pass here, because the filter starts with the label of the chosen town instead
  // of waiting for a change.
  expect(names()).toEqual(['Ulm', 'Neu-Ulm']);
});

test('a click elsewhere closes the list, one on the input opens and closes it', () => {
  const { input, find, isOpen } = showCombobox();
  const states = [input, input, input, find('p')].map((element) => {
    element.click();
    update();
    return isOpen();
  });
  expect(states).toEqual([true, false, true, false]);
});

test('a disabled combobox closes, and ignores keys and clicks', () => {
  const isEnabled = observable(true);
  const { input, key, isOpen } = showCombobox(', enable: isEnabled', { isEnabled });
  key(KEY_A);
  isEnabled(false);
  update();
  expect([isOpen(), input.disabled]).toEqual([false, true]);
  key(KEY_A);
  // The click handler belongs to the frame around the input, which can still be clicked when the
  // input is disabled. So the model itself has to check the option.
  input.parentElement?.click();
  update();
  expect(isOpen()).toBe(false);
});

test('an entry can be removed without being chosen', () => {
  const removed = vi.fn();
  const { town, key, rows } = showCombobox(', onRemove: removed', { removed });
  key(KEY_A);
  rows()[2].querySelector('button')?.click();
  update();
  // The handler gets the record, not the row's model. The town stays null because the click on the
  // button does not bubble to the row, which would choose it.
  expect([removed.mock.calls, town()]).toEqual([[[towns[2]]], null]);
});

test('a combobox that checks its text writes the filtered text', () => {
  const plate = observable('');
  const { find } = showPage(
    `<div data-bind="combobox: { data: ['AB 1'], readOnly: true, inputType: 'tel', placeholder: 'Plate',
       checkedTextInput: { data: plate, dataDefinition: 'plate' } }"></div>`,
    { plate },
  );
  const input = find<HTMLInputElement>('input');
  // `readOnly` keeps the driver from typing, but a script can still change the text, so the check
  // can be tested with both options at once.
  type(input, 'ab1');
  expect([plate(), input.className, input.type, input.placeholder, input.readOnly]).toEqual([
    'AB1',
    'mox-edit data-valid',
    'tel',
    'Plate',
    true,
  ]);
});

test('a placeholder without a value stays empty', () => {
  // The option exists but is undefined, so the model's default does not apply. The template has to
  // replace the value by an empty text.
  const { input } = showCombobox(', placeholder: hint', { hint: observable() });
  expect(input.placeholder).toBe('');
});

test('plain options work as well as observables', () => {
  const { find } = showPage(
    `<div data-bind="combobox: { data: ['Kiel', 'Ulm'], value: 'K', selectedValue: null }"></div>`,
  );
  const input = find<HTMLInputElement>('input');
  press(input, KEY_A);
  update();
  expect(find('.dropdown-menu').textContent).toContain('Kiel');
  // The initial text "K" leaves Kiel as the single row. Choosing it writes into options that are
  // no observables, which the model has to remember itself.
  find('.mox-combobox-row').click();
  update();
  expect(input.value).toBe('Kiel');
});
