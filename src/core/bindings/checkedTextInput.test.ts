// @vitest-environment jsdom
import { observable, removeNode } from 'knockout';
import { expect, test } from 'vitest';
import { checks, showPage, type, update } from './testing/testPage';

const state = (input: HTMLInputElement): string =>
  input.classList.contains('data-valid')
    ? 'ok'
    : input.classList.contains('data-invalid')
      ? 'notOk'
      : 'noCheck';

/**
 * `options` is pasted into the binding as source text, so it can name entries of `members`. A
 * `data` in `members` replaces the default one.
 */
function showInput(options: string, members: object = {}, kind = 'text') {
  const data = observable<unknown>('');
  const shown = showPage(`<input type="${kind}" data-bind="checkedTextInput: { data: data, ${options} }">`, {
    data,
    ...members,
  });
  return {
    ...shown,
    data: (members as { data?: typeof data }).data ?? data,
    input: shown.find<HTMLInputElement>('input'),
  };
}

test('the view model gets the filtered text, which is only checked once', async () => {
  const { data, input } = showInput(`dataDefinition: 'plate'`);
  input.focus();
  input.value = 'B1';
  input.setSelectionRange(1, 1);
  // Drops the checks from the setup, so that the list below proves that writing BX1 into the view
  // model causes no second check.
  checks.length = 0;
  type(input, 'Bx1');
  // The cursor is behind the x. Assigning the corrected text would move it to the end, 3, so the
  // expected 2 shows that it is restored.
  input.setSelectionRange(2, 2);
  expect(data()).toBe('BX1');
  await expect.poll(() => input.value).toBe('BX1');
  expect([input.selectionStart, state(input), checks]).toEqual([2, 'ok', ['Bx1']]);
  data('?');
  update();
  expect([input.value, state(input), checks]).toEqual(['?', 'notOk', ['Bx1', '?']]);
});

// `optional` excuses an empty text but not an incomplete 'A'. `overwriteRep` changes the mark and
// not the validity. Without a definition there is no check, so even `optional: false` gives a
// valid field.
test.each<[string, string, string, string, boolean]>([
  ["dataDefinition: 'plate'", '', '', 'notOk', false],
  ["dataDefinition: 'plate', optional: true", '', '', 'noCheck', true],
  ["dataDefinition: 'plate', optional: true", 'A', 'A', 'notOk', false],
  ["dataDefinition: 'plate', overwrite: false", 'AB', 'AB', 'notOk', false],
  ["dataDefinition: 'plate', overwriteRep: 'noCheck'", 'AB', 'AB', 'noCheck', true],
  ["dataDefinition: 'plate', scannerInput: true", 'ab', 'ab', 'notOk', false],
  ['optional: false', 'anything', 'anything', 'noCheck', true],
])('a field with { %s } writes "%s" as "%s"', (options, typed, written, mark, isValid) => {
  const { data, input, stepData } = showInput(`${options}, validFlagName: 'field'`);
  type(input, typed);
  expect([data(), state(input), stepData.validFlags.field(), stepData.allValid()]).toEqual([
    written,
    mark,
    isValid,
    isValid,
  ]);
});

test('the view model gets no invalid number, but the field keeps it to be completed', () => {
  const { data, input } = showInput("dataDefinition: 'km'", { data: observable<unknown>(null) }, 'number');
  const seen = ['1', '15', '150', '15', '', '0150'].map((typed) => {
    type(input, typed);
    return [input.value, data(), state(input)];
  });
  // Going from 150 back to 15 empties the view model, so no outdated number stays there. The field
  // keeps its 15 because the model text already equals the one stored with it.
  expect(seen).toEqual([
    ['1', '', 'notOk'],
    ['15', '', 'notOk'],
    ['150', 150, 'ok'],
    ['15', '', 'notOk'],
    ['', '', 'notOk'],
    ['0150', '', 'notOk'],
  ]);
});

