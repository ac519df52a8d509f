import type { FinalStep } from '../../../core/objectMapper';
import { getObjectValue, setObjectValue } from '../../../core/objectPath';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { ucFirst } from '../../../core/text';
import { createMapped } from './createMapped';

/**
 * Creates a record and fills it by a mapping rule. If `objectName` is missing, the record's class is named like the
 * rule.
 */
export type MakeRecord = (source: object | null | undefined, ruleName: string, objectName?: string) => object;

// biome-ignore lint/suspicious/noExplicitAny: each one knows what the back-end sends there
type Convert = (value: any, make: MakeRecord) => unknown;

/**
 * How to convert values, by their paths in the source. Each value has one or more places to which it is written, such
 * as "target.dateList", and a function that converts it.
 */
export type Conversions = Record<string, [places: OneOrMore<string>, convert: Convert]>;

/**
 * Returns the final step of a mapping rule, which converts values and writes them to their places. It skips missing and
 * empty values. If a value has several places, it is converted once for each of them.
 *
 * @param part path of the part of the source that contains the values. If it is missing, the whole source is read
 */
export function convertAll(conversions: Conversions, part = ''): FinalStep {
  const rows = Object.entries(conversions);
  return (_root, context, whole, factory, mapper) => {
    const source = part ? getObjectValue(whole, part) : whole;
    const make: MakeRecord = (host, ruleName, objectName = ucFirst(ruleName)) =>
      createMapped(host, objectName, ruleName, factory, mapper);
    for (const [path, [places, convert]] of rows) {
      const value = getObjectValue(source, path);
      if (value && value.length !== 0)
        for (const place of listOf(places)) setObjectValue(context, place, convert(value, make));
    }
  };
}

export const asIs: Convert = (value) => value;

export const toRecordOf =
  (ruleName: string): Convert =>
  (source, make) =>
    make(source, ruleName);

export const toRecordsOf =
  (ruleName: string): Convert =>
  (sources: object[], make) =>
    sources.map((source) => make(source, ruleName));

export const toList =
  (convert: (source: never) => unknown): Convert =>
  (sources: never[]) =>
    sources.map(convert);
