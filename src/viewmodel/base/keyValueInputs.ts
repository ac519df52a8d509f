import { pureComputed, type WritablePureComputed } from 'knockout';
import { moment } from '../../core/date';
import { parseDecimal } from '../../core/numbers';
import { Image } from '../../model/data/image';
import { cloneKeyValuePairs, type KeyValuePair, type KeyValuePairs } from '../../model/data/keyValuePairs';
import type { BaseVm } from '../baseVm';
import { valueConverters } from './valueConverters';

interface PairOptions {
  /** How the stored value is shown: "date", "time", "dateTime", "duration" or "imageUri". */
  transformer?: string;
  format?: string;
  /** The first value, in the form in which it is shown. */
  initialValue?: unknown;
  /** Whether the stored value is hidden until a new one is written. */
  ignoreCurrentValue?: boolean;
}

/** Values as the driver has typed them. Pages keep showing them in this form, even if they could not be stored. */
const typedValues = new WeakMap<KeyValuePair, { form: string; shown: unknown }>();

const formOf = ({ transformer, format }: PairOptions): string => `${transformer} ${format}`;

function toShownValue(pair: KeyValuePair, options: PairOptions): unknown {
  const { transformer = '', format } = options;
  const typed = typedValues.get(pair);
  if (typed?.form === formOf(options)) return typed.shown;
  const { value } = pair;
  if (transformer === 'imageUri') return value?.[0]?.content ?? '';
  const converter = valueConverters[transformer];
  if (!converter) return value;
  return value ? converter.show(value, format || converter.format) : '';
}

/** Values that a workflow collects besides its own data. Each has a target, such as a vehicle, and a key. */
export const keyValuePairs = {
  /** @param merge keeps the present values, unless `entries` has new ones */
  initKeyValuePairs(
    entries: readonly { target: string; keyValuePairs: KeyValuePairs }[],
    merge?: boolean,
  ): void {
    const targets = merge ? { ...this._keyValuePairs.peek() } : {};
    for (const { target, keyValuePairs } of entries)
      targets[target] = { ...targets[target], ...cloneKeyValuePairs(keyValuePairs) };
    this._keyValuePairs(targets);
  },

  /** Returns an observable for an input, which reads and writes one value. The target must exist. */
  getKeyValuePairObservable(
    target: string,
    key: string,
    type: string,
    givenOptions: PairOptions | boolean = {},
  ): WritablePureComputed {
    const options =
      typeof givenOptions === 'boolean' ? { ignoreCurrentValue: givenOptions } : { ...givenOptions };
    const { initialValue } = options;
    const pairs = this._keyValuePairs.peek()[target];
    const write = (shown: unknown) => {
      if (!this._keyValuePairs.peek()[target]) return;
      options.ignoreCurrentValue = false;
      const pair = { type, value: this._toStoredValue(shown, type, options) };
      typedValues.set(pair, { form: formOf(options), shown });
      this._setPair(target, key, pair);
    };
    if (initialValue !== undefined && pairs && !pairs[key])
      this._setPair(target, key, { type, value: this._toStoredValue(initialValue, type, options) });
    return pureComputed({
      read: () => {
        const pair = this._keyValuePairs()[target]?.[key];
        return pair?.type === type && !options.ignoreCurrentValue ? toShownValue(pair, options) : undefined;
      },
      write,
    });
  },

  /** Deletes the value of each entry. If an entry has no key, deletes all values of its target. */
  deleteKeyValuePairs(entries: readonly { target: string; key?: string }[]): void {
    const targets = { ...this._keyValuePairs.peek() };
    for (const { target, key } of entries) {
      const pair = key && targets[target]?.[key];
      if (pair) targets[target] = { ...targets[target], [key]: { type: pair.type } };
      else if (!key) delete targets[target];
    }
    this._keyValuePairs(targets);
  },

  /** Returns a copy of the values of a target. */
  getKeyValuePairs(target: string): KeyValuePairs {
    return cloneKeyValuePairs(this._keyValuePairs()[target] ?? {});
  },

  getAllKeyValuePairs(): Record<string, KeyValuePairs> {
    const all: Record<string, KeyValuePairs> = {};
    for (const target of Object.keys(this._keyValuePairs())) all[target] = this.getKeyValuePairs(target);
    return all;
  },

  _setPair(target: string, key: string, pair: KeyValuePair): void {
    const targets = this._keyValuePairs.peek();
    this._keyValuePairs({ ...targets, [target]: { ...targets[target], [key]: pair } });
  },

  _toStoredValue(shown: unknown, type: string, { transformer = '', format }: PairOptions): unknown {
    if (transformer === 'imageUri') return shown ? [this._createImage(shown as string)] : undefined;
    const converter = valueConverters[transformer];
    if (!converter) return type === 'decimal' ? parseDecimal(shown) : shown;
    return shown ? converter.store(String(shown), format || converter.format) : undefined;
  },

  _createImage(content: string): Image {
    const id = this.generateUniqueId();
    return Object.assign(new Image(), {
      id,
      seriesId: id,
      datetime: moment(),
      contentType: 'UNSPECIFIED',
      content,
    });
  },
} satisfies ThisType<BaseVm>;
