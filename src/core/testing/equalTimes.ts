/** For all unit tests: date-times are equal when they are the same time, however they were made. */
import { expect } from 'vitest';
import type { DateTime } from '../date';

const isTime = (value: unknown): value is DateTime => !!(value as Record<string, unknown>)?._isAMomentObject;

expect.addEqualityTesters([
  (a, b) => (isTime(a) && isTime(b) ? Object.is(a.valueOf(), b.valueOf()) : undefined),
]);
