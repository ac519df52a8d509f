/*
 * Checks how many tours, stops, consignments and packages the sample data has, and through count
 * also that no task id and no package label occurs twice.
 */
import { expect, test } from 'vitest';
import { dayTour, makeDepot, type PlannedTour } from './tours';

function count(tours: PlannedTour[]) {
  const stops = tours.flatMap((tour) => tour.stops);
  const consignments = stops.flatMap((stop) => stop.consignments);
  const packages = consignments.flatMap((consignment) => consignment.packages);
  const tasks = [...tours, ...stops, ...consignments, ...packages];
  expect(new Set(tasks.map(({ id }) => id)).size).toBe(tasks.length);
  expect(new Set(packages.map(({ label }) => label)).size).toBe(packages.length);
  return [tours.length, stops.length, consignments.length, packages.length];
}

test('tours and depots have the expected size, and all ids and labels are unique', () => {
  expect(count([dayTour])).toEqual([1, 5, 12, 60]);
  expect(count(makeDepot(10_000))).toEqual([20, 200, 2000, 10_000]);
  // The tours get 500, 500 and 3 packages, so the last one has a single stop with one consignment:
  // 10 + 10 + 1 stops.
  expect(count(makeDepot(1003))).toEqual([3, 21, 201, 1003]);
});
