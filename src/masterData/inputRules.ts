import { vsprintf } from 'sprintf-js';

/** The rules by which typed and scanned input is cleaned and checked. */

/** A number, or the name of a parameter whose value comes from the input field. */
export type Bound = number | { param: string };
export interface NumericRange {
  min?: Bound;
  max?: Bound;
}

export interface Replacement {
  pattern?: string;
  substitude?: string;
  /** The text operation that changes a match if there is no `substitude`. */
  stringFunction?: string;
  args?: unknown[];
}

export interface InputFilter {
  maxLength?: number;
  replace?: Replacement[];
  numeric?: NumericRange;
}

export interface CheckPart {
  match?: string;
  output?: Record<string, string | (InputFilter & { output: string })>;
  numeric?: NumericRange;
  checksumMode?: 'mod10' | 'checksumUPC' | string;
}

export interface ValidateRule {
  type?: string;
  check: CheckPart;
  /** `scan` and `keyboard` override members of `check` for scanned and typed input. */
  scan?: CheckPart;
  keyboard?: CheckPart;
}

export interface InputDefinition {
  type: string[];
  keyboardSelector?: string;
  inputMode?: string;
  inputFilter?: InputFilter;
  validateRules?: ValidateRule[];
}

export type CheckParameters = Record<string, unknown>;

/** The text operations that a replacement may name. */
const textOperations: Record<string, (text: string, ...args: never[]) => string> = Object.assign(
  Object.create(null),
  {
    toUpperCase: (text: string) => text.toUpperCase(),
    toLowerCase: (text: string) => text.toLowerCase(),
    trim: (text: string) => text.trim(),
    slice: (text: string, start: number, end?: number) => text.slice(start, end),
    padStart: (text: string, length: number, fill?: string) => text.padStart(length, fill),
    padEnd: (text: string, length: number, fill?: string) => text.padEnd(length, fill),
  },
);

/** Returns the lower limit ("min") or the upper limit ("max") of a range, or undefined if there is none. */
export function findBound(
  range: NumericRange,
  side: 'min' | 'max',
  parameters: CheckParameters = {},
): number | undefined {
  const bound = range[side];
  const value = typeof bound === 'object' && bound ? parameters[bound.param] : bound;
  const number = typeof value === 'string' ? Number.parseInt(value, 10) : value;
  return typeof number === 'number' && !Number.isNaN(number) ? number : undefined;
}

/**
 * Whether a text is a number that respects the lower or the upper limit of a range. Decimals are ignored. Without a
 * limit, every text passes.
 */
export function checkNumericRange(
  range: NumericRange,
  side: 'min' | 'max',
  text: string,
  parameters?: CheckParameters,
): boolean {
  const bound = findBound(range, side, parameters);
  if (bound === undefined) return true;
  const value = Number.parseInt(text, 10);
  return side === 'min' ? value >= Math.trunc(bound) : value <= Math.trunc(bound);
}

function replaceAll(
  text: string,
  { pattern = '', substitude, stringFunction = '', args = [] }: Replacement,
): string {
  const matches = new RegExp(pattern, 'g');
  if (substitude !== undefined) return text.replace(matches, substitude);
  const operation = textOperations[stringFunction];
  return operation ? text.replace(matches, (match) => operation(match, ...(args as never[]))) : text;
}

export function doFilter(filter: InputFilter, text: string, parameters?: CheckParameters): string {
  let result = (filter.replace ?? []).reduce(replaceAll, text);
  if (filter.maxLength) result = result.slice(0, filter.maxLength);
  for (const side of ['min', 'max'] as const) {
    if (filter.numeric && !checkNumericRange(filter.numeric, side, result, parameters))
      result = String(findBound(filter.numeric, side, parameters));
  }
  return result;
}

/** Whether the last digit is right by the Luhn algorithm. */
export function checkModulo10(text: string): boolean {
  if (!/^\d*$/.test(text)) return false;
  const sum = [...text].reverse().reduce((total, digit, index) => {
    const value = Number(digit) * (index % 2 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return sum % 10 === 0;
}

export function checkDigitUPC(text: string): boolean {
  if (!/^\d+$/.test(text)) return false;
  const digits = [...text].map(Number);
  const last = digits.pop();
  const sum = digits.reduce((total, digit, index) => total + digit * (index % 2 ? 1 : 3), 0);
  return (10 - (sum % 10)) % 10 === last;
}

const checksums: Record<string, ((text: string) => boolean) | undefined> = {
  mod10: checkModulo10,
  checksumUPC: checkDigitUPC,
};

function formatOutput(output: CheckPart['output'], groups: string[]): Record<string, string> {
  // Empty texts are added, because a format may name more groups than the expression has.
  const values = groups.concat(Array(20).fill(''));
  const result: Record<string, string> = {};
  for (const [name, format] of Object.entries(output ?? {})) {
    result[name] =
      typeof format === 'string'
        ? vsprintf(format, values)
        : doFilter(format, vsprintf(format.output, values));
  }
  return result;
}

export interface PassedRule {
  type: string;
  output: Record<string, string>;
}

/** Returns the first rule that the text passes, or undefined. */
export function doValidate(
  rules: ValidateRule[],
  allowedTypes: string[],
  text: string,
  mode: 'scan' | 'keyboard',
  parameters?: CheckParameters,
): PassedRule | undefined {
  for (const rule of rules) {
    if (allowedTypes.length > 0 && rule.type && !allowedTypes.includes(rule.type)) continue;
    const own = rule[mode] ?? {};
    const { match, output } = own.match ? own : rule.check;
    const range = own.numeric ?? rule.check.numeric ?? {};
    const hasChecksum = checksums[own.checksumMode ?? rule.check.checksumMode ?? ''];

    const found = match ? new RegExp(match).exec(text) : undefined;
    if (found === null) continue;
    if (!checkNumericRange(range, 'min', text, parameters)) continue;
    if (!checkNumericRange(range, 'max', text, parameters)) continue;
    if (hasChecksum && !hasChecksum(text)) continue;
    const groups = (found ?? []).slice(1).map((group) => group ?? '');
    return { type: rule.type ?? '', output: found ? formatOutput(output, groups) : {} };
  }
  return undefined;
}

/**
 * Reads a reference to a data type: "unit: [dud, default]; more" names the type "unit" and allows two kinds of rules.
 */
export function evaluateDataTypeString(reference: string): { type: string; validateTypes: string[] } {
  const name = reference.split(';')[0].trim();
  const [, type, list] = /^(\w+)\s*:\s*\[([\w\s,]*)\]$/.exec(name) ?? [];
  if (!type) return { type: name, validateTypes: [] };
  return {
    type,
    validateTypes: list
      .split(',')
      .map((item) => item.trim())
      .filter(Boolean),
  };
}
