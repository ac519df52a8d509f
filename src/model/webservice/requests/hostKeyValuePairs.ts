import { isPresent } from '../../../core/fields';
import { parseDecimal } from '../../../core/numbers';
import type { HostRecord } from '../../../core/objectSerializer';
import { ucFirst } from '../../../core/text';
import type { KeyValuePair, KeyValuePairs } from '../../data/keyValuePairs';
import { hostImages } from './images';

/**
 * Conversions by type. Decimal numbers need a conversion, because earlier versions of the app have stored the typed
 * text.
 */
const hostForms: Record<string, ((value: unknown) => unknown) | undefined> = {
  decimal: parseDecimal,
  imageList: (value) => hostImages(Array.isArray(value) ? value : []),
};

function hostValue({ type, value }: KeyValuePair): HostRecord {
  const toHost = hostForms[type];
  const sent = toHost && isPresent(value) ? toHost(value) : value;
  return isPresent(sent) ? { [ucFirst(type)]: sent } : {};
}

/** Returns pairs of keys and values. If a pair has no value, only its key is sent. */
export function hostKeyValuePairs(pairs?: KeyValuePairs | null): HostRecord[] {
  const list: HostRecord[] = [];
  for (const [key, pair] of Object.entries(pairs ?? {}))
    if (key && pair?.type) list.push({ Key: key, ...hostValue(pair) });
  return list;
}
