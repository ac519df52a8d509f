import { expect, test } from 'vitest';
import { findDeviceIds } from './deviceIds';

const noAgent = { typeId: -1, manufacturerId: -1, uniqueDeviceNo: '', serialNo: '' };

test.each([
  ['the device', { uniqueDeviceNo: 'D1', alternativeUniqueDeviceNo: 'D2' }, {}, '', 'D1'],
  ['its other number', { uniqueDeviceNo: '', alternativeUniqueDeviceNo: 'D2' }, {}, '', 'D2'],
  ['the agent', { uniqueDeviceNo: 'D1' }, { uniqueDeviceNo: 'A1' }, '', 'A1'],
  ['a login', { uniqueDeviceNo: 'D1' }, { uniqueDeviceNo: 'A1' }, 'SMARTX1', 'SMARTX1'],
  ['nobody', {}, {}, '', '<unique ID not available>'],
])('the unique id comes from %s', (_, device, agent, manualId, id) => {
  expect(findDeviceIds(device, { ...noAgent, ...agent } as never, manualId).uniqueDeviceId).toBe(id);
});

test.each([
  [0, 1301],
  [-1, 1301],
  [7, 7],
])('if the agent reports the type %i, the device has the type %i', (typeId, found) => {
  expect(findDeviceIds({ typeId: 1301 }, { ...noAgent, typeId } as never, '').typeId).toBe(found);
});
