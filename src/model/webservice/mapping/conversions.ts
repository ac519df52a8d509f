import type { FinalStep } from '../../../core/objectMapper';
import { getObjectValue, setObjectValue } from '../../../core/objectPath';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { ucFirst } from '../../../core/text';
import { createMapped } from './createMapped';

/** Creates a record and fills it by the rule. Without `objectName`, its class has the name of the rule. */
export type MakeRecord = (source: object | null | undefined, ruleName: string, objectName?: string) => object;

// biome-ignore lint/suspicious/noExplicitAny: each one knows what the back-end sends there
type Convert = (value: any, make: MakeRecord) => unknown;

/** Places that get a value, and the function that converts it, by the path of the value in the source. */
export type Conversions = Record<string, [places: OneOrMore<string>, convert: Convert]>;

/**
 * Returns a step that converts values and writes them to their places. A missing or empty value changes nothing. Each
 * place gets a separately converted value.
 *
 * @param part path in the source at which the other paths begin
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
