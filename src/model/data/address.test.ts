import { expect, test } from 'vitest';
import { Address } from './address';
import { GeoFence } from './geoFence';

function address(members: Partial<Address>): Address {
  return Object.assign(new Address(), members);
}

test('changes of an address do not include values of the device, such as its row id', () => {
  const before = address({ name1: 'A', city: 'Bonn', dbId: 1 });
  const after = address({ name1: 'A', name2: '', city: 'Köln', dbId: 2, valid: true });
  expect(before.changesTo(after, 'dispatcher.')).toEqual({ 'dispatcher.city': { old: 'Bonn', new: 'Köln' } });
});

test('a cloned address copies the geofence, shares the master data and keeps unset coordinates unset', () => {
  const source = address({ geoFence: new GeoFence(), masterData: {} });
  const clone = source.clone();
  expect(clone.masterData).toBe(source.masterData);
  expect(clone.geoFence).not.toBe(source.geoFence);
  expect(JSON.parse(JSON.stringify(clone))).toMatchObject({ _latitude: null, _longitude: null });
  expect(clone.latitude).toBe(0);
});
