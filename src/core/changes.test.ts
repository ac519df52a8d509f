/*
 * Checks how differences between two records are found: for plain fields, for nested records that
 * compare themselves, and for lists, whose added and removed entries are reported as well.
 */
import { expect, test } from 'vitest';
import { type ChangeMap, findArrayChanges, findChanges, findNestedChanges } from './changes';

test('plain fields are compared by content', () => {
  // `c` differs too, but is not among the listed fields. The arrays in `a` are separate objects
  // with equal content.
  expect(findChanges({ a: [1], b: 1, c: 1 }, { a: [1], b: 2, c: 2 }, ['a', 'b'], 'x.')).toEqual({
    'x.b': { old: 1, new: 2 },
  });
});

test('changes within a nested record are reported under its path', () => {
  class Address {
    constructor(readonly city: string) {}
    changesTo(other: Address, prefix?: string): ChangeMap {
      return findChanges<Address>(this, other, ['city'], prefix);
    }
  }
  const [old, same, moved] = [new Address('Ulm'), new Address('Ulm'), new Address('Bonn')];
  const changes = findNestedChanges(
    { a: old, b: old, c: old, d: null },
    { a: same, b: moved, c: null, d: undefined },
    ['a', 'b', 'c', 'd'],
  );
  // A changed record appears twice, by its field and as a whole. Going from null to undefined in
  // `d` is no change.
  expect(changes).toEqual({
    'b.city': { old: 'Ulm', new: 'Bonn' },
    b: { old, new: moved },
    c: { old, new: null },
  });
});

// A new order alone is a change with nothing added or removed. Duplicates count singly: of two
// fives, one finds its match and the other is removed.
test.each([
  [[1, 2], [1, 2], undefined],
  [[1, 2], [2, 1], { added: [], removed: [] }],
  [[1, 2], [1, 3], { added: [3], removed: [2] }],
  [[{ a: 1 }, 5, 5], [5, { a: 1 }], { added: [], removed: [5] }],
  [[1, 2, 3], [3], { added: [], removed: [1, 2] }],
])('the changes of a list from %j to %j are found', (old, now, difference) => {
  const expected = difference && { list: { old, new: now, ...difference } };
  expect(findArrayChanges<{ list: unknown[] }>({ list: old }, { list: now }, ['list'])).toEqual(
    expected ?? {},
  );
});
