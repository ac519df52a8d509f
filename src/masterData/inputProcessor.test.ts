/*
 * Checks how typed and scanned texts are cleaned, validated and turned into output values. One
 * shared processor, initialized before the tests, works with the default definitions; tests that
 * need special rules fill an instance of their own with setData. Typed texts are cleaned only if
 * the fourth argument of checkKeyboardInput is true, and scans are checked as they are. One test
 * replaces the settings behind the shared processor, so the tests after it use only methods that
 * do not read the definitions.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { InputProcessor } from './inputProcessor';
import { checkDigitUPC, checkModulo10, type InputDefinition } from './inputRules';
import { MdSettings } from './mdSettings';

const processor = new InputProcessor();

beforeAll(() => processor.initialize());

test('the default rules clean and check typed plates and mileages, and check scanned codes', () => {
  const type = (text: string, reference: string) => {
    const { filtered, valid } = processor.checkKeyboardInput(text, reference, undefined, true);
    return [filtered, valid];
  };
  expect(type('AB-CD 1/2;3?', 'regNo')).toEqual(['AB-CD 123', true]);
  expect(type('120.000 km', 'milage')).toEqual(['120.000 k', false]);
  expect(type('120000', 'milage')).toEqual(['120000', true]);
  expect(processor.checkScannerInput('00340123450000000018', 'unit')).toMatchObject({
    dataType: 'unit',
    valid: true,
    output: { id: '00340123450000000018' },
  });
  // The data type "nothing" is not defined: typed input passes, a scan does not.
  expect(processor.checkKeyboardInput('x', 'nothing').valid).toBe(true);
  expect(processor.checkScannerInput('x', 'nothing')).toMatchObject({ valid: false, dataType: '' });
});

// The same text can end differently by data type: "1.250" stays as it is and is invalid for
// "cash", but becomes "1250" for "unitCounter". Digits of other scripts are turned into plain ones
// before the replacements run.
test.each([
  ['numberWith2DecimalPlaces', '78,45', '78.45', true],
  ['numberWith2DecimalPlaces', '1.234,56', '1234.56', true],
  ['numberWith2DecimalPlaces', '1 234.56', '1234.56', true],
  ['numberWith2DecimalPlaces', '1.234', '1.234', false],
  ['numberWith2DecimalPlaces', '-18.5', '-18.5', false],
  ['numberWith2DecimalPlacesNegative', '-18.5', '-18.5', true],
  ['numberWith2DecimalPlacesNegative', '-18,5', '-18.5', true],
  ['cash', '1250,50', '1250,50', true],
  ['cash', '1.250,50', '1250,50', true],
  ['cash', "1'250.5", '1250.5', true],
  ['cash', '1.250', '1.250', false],
  ['jobDataEdit', '801,5', '801.5', true],
  ['4Numbers', '12,55', '12.55', true],
  ['4Numbers', '123456', '1234', true],
  ['2Numbers', '12,5', '12.5', true],
  ['operatingHours', '12345,6', '12345,6', true],
  ['operatingHours', '12.345,6', '12345,6', true],
  ['operatingHours', '7b8', '78', true],
  ['operatingHours', '0', '0', false],
  ['milage', '412350,5', '412350,5', true],
  ['milage', '12345678', '1234567', true],
  ['operatingHours', '١٢٣٤٥٫٦', '12345.6', true],
  ['unitCounter', '۱۲', '12', true],
  // Whole numbers only.
  ['unitCounter', '1.250', '1250', true],
  ['unitCounter', '12,5', '12,5', false],
  ['packing', '2.5', '2.5', false],
  ['temperature', '-18,5', '-18,5', false],
  ['temperature', '-18', '-18', true],
  ['shovelamount', '10,5', '10,5', false],
])('in a field for "%s", "%s" becomes "%s" (valid: %s)', (reference, typed, expected, isValid) => {
  const type = (text: string) => processor.checkKeyboardInput(text, reference, undefined, true);
  // Cleans after each key, so every key is added to text that is already filtered. A rule that
  // spoils a half-typed number, such as "1.234" on the way to "1.234,56", fails here.
  const byKeys = [...typed].reduce((text, key) => type(text + key).filtered, '');
  for (const { filtered, valid } of [type(typed), type(byKeys)])
    expect([filtered, valid]).toEqual([expected, isValid]);
});

test('the rules of a data type can have bounds, formats, and different checks for scans', () => {
  const own = new InputProcessor();
  own.setData([
    {
      type: ['hours'],
      inputFilter: {
        replace: [
          { pattern: ',', substitude: '.' },
          { pattern: '[a-z]+', stringFunction: 'toUpperCase' },
          { pattern: 'X', stringFunction: 'constructor' },
        ],
        maxLength: 6,
        numeric: { max: { param: 'limit' } },
      },
      validateRules: [{ check: { numeric: { min: 0, max: { param: 'limit' } } } }],
    },
    {
      type: ['code'],
      validateRules: [
        { type: 'long', check: { match: '^(\\d)(\\d+)$', output: { id: '%2$05s-%1$s', no: '%3$s' } } },
        { type: 'short', check: { match: '^a$' }, scan: { match: '^b$' } },
      ],
    },
  ]);
  // Without the filter argument the limit only judges the text: 25 is above 10, so it is invalid
  // but unchanged. The limit may be a text, because findBound parses it.
  expect(own.checkKeyboardInput('25', 'hours', { limit: '10' })).toMatchObject({
    filtered: '25',
    valid: false,
  });
  // With the filter, doFilter first replaces 25 by the limit 10, which then passes the check.
  expect(own.checkKeyboardInput('25', 'hours', { limit: '10' }, true)).toMatchObject({
    filtered: '10',
    valid: true,
  });
  // The steps give "1.5 ab Xx", then "1.5 AB XX", and the cut to six characters leaves "1.5 AB".
  // "constructor" is no known text operation, so that replacement changes nothing. Without a limit
  // there is no upper bound.
  expect(own.checkKeyboardInput('1,5 ab Xx', 'hours', {}, true).filtered).toBe('1.5 AB');
  // The number becomes the text "12" with the groups "1" and "2". The format pads the second group
  // to "00002", and the third group, which the expression lacks, gives an empty text.
  expect(own.checkKeyboardInput(12, 'code').output).toEqual({ id: '00002-1', no: '' });
  expect(own.checkKeyboardInput(12, 'code:[short]').valid).toBe(false);
  // For scans, the expression under `scan` replaces the one in `check`, so "a" passes only when
  // typed.
  expect(own.checkScannerInput('a', 'code').valid).toBe(false);
  expect(own.checkScannerInput('b', 'code', ['short']).ruleType).toBe('short');
  // Checks of one call are not kept.
  expect(own.checkScannerInput('z', 'code', [], [{ match: 'z' }]).valid).toBe(true);
  expect(own.checkScannerInput('z', 'code').valid).toBe(false);
});

// The first two expressions have an unclosed bracket, so creating them throws, and the null rule
// throws when it is read. A failing filter leaves the text uncleaned, and a failing check accepts
// any text that is not empty.
test.each<[string, string, Pick<InputDefinition, 'inputFilter' | 'validateRules'>]>([
  ['match', '7 km', { validateRules: [{ check: { match: '^[0-9{1,7}$' } }] }],
  ['pattern', '7 km', { inputFilter: { replace: [{ pattern: '[^0-9' }] }, validateRules: [{ check: {} }] }],
  ['rule', '7', { inputFilter: { maxLength: 1 }, validateRules: [null as never] }],
])('input rules with an unusable %s are ignored and reported', (type, filtered, rules) => {
  const reported = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const own = new InputProcessor();
  own.setData([{ type: [type], ...rules }]);
  expect(own.checkKeyboardInput('7 km', type, undefined, true)).toMatchObject({ filtered, valid: true });
  expect(own.checkScannerInput('7', type).valid).toBe(true);
  // The unusable match and the null rule fail for both the typed and the scanned text, yet a
  // single report is expected. The pattern fails only for the typed text, as scans are not
  // filtered.
  expect(reported).toHaveBeenCalledTimes(1);
  reported.mockRestore();
});

test('a definition without a data type is reported and does not affect the others', () => {
  const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockImplementation(() => {});
  const settings = Container.get(MdSettings);
  settings.setTemporarySettings({ masterData: { dataDefinition: '[{}, {"type": ["a"]}] // short' } });
  expect(processor.getAllDataTypes()).toEqual(['a']);
  // This text cannot be parsed. The definitions read before must stay in use, so "a" is still
  // expected.
  settings.setTemporarySettings({ masterData: { dataDefinition: '[{' } });
  expect(processor.getAllDataTypes()).toEqual(['a']);
  expect(notifyError).toHaveBeenCalledTimes(2);
  settings.revertTemporarySettings();
  notifyError.mockRestore();
});

test('a reference names a data type and its allowed rules, and check digits are verified', () => {
  expect(processor.evaluateDataTypeString(' unit : [dud, default] ; more')).toEqual({
    type: 'unit',
    validateTypes: ['dud', 'default'],
  });
  // By the Luhn algorithm the first number adds up to 70, a multiple of 10. With 0 as its last
  // digit the sum is 67.
  expect([checkModulo10('79927398713'), checkModulo10('79927398710'), checkModulo10('7a')]).toEqual([
    true,
    false,
    false,
  ]);
  // The digits before the last one give 3 * 14 + 16 = 58, so the check digit must be 2.
  expect([checkDigitUPC('036000291452'), checkDigitUPC('036000291453')]).toEqual([true, false]);
});

test('expressions of the settings can check a range, even if a field provides its bounds', () => {
  const range = { min: 3, max: { param: 'limit' } };
  const found = {};
  // In order: 2 is below 3; "6 km" is read as 6, which is above 5; without the parameter there is
  // no upper limit; and a text that is no number fails an existing limit.
  expect([
    processor.minValidation(range, undefined, 2, found),
    processor.maxValidation(range, { limit: '5' }, '6 km', found),
    processor.maxValidation(range, {}, 6),
    processor.checkNumericRange(range, 'min', {}, 'none'),
  ]).toEqual([false, false, true, false]);
  expect(found).toEqual({ min: 3, max: 5 });
});
