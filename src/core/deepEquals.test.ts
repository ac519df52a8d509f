/*
 * Checks `deepEquals` with typed properties, plain members, dates and lists. Typed properties live
 * in accessors on the prototype with backing fields, so they follow other rules than plain
 * members.
 */
import { expect, test } from 'vitest';
import { moment } from './date';
import { deepEquals } from './deepEquals';
import { defineProperty } from './defineProps';

class Place {
  @defineProperty('Str') city!: string;
  @defineProperty('DateTime') seen!: unknown;
  notes: string[] = [];

  constructor(members: Partial<Place> = {}) {
    // Assigning runs the setters: `city: ''` stores null in `_city`, while an untouched record has
    // no `_city` at all. Both read as ''.
    Object.assign(this, members);
  }
}

// Unset dates are compared by `_seen`, since their getter returns a new present time at each read.
test.each<[string, unknown, unknown, boolean]>([
  ['an unset text property equals an empty one', new Place(), new Place({ city: '' }), true],
  ['two unset dates are equal', new Place(), new Place({ seen: null }), true],
  ['an unset date differs from a set one', new Place(), new Place({ seen: moment() }), false],
  ['records with different plain members differ', new Place(), new Place({ notes: ['a'] }), false],
  ['an undefined plain member differs from an empty text', { a: undefined }, { a: '' }, false],
  ['a missing member equals an undefined one', { a: 1 }, { a: 1, b: undefined }, true],
  ['the same time in two zones is equal', moment.utc(5), moment(5), true],
  ['durations of one length are equal', moment.duration(90, 's'), moment.duration({ m: 1, s: 30 }), true],
  ['nested lists in another order differ', { a: [1, [2]] }, { a: [[2], 1] }, false],
  ['a list differs from an object with its members', ['a'], { 0: 'a' }, false],
  ['null differs from an object', null, {}, false],
  ['a number differs from its text', 1, '1', false],
])('%s', (_, a, b, equal) => {
  expect(deepEquals(a, b)).toBe(equal);
  // Swapping the arguments catches members that only one side has.
  expect(deepEquals(b, a)).toBe(equal);
});
