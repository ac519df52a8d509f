import { isPresent } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { ucFirst } from '../../../core/text';
import type { KeyValuePair, KeyValuePairs } from '../../data/keyValuePairs';
import { hostImages } from './images';

const hostValue = ({ type, value }: KeyValuePair): HostRecord => ({
  [ucFirst(type)]: type === 'imageList' ? hostImages(Array.isArray(value) ? value : []) : value,
});

/** A pair without a value is sent with its key alone. */
export function hostKeyValuePairs(pairs?: KeyValuePairs | null): HostRecord[] {
  const list: HostRecord[] = [];
  for (const [key, pair] of Object.entries(pairs ?? {}))
    if (key && pair?.type) list.push({ Key: key, ...(isPresent(pair.value) && hostValue(pair)) });
  return list;
}
