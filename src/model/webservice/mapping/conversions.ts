import type { FinalStep } from '../../../core/objectMapper';
import { getObjectValue, setObjectValue } from '../../../core/objectPath';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { ucFirst } from '../../../core/text';
import { createMapped } from './createMapped';

/** Makes a record by the rule. Its class has the name of the rule, unless one is given. */
export type MakeRecord = (source: object | null | undefined, ruleName: string, objectName?: string) => object;

// biome-ignore lint/suspicious/noExplicitAny: each one knows what the back-end sends there
type Convert = (value: any, make: MakeRecord) => unknown;

/** By path in the source: where the value goes, and what becomes of it on the way. */
export type Conversions = Record<string, [places: OneOrMore<string>, convert: Convert]>;

/**
 * What is missing or empty leaves its places as they are. Every place gets a value of its own.
 *
 * @param part the place in the source from which the paths lead on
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
