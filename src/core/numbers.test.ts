/*
 * Checks how typed numbers are read as amounts and as meter readings. The texts of a table go
 * through three readers bare, between blanks and with a unit behind them; two further tests cover
 * input without a number and input that is already one.
 */
import { expect, test } from 'vitest';
import { parseDecimal, readDecimal, readMeter } from './numbers';

/**
 * Typed texts with their value as an amount. A third entry is the value as the reading of a meter, if that is
 * different.
 */
const typedNumbers: [text: string, decimal: number, meter?: number][] = [
  ['12.5', 12.5],
  ['12,5', 12.5],
  [',5', 0.5],
  ['-18,5', -18.5],
  ['7', 7],
  ['412.350', 412.35, 412350],
  ['412,350', 412.35, 412350],
  ['0,350', 0.35],
  ['412 350', 412350],
  ["412'350", 412350],
  ['412’350', 412350],
  ['412\u00a0350', 412350],
  ['412\u202f350', 412350],
  ['1.234.567', 1234567],
  ['8 412,50', 8412.5],
  ['8\u202f412.50', 8412.5],
  ["8'412.50", 8412.5],
  ['8.412,50', 8412.5],
  ['8,412.50', 8412.5],
  ['1.250,500', 1250.5],
  ['12345.678', 12345.678],
  ['٤١٢٣٥٠٫٥', 412350.5],
  ['۴۱۲٬۳۵۰', 412350],
];

test.each(typedNumbers)('"%s" is %d', (text, decimal, meter = decimal) => {
  for (const typed of [text, ` ${text} `]) {
    expect([readDecimal(typed), parseDecimal(typed), readMeter(typed)]).toEqual([decimal, decimal, meter]);
  }
  expect([readDecimal(`${text} km`), readMeter(`${text} km`)]).toEqual([decimal, meter]);
  // The unit is not part of the number that was found, so the strict reader refuses the whole
  // text.
  expect(parseDecimal(`${text} km`)).toBeUndefined();
});

test.each(['', ' ', 'abc', '-', '.', null, undefined])('%j is no number', (value) => {
  expect([readDecimal(value), parseDecimal(value), readMeter(value)]).toEqual([NaN, undefined, NaN]);
});

test('a value that is already a number stays the same', () => {
  // A numeric 412.345 keeps its decimals even in `readMeter`, whereas the text "412.345" would
  // give 412345.
  for (const number of [412.345, 1e-7, -3])
    expect([readDecimal(number), parseDecimal(number), readMeter(number)]).toEqual([number, number, number]);
});
