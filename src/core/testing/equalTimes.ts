/** Makes date-times equal in all unit tests if they are the same time, even if they were created in different ways. */
import { expect } from 'vitest';
import type { DateTime } from '../date';

const isTime = (value: unknown): value is DateTime => !!(value as Record<string, unknown>)?._isAMomentObject;

expect.addEqualityTesters([
  (a, b) => (isTime(a) && isTime(b) ? Object.is(a.valueOf(), b.valueOf()) : undefined),
]);
