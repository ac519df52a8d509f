import { fromJSONObject } from '../../core/json';
import { cloned, deepCopied } from './copy';
import { Image } from './image';

export interface KeyValuePair {
  type: string;
  // biome-ignore lint/suspicious/noExplicitAny: settings and templates read values of every type
  value?: any;
}

/** Additional values by key; the type names the kind of value. */
export type KeyValuePairs = Record<string, KeyValuePair | null | undefined>;

type ValueRule = (value: unknown) => unknown;

/** Copies every pair; the rule for its type says what becomes of the value. */
function copyPairs(pairs: KeyValuePairs, rules: Record<string, ValueRule>): KeyValuePairs {
  const copy: KeyValuePairs = {};
  for (const [key, pair] of Object.entries(pairs)) {
    const rule = pair && rules[pair.type];
    copy[key] = pair && { ...pair, ...(rule && { value: rule(pair.value) }) };
  }
  return copy;
}

export function cloneKeyValuePairs(pairs: KeyValuePairs): KeyValuePairs {
  return copyPairs(pairs, { amount: deepCopied, imageList: cloned });
}

const readImages: ValueRule = (list) =>
  Array.isArray(list) ? list.map((image) => fromJSONObject(image, Image)) : list;

/** Pairs as they come from stored JSON: their pictures become images again, which a clone needs. */
export function readKeyValuePairs(stored: KeyValuePairs): KeyValuePairs {
  return copyPairs(stored, { imageList: readImages });
}

/** The JSON type of members that hold such pairs. */
export class StoredKeyValuePairs {
  fromJSON(_key: string, stored: object): void {
    Object.assign(this, readKeyValuePairs(stored as KeyValuePairs));
  }
}