test('a number can be typed with separators', async () => {
  const { data, input } = showInput("dataDefinition: 'km', number: true", {
    data: observable<unknown>(null),
  });
  for (const typed of ['120.000', '120,000', '120 000', '120000 km', '120\u202f000', '١٢٠٬٠٠٠', '۱۲۰۰۰۰']) {
    // Without this, later spellings would join to the text that the field already has, and the
    // write under test would be skipped.
    type(input, '');
    type(input, typed);
    expect([data(), state(input)], typed).toEqual([120000, 'ok']);
    await expect.poll(() => input.value).toBe('120000');
  }
  type(input, '120.000,5');
  expect([data(), state(input)]).toEqual(['', 'notOk']);
  await expect.poll(() => input.value).toBe('120000,5');
  type(input, '120.00');
  expect([data(), state(input)]).toEqual(['', 'notOk']);
});

test.each([
  [0, '', '0'],
  [Number.NaN, '', ''],
  [null, '', ''],
  ['abc', '', ''],
  [12.5, '12.5', '12.5'],
])('a number field shows %s as "%s" when it is optional, else as "%s"', (value, optional, required) => {
  // Only 0 differs between the two fields: an optional number field hides it, a required one shows
  // it.
  const shown = ['true', 'false'].map((flag) => {
    const { input } = showInput(`optional: ${flag}`, { data: observable(value) }, 'number');
    return input.value;
  });
  expect(shown).toEqual([optional, required]);
});

test('a mileage of 0 is shown as an empty field, even if a mileage is required', () => {
  const { data, input, stepData } = showInput("dataDefinition: 'km', number: true, validFlagName: 'km'", {
    data: observable<unknown>(0),
  });
  // With `number`, a 0 is hidden whatever `optional` is. The check then sees an empty text, so the
  // page is invalid.
  expect([input.value, state(input), stepData.allValid()]).toEqual(['', 'notOk', false]);
  type(input, '120000');
  expect([data(), stepData.allValid()]).toEqual([120000, true]);
});

test('an optional number can begin with 0 and be emptied', () => {
  const { data, input } = showInput('optional: true', {}, 'number');
  // A typed 0 stays, unlike one from the view model, because its model text '0' is already known
  // when the value arrives.
  type(input, '0');
  expect([input.value, data()]).toEqual(['0', 0]);
  type(input, '');
  expect(data()).toBe('');
});

test('a changed option takes effect at once', () => {
  const isOptional = observable(false);
  const { input, stepData } = showInput("dataDefinition: 'plate', validate: true, optional: isOptional", {
    isOptional,
  });
  expect([state(input), stepData.allValid()]).toEqual(['notOk', false]);
  isOptional(true);
  update();
  expect([state(input), stepData.allValid()]).toEqual(['noCheck', true]);
});

test('an option that depends on the text applies to that text', () => {
  // AB1 is checked while `overwrite` is still true. Writing it makes `overwrite` false and yields
  // new options, so the text is checked again and becomes invalid. AB12 goes the opposite way.
  const { data, input, stepData } = showInput(
    "dataDefinition: 'plate', validate: true, overwrite: data() !== 'AB1'",
  );
  for (const [text, mark, isValid] of [
    ['AB1', 'data-invalid', false],
    ['AB12', 'data-valid', true],
  ] as const) {
    type(input, text);
    expect([data(), input.className, stepData.allValid()]).toEqual([text, mark, isValid]);
  }
});

test('a removed field no longer affects the validity of the page', () => {
  const { input, stepData } = showInput("dataDefinition: 'plate', validFlagName: 'plate'");
  expect(stepData.allValid()).toBe(false);
  removeNode(input);
  expect([stepData.allValid(), stepData.validFlags]).toEqual([true, {}]);
});

// A number field without a mode of its own gets 'decimal' if its definition accepts '1000,5', else
// 'numeric'. For plate, the mode from the definition wins over `number`.
test.each([
  ['km', 'numeric'],
  ['hours', 'decimal'],
  ['plate', 'text'],
])('the keyboard suits the input definition "%s"', (definition, inputMode) => {
  const { input } = showInput(`dataDefinition: '${definition}', number: true`);
  const names = ['data-mox-keyboard-selector', 'inputmode', 'autocomplete', 'autocapitalize', 'spellcheck'];
  expect(names.map((name) => input.getAttribute(name))).toEqual([
    `${definition}Keys`,
    inputMode,
    'off',
    'off',
    'false',
  ]);
});
