import { isObservable, isWriteableObservable, type Observable } from 'knockout';

function readNumber(value: unknown): number {
  if (isObservable(value)) return readNumber(value.peek());
  if (typeof value === 'string') return Number.parseInt(value, 10) || 0;
  return typeof value === 'number' ? value || 0 : 0;
}

/** Writes into an observable and gives it back; a plain value has nothing to write to. */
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

/** The number that a typed text begins with. Drivers type either decimal sign, and some part the thousands. */
export function readDecimal(value: unknown): number {
  const withoutThousands = String(value).replace(/[.,](?=\d+[.,]\d)/g, '');
  return Number.parseFloat(withoutThousands.replace(',', '.'));
}

/** An amount of money as a number, or as a text with two decimals after a comma. */
export function formatPayment(amount: unknown, toText?: false): number;
export function formatPayment(amount: unknown, toText: boolean): number | string;
export function formatPayment(amount: unknown, toText = false): number | string {
  const value = readDecimal(amount);
  if (!toText) return value;
  return Number.isNaN(value) ? '' : value.toFixed(2).replace('.', ',');
}
