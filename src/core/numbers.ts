import { isObservable, isWriteableObservable, type Observable } from 'knockout';

/** Replaces the digits and separators of Arabic and Persian keyboards by plain ones. */
export const toPlainDigits = (text: string): string =>
  text
    .replace(/[\u0660-\u0669\u06f0-\u06f9]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/\u066b/g, '.')
    .replace(/\u066c/g, "'");

function readNumber(value: unknown): number {
  if (isObservable(value)) return readNumber(value.peek());
  if (typeof value === 'string') return Number.parseInt(toPlainDigits(value), 10) || 0;
  return typeof value === 'number' ? value || 0 : 0;
}

/**
 * If the target is an observable, writes the result into it and returns the observable. Otherwise, returns the result.
 */
function writeNumber<T>(target: T, result: number): NumberResult<T> {
  if (!isWriteableObservable(target)) return result as NumberResult<T>;
  target(result);
  return target as NumberResult<T>;
}

type NumberResult<T> = T extends Observable ? T : number;

/** Adds to a number, a numeric text or an observable of one; `notNegative` turns a negative sum into 0. */
export function incrementValue<T>(value: T, step = 1, notNegative = false): NumberResult<T> {
  const sum = readNumber(value) + step;
  return writeNumber(value, notNegative ? Math.max(sum, 0) : sum);
}

export function decrementValue<T>(value: T, step = 1, notNegative = false): NumberResult<T> {
  return incrementValue(value, -step, notNegative);
}

export function switchSign<T>(value: T): NumberResult<T> {
  return writeNumber(value, 0 - readNumber(value));
}

const PLAIN = /^[+-]?(?:\d+(?:[.,]\d*)?|[.,]\d+)(?:e[+-]?\d+)?/i;
/**
 * A number with thousands separators: points, commas, blanks or apostrophes, depending on the language. It may begin
 * with up to four digits: when the driver types "1.234.567", the field has already joined "1.234" before the second
 * point.
 */
const GROUPED = /^[+-]?[1-9]\d{0,3}([.,'’\s])\d{3}(?:\1\d{3})*(?!\d)(?:(?!\1)[.,]\d*)?/;

/**
 * Finds the number at the beginning of a typed text. Returns it as it was typed, and without its thousands separators.
 *
 * @param isMeter whether "412.350" has thousands instead of decimals
 */
function findNumber(text: string, isMeter: boolean): { found: string; joined: string } {
  const [plain = ''] = PLAIN.exec(text) ?? [];
  const [grouped = '', sign = ''] = GROUPED.exec(text) ?? [];
  const isGrouped = isMeter ? grouped.length >= plain.length : grouped.length > plain.length;
  return isGrouped
    ? { found: grouped, joined: grouped.split(sign).join('') }
    : { found: plain, joined: plain };
}

function readTyped(value: unknown, isMeter: boolean): number {
  if (typeof value === 'number') return value;
  const { joined } = findNumber(toPlainDigits(String(value)).trim(), isMeter);
  return Number.parseFloat(joined.replace(',', '.'));
}

/**
 * Returns the number at the beginning of a typed text such as "12,50 €", or NaN if there is none. The decimal sign may
 * be a point or a comma.
 */
export const readDecimal = (value: unknown): number => readTyped(value, false);

/**
 * Returns the number that was read off an odometer or an hour meter. Unlike in `readDecimal`, three digits after a
 * separator are thousands.
 */
export const readMeter = (value: unknown): number => readTyped(value, true);

/** Returns the number in a text, or undefined if the text contains anything else. */
export function parseDecimal(value: unknown): number | undefined {
  const text = toPlainDigits(String(value)).trim();
  const number = readDecimal(value);
  return Number.isNaN(number) || findNumber(text, false).found !== text ? undefined : number;
}

/** Removes thousands separators and units from the typed reading of a meter. */
export function joinThousands(typed: string): string {
  const text = toPlainDigits(typed).replace(/[^\d.,-]/g, '');
  const { found, joined } = findNumber(text, true);
  return joined + text.slice(found.length);
}

/** An amount of money as a number, or as a text with two decimals after a comma. */
export function formatPayment(amount: unknown, toText?: false): number;
export function formatPayment(amount: unknown, toText: boolean): number | string;
export function formatPayment(amount: unknown, toText = false): number | string {
  const value = readDecimal(amount);
  if (!toText) return value;
  return Number.isNaN(value) ? '' : value.toFixed(2).replace('.', ',');
}
