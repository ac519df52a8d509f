import { expect, test } from 'vitest';
import { moment } from './date';
import { deepEquals } from './deepEquals';
import { defineProperty } from './defineProps';

class Place {
  @defineProperty('Str') city!: string;
  @defineProperty('DateTime') seen!: unknown;
  notes: string[] = [];

  constructor(members: Partial<Place> = {}) {
    Object.assign(this, members);
  }
}

test.each<[string, unknown, unknown, boolean]>([
  ['an unset text property and an empty one', new Place(), new Place({ city: '' }), true],
  ['two unset dates, which read as now', new Place(), new Place({ seen: null }), true],
  ['an unset and a set date', new Place(), new Place({ seen: moment() }), false],
  ['records that differ in a plain member', new Place(), new Place({ notes: ['a'] }), false],
  ['a plain unset and an empty text', { a: undefined }, { a: '' }, false],
  ['a missing and an unset member', { a: 1 }, { a: 1, b: undefined }, true],
  ['an instant in two zones', moment.utc(5), moment(5), true],
  ['durations of one length', moment.duration(90, 's'), moment.duration({ m: 1, s: 30 }), true],
  ['nested lists in another order', { a: [1, [2]] }, { a: [[2], 1] }, false],
  ['a list and an object with its members', ['a'], { 0: 'a' }, false],
  ['nothing and an object', null, {}, false],
  ['a number and its text', 1, '1', false],
])('%s', (_, a, b, equal) => {
  expect(deepEquals(a, b)).toBe(equal);
  expect(deepEquals(b, a)).toBe(equal);
});
