import { observable, observableArray, options, tasks } from 'knockout';
import { afterEach, describe, expect, test } from 'vitest';
import { installObservableExtensions } from './observableExtensions';

installObservableExtensions();
afterEach(() => {
  options.deferUpdates = false;
});

test('listeners get the new value and the one before', () => {
  const amount = observable(1);
  const told: number[][] = [];
  const subscription = amount.subscribeChanged((...values) => told.push(values));
  amount(2);
  amount(5);
  subscription.dispose();
  amount(6);
  expect(told).toEqual([
    [2, 1],
    [5, 2],
  ]);
});

test('a list finds the element that shares a member with the sample', () => {
  const list = observableArray([{ no: 'A' }, { no: 'B' }]);
  expect(list.find('no', { no: 'B' })).toBe(list()[1]);
  expect(list.find('no', { no: 'C' })).toBeUndefined();
});

describe.each([false, true])('typed observables, deferred updates %s', (deferred) => {
  test.each<[type: 'string' | 'number', before: unknown, written: unknown, after: unknown, told: unknown[]]>([
    ['number', 5, '6.5', 6.5, [6.5]],
    ['number', 5, '5', 5, [5]],
    ['number', 5, 5, 5, []],
    ['number', 5, null, Number.NaN, [Number.NaN]],
    ['number', null, Number.NaN, Number.NaN, []],
    ['string', '', null, '', ['']],
    ['string', 'a', 7, '7', ['7']],
    ['string', 'a', 'a', 'a', []],
  ])('a %s observable with %j converts %j to %j', (type, before, written, after, told) => {
    options.deferUpdates = deferred;
    const value = observable(before).extend({ type });
    const heard: unknown[] = [];
    value.subscribe((now) => heard.push(now));
    tasks.runEarly();
    heard.length = 0;
    value(written);
    expect(value.peek()).toBe(after);
    tasks.runEarly();
    expect(heard).toEqual(told);
    expect(value()).toBe(after);
  });
});
