/*
 * Builds the tasks of one planned day and checks the counts per level, the links in both
 * directions and that the new set counts as unchanged.
 */
import { expect, test } from 'vitest';
import { dayTour } from '../../../../backend/tours';
import { makeTourTasks } from './tourTasks';

test('the tour of a day becomes related tasks', () => {
  const set = makeTourTasks([dayTour]);
  const [tour] = set.pro();
  expect([tour!.tra(), tour!.job(), tour!.uni()].map(({ length }) => length)).toEqual([5, 12, 60]);
  expect(set.uni()[59]!.pro()[0]).toBe(tour);
  expect(tour!.tra()[0]!.target.address.name1).toBe('Gartenmarkt Linde');
  expect(set.isChanged()).toBe(false);
});
