/*
 * Checks how `ComObject` builds its key from the given fields, and how it replaces and compares
 * content.
 */
import { describe, expect, test } from 'vitest';
import { ComObject } from './comObject';

describe('the key of an addressee', () => {
  // A field that is given but empty, such as a tour number of 0, adds nothing to the key and makes
  // it invalid. "YARD" belongs to no key part, so that storage area is ignored.
  test.each([
    [{ tourNo: 4711, branch: 12 }, 'B12_T4711', true],
    [{ tourNo: '4711', branch: '' }, 'T4711', false],
    [{ tourNo: 0 }, '', false],
    [{ tourNo: '4711', driverNo: null }, 'T4711', false],
    [{}, '', false],
    [{ storageArea: '7', storageAreaType: 'HALL' }, 'SAH#7', true],
    [{ storageArea: '7', storageAreaType: 'YARD' }, '', false],
    [
      { storagePoint: '3', storagePointType: 'PITCH', vehicleNo: 'V1', department: 'X' },
      'VV1_SPP#3_DPTX',
      true,
    ],
  ])('%j', (source, comId, valid) => {
    expect(new ComObject(source)).toMatchObject({ comId, valid });
  });
});

test('new content replaces the old one, but `active` only changes if it is given', () => {
  const addressee = new ComObject({ driverNo: '1', active: true }).fromPlainObject({ tourNo: '2' });
  // `driverNo` is gone, while `active` stays true because the new content doesn't mention it.
  expect({ ...addressee }).toEqual({ comId: 'T2', valid: true, active: true, tourNo: '2' });
});

test('addressees with the same data are equal, even if only one is active', () => {
  const addressee = new ComObject({ tourNo: '1', active: true });
  expect(addressee.isEqual({ tourNo: 1 })).toBe(true);
  // The key is "T1" on both sides, but an empty label differs from an absent one.
  expect(addressee.isEqual({ tourNo: 1, label: '' })).toBe(false);
  expect(new ComObject().isEqual(new ComObject({ branch: '' }))).toBe(true);
});
