import { observable } from 'knockout';
import { describe, expect, test } from 'vitest';
import { moment } from '../../core/date';
import { CheckListStatus } from './checkListStatus';
import type { CheckCatalogueEntry } from './checkStatus';
import { Image } from './image';
import { VehicleCheckResult } from './vehicleCheckResult';
import { VehicleCheckStatus } from './vehicleCheckStatus';

const demanding: CheckCatalogueEntry = {
  '.flags': { remark: 'mandatory', image: { acquire: 'optional' }, docImage: { acquire: 'mandatory' } },
};

function photo(contentType: string): Image {
  const image = new Image();
  image.contentType = contentType;
  return image;
}

describe.each([VehicleCheckStatus, CheckListStatus])('%o', (Status) => {
  test('a remark is acquired while it has a text, and otherwise demanded by the catalogue', () => {
    const status = new Status(undefined, 'TYRE', '', demanding);
    status.calcEditState();
    expect([status.editStateRemark, status.editStateImage, status.editStateDocImage]).toEqual([
      'mandatory',
      'optional',
      'mandatory',
    ]);
    status.remark = 'flat';
    expect(status.editStateRemark).toBe('acquired');
    status.remark = 5 as unknown as string;
    expect(status.remark).toBe('flat');
    status.remark = '';
    expect(status.editStateRemark).toBe('mandatory');
  });

  test('setting photos ignores the demands of the catalogue until `calcEditState` is called', () => {
    const status = new Status(undefined, 'TYRE', '', demanding);
    status.image = [photo('DAMAGE')];
    expect([status.editStateImage, status.editStateDocImage]).toEqual(['acquired', 'no']);
    status.calcEditState();
    expect(status.editStateDocImage).toBe('mandatory');
  });

  test('a photo flag may be a plain text', () => {
    const status = new Status(undefined, '', '', { '.flags': { image: 'no', remark: 'no' } });
    status.calcEditState();
    expect(status.getCumulativeEditState()).toBe('no');
  });

  test.each([
    [['mandatory', 'acquired', 'acquired'], 'mandatory'],
    [['acquired', 'acquired', 'acquired'], 'optional'],
    [['no', 'no', 'call'], 'call'],
    [['no', 'no', 'no'], 'no'],
  ] as const)('the edit states %j add up to %s', ([remark, image, docImage], together) => {
    const status = new Status();
    Object.assign(status, { editStateRemark: remark, editStateImage: image, editStateDocImage: docImage });
    expect(status.getCumulativeEditState()).toBe(together);
  });
});

test('a cloned status shares the damage state of its reason codes, but not the list of its photos', () => {
  const status = new VehicleCheckResult().getNewStatus();
  status.image = [photo('DAMAGE')];
  status.reasonCode = [{ code: 'FL', damageStatus: observable<string | undefined>('ADDED') }];
  const clone = status.clone();
  clone.reasonCode[0]?.damageStatus('REPAIRED');
  clone._image.push(photo('DAMAGE'));
  expect(status.reasonCode[0]?.damageStatus()).toBe('REPAIRED');
  expect([status.image.length, clone.image.length]).toEqual([1, 2]);
});

test('a check has only one entry for each inspected object', () => {
  const check = new VehicleCheckResult();
  const truck = check.createNewVehicleType('truck');
  expect(check.createNewVehicleType('truck')).toBe(truck);
  check.createNewVehicleType('trailer');
  check.removeVehicleType('truck');
  expect(check.vehicleTypeList().map(({ name }) => name)).toEqual(['trailer']);
});

test.each([
  ['1.5', 90],
  ['1,5', 90],
  [12, 720],
  [0, 0],
  ['', 0],
  ['PT1H30M', 90],
  [moment.duration(3, 'minutes'), 3],
])('operating hours written as %s are %d minutes', (written, minutes) => {
  const truck = new VehicleCheckResult().createNewVehicleType('truck');
  truck.operatingHours = written;
  expect(truck.operatingHours?.asMinutes()).toBe(minutes);
});
