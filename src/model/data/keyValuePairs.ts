import { fromJSONObject } from '../../core/json';
import { cloned, deepCopied } from './copy';
import { Image } from './image';

export interface KeyValuePair {
  type: string;
  // biome-ignore lint/suspicious/noExplicitAny: settings and templates read values of every type
  value?: any;
}

/** Additional values by their keys. Each value has a type, such as "imageList". */
export type KeyValuePairs = Record<string, KeyValuePair | null | undefined>;

type ValueRule = (value: unknown) => unknown;

/**
 * Copies all pairs. If there is a rule for the type of a value, the copy gets the converted value. All other values are
 * shared.
 */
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

/** Restores pairs from stored JSON. Their pictures become `Image` records again, so that they can be cloned. */
export function readKeyValuePairs(stored: KeyValuePairs): KeyValuePairs {
  return copyPairs(stored, { imageList: readImages });
}

/** Type for `JSONProperty` of members that contain key-value pairs. */
export class StoredKeyValuePairs {
  fromJSON(_key: string, stored: object): void {
    Object.assign(this, readKeyValuePairs(stored as KeyValuePairs));
  }
}
