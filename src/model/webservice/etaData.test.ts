/*
 * Checks how mapEtaData turns the back-end's arrivals into dates, and how training mode replaces
 * them with made-up times. Both tests read the same two tours, in which stop B has no estimate and
 * is left out.
 */
import { expect, test } from 'vitest';
import { mapEtaData } from './etaData';

const arrival = (TraRefId: string, ETA?: string) => ({
  TraRefId,
  CurrentPositionNo: 1,
  ArrivalType: 'CALCULATED',
  ETA,
  ETAMin: ETA,
});
const tours = [
  {
    ProRefId: 'P1',
    TraETAData: [arrival('A', '2030-01-01T10:00:00Z'), arrival('B'), arrival('C', '2030-01-01T11:00:00Z')],
  },
  { ProRefId: 'P2', TraETAData: [arrival('D', '2030-01-01T12:00:00Z')] },
];

test('estimated arrivals are read for the stops that have one', () => {
  const [first, second] = mapEtaData(tours, false);
  expect(first.traEtaData.map(({ traRefId, eta }) => [traRefId, eta.toISOString()])).toEqual([
    ['A', '2030-01-01T10:00:00.000Z'],
    ['C', '2030-01-01T11:00:00.000Z'],
  ]);
  expect(first.traEtaData[0]).toHaveProperty('etaMin');
  for (const unknown of ['etaMax', 'firstEta']) expect(first.traEtaData[0]).not.toHaveProperty(unknown);
  expect(second.proRefId).toBe('P2');
});

test('in training mode, the arrivals at all stops are half an hour apart', () => {
  const arrivals = mapEtaData(tours, true).flatMap(({ traEtaData }) => traEtaData);
  // The count runs on across tours and skips B, so A, C and D get 30, 60 and 90. Rounding absorbs
  // the milliseconds since the mapping.
  const minutes = arrivals.map(({ eta }) => Math.round((eta.valueOf() - Date.now()) / 60_000));
  expect(minutes).toEqual([30, 60, 90]);
});
