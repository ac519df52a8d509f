/*
 * Checks the conversions of typed properties. Writing goes through the setter into the backing
 * field, and reading converts that field again, so the tests look at both sides.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { moment } from './date';
import { defineOnPrototype, defineProperty, type ValueType } from './defineProps';

class Item {
  @defineProperty('Str') str!: unknown;
  @defineProperty('Int') int!: unknown;
  @defineProperty('Float') float!: unknown;
  @defineProperty('Bool') bool!: unknown;
  @defineProperty('DateTime') dateTime!: unknown;
}

// A fake clock left running would affect later tests.
afterEach(() => vi.useRealTimers());

/**
 * The 250 ms show the difference between types: Int drops them, Float keeps them as 0.25.
 */
const noon = moment.utc('2024-05-01T12:00:00.250Z');
const seconds = Math.floor(noon.valueOf() / 1000);

// Each row has the property, the written value, the stored value and the value read. Int cuts to
// 32 bits, so 2 ** 32 + 1 becomes 1. Bool goes by truthiness, so the text 'false' is true.
test.each<[keyof Item, unknown, unknown, unknown]>([
  ['str', '', null, ''],
  ['str', 12, '12', '12'],
  ['str', false, 'false', 'false'],
  ['str', noon, '2024-05-01T12:00:00.250Z', '2024-05-01T12:00:00.250Z'],
  ['str', {}, null, ''],
  ['int', ' -12abc', -12, -12],
  ['int', 'abc', null, 0],
  ['int', -3.9, -3, -3],
  ['int', 2 ** 32 + 1, 1, 1],
  ['int', noon, seconds, seconds],
  ['float', '1.5 t', 1.5, 1.5],
  ['float', Number.NaN, null, 0],
  ['float', noon, seconds + 0.25, seconds + 0.25],
  ['bool', 'false', true, true],
  ['bool', undefined, false, false],
])('a property of type "%s" converts %j', (member, written, stored, read) => {
  const item = new Item();
  item[member] = written;
  expect((item as unknown as Record<string, unknown>)[`_${member}`]).toBe(stored);
  expect(item[member]).toBe(read);
});

test('a date-time accepts texts and seconds, and returns the present time while it is unset', () => {
  vi.useFakeTimers({ now: 5_000 });
  const item = new Item();
  expect(Number(item.dateTime)).toBe(5_000);
  // The number 0 is a time, the start of 1970, and does not count as unset.
  item.dateTime = 0;
  expect(Number(item.dateTime)).toBe(0);
  item.dateTime = noon;
  // The very same object is stored, not a clone, so calculating with it would change the record.
  expect(item.dateTime).toBe(noon);
  item.dateTime = '2024-05-01T14:00:00.250+02:00';
  expect(Number(item.dateTime)).toBe(noon.valueOf());
  // An unreadable text stores null, which discards the earlier time.
  item.dateTime = 'tomorrow';
  vi.setSystemTime(6_000);
  expect(Number(item.dateTime)).toBe(6_000);
});

test('a property can also be read and written as other types', () => {
  class Weight {}
  defineOnPrototype(Weight, [{ name: 'net', type: 'Str', getter: ['Int', 'Bool'] }]);
  // Writing `netInt` uses the setter of `net`, which is Str, so the whole text is kept and only
  // reading as Int gives 12.
  const weight = Object.assign(new Weight() as Record<string, unknown>, { netInt: '12 kg' });
  expect([weight.net, weight.netInt, weight.netBool]).toEqual(['12 kg', 12, true]);
  const unknown = 'Text' as ValueType;
  expect(() => defineOnPrototype(Weight, [{ name: 'a', type: unknown }])).toThrow('Unknown ValueType: Text');
  expect(() => defineOnPrototype(Weight, [{ name: 'a', type: 'Str', getter: [unknown] }])).toThrow(
    'Unknown ReturnType: Text',
  );
});
