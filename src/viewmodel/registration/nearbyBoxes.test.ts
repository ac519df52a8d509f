/*
 * Runs addNearbyBoxes twice with the same finds: the first call must complete the list, the second
 * must leave each entry as it is.
 */
import { expect, test } from 'vitest';
import { addNearbyBoxes } from './nearbyBoxes';

test('found boxes are added to their vehicles, and change nothing when they are found again', () => {
  const tanker = { No: '7', RegistrationNo: 'AB 7' };
  const crane = { No: '8', RegistrationNo: 'AB 8' };
  const found = [
    { address: 'B7', name: 'Box <AB 7   >' },
    { address: 'A1', name: 'Headset' },
    { address: 'B9', name: 'Box <XY 9>' },
  ];
  // The list and the master data are in opposite orders, so the expected result shows that the
  // order of the list wins.
  const shown = addNearbyBoxes([crane, tanker], found, [tanker, crane]);
  expect(shown).toEqual([
    crane,
    { ...tanker, address: 'B7', name: 'Box <AB 7   >' },
    { No: 'XY 9', RegistrationNo: 'XY 9', address: 'B9', name: 'Box <XY 9>' },
  ]);
  const again = addNearbyBoxes(shown, found, [tanker, crane]);
  // Entries are compared by identity, because a needless copy would still be equal.
  expect(again.every((entry, index) => entry === shown[index])).toBe(true);
  expect(tanker).not.toHaveProperty('address');
});
