import { type Computed, computed, observable, unwrap } from 'knockout';
import { type DateTime, moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { getObjectValue } from '../../core/objectPath';
import type { BaseVm } from '../baseVm';

type List<T> = readonly T[];
type Predicate<T> = (item: T, list: List<T>, index: number) => unknown;

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** Returns an observable that notifies its subscribers even if the written value is the same. */
const createTrigger = () => observable().extend({ notify: 'always' });

/** Small functions for the expressions of settings and templates. */
export const expressionTools = {
  count<T>(list: List<T>, predicate?: Predicate<T>): number {
    return predicate ? list.filter((item, index) => predicate(item, list, index)).length : list.length;
  },

  add<T>(list: List<T>, getNumber: (item: T) => number): number {
    return list.reduce((sum, item) => sum + getNumber(item), 0);
  },

  /** Starts with an empty object if `initial` is missing. */
  reduceArray<T, R>(list: List<T>, reduce: (result: R, item: T, index: number) => R, initial = {} as R): R {
    return list.reduce((result, item, index) => reduce(result, item, index), initial);
  },

  pluckArray(list: List<unknown>, path: string): unknown[] {
    return list.map((item) => getObjectValue(item, path));
  },

  /**
   * Finds the first item that the predicate accepts, or that has the given fields. Returns the item's value at `path`,
   * or an empty text if no item is found.
   */
  pluckAttrFromArrayItem<T>(
    list: List<T>,
    predicate: ((item: T) => unknown) | Partial<T>,
    path: string,
  ): unknown {
    const hasFields = (item: T) =>
      Object.entries(predicate).every(([name, value]) => item[name as keyof T] === value);
    const item = list.find(typeof predicate === 'function' ? predicate : hasFields);
    return item === undefined ? '' : getObjectValue(item, path);
  },

  /** Splits a text at the separator. A list of texts is returned unchanged. */
  splitString(value: unknown, separator = ','): unknown[] {
    if (Array.isArray(value) && typeof value[0] === 'string') return value;
    return value && typeof value === 'string' ? value.split(separator).map((part) => part.trim()) : [];
  },

  concatWithSpace(...parts: unknown[]): string {
    return parts.join(' ');
  },

  concatWithSeperator(...parts: unknown[]): string {
    return parts.join(' - ');
  },

  /** Returns 1 for a future time, -1 for a past one and 0 for the present moment. A text is a time of today. */
  compareTimeWithNow(time: DateTime | Date | string, format = 'HH:mm'): -1 | 0 | 1 {
    return Math.sign((typeof time === 'string' ? moment(time, format) : moment(time)).diff(moment())) as
      | -1
      | 0
      | 1;
  },

  /**
   * Compares objects field by field, and observables by their values. Null and an empty text are equal, but `{ a: null
   * }` and `{ a: '' }` are not.
   */
  isEquivalent(a: unknown, b: unknown): boolean {
    const [left, right] = [unwrap(a), unwrap(b)];
    if (!left || !right) return !left && !right;
    if (!isObject(left) || !isObject(right)) return left === right;
    const names = Object.getOwnPropertyNames(left);
    return (
      names.length === Object.getOwnPropertyNames(right).length &&
      names.every((name) => {
        const [x, y] = [unwrap(left[name]), unwrap(right[name])];
        return isObject(x) && isObject(y) ? this.isEquivalent(x, y) : x === y;
      })
    );
  },

  /**
   * Runs a function now, and again whenever a value changes that it has read. It never runs twice at the same time: if
   * something changes before a run has ended, one more run follows. A run ends when the promise of the function has
   * settled.
   */
  createObserver(run: () => unknown, context?: unknown): Computed<void> {
    const trigger = createTrigger();
    let isRunning = false;
    let isOutdated = false;
    const end = () => {
      if (!isOutdated) {
        isRunning = false;
        return;
      }
      setTimeout(() => {
        isRunning = isOutdated = false;
        trigger(undefined);
      });
    };
    const observer = computed(() => {
      trigger();
      if (isRunning) {
        isOutdated = true;
        return;
      }
      isRunning = true;
      try {
        const result = run.call(context ?? this);
        if (result instanceof Promise) result.then(end, end);
        else end();
      } catch (error) {
        ignoreError(error);
        end();
      }
    });
    this.subscriptions.push(observer);
    return observer;
  },
} satisfies ThisType<BaseVm>;
