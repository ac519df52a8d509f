/*
 * Checks the managers of vehicles, stock locations and packing. The vehicle test goes through
 * requests and answers, using an in-memory table and a mock that returns the current `answer`. The
 * other two pass their data directly to `setData` and need no request. The storage from the
 * container is opened on a new table before each test, so no stored rows are carried over.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Device } from '../contracts/device';
import type { MasterDataAnswer, MasterDataRequests } from '../contracts/masterDataRequests';
import { evaluateExpression } from '../core/codeBinder';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { MdPacking } from './mdPacking';
import { MdSettings } from './mdSettings';
import { MdStockLocation } from './mdStockLocation';
import { MdStorage } from './mdStorage';
import { MdVehicle } from './mdVehicle';
import { createMasterDataTable } from './testing/memoryMasterData';

const device = { getDeviceDescription: () => '', addSystemClockChangedListener: () => {} } as Device;
let answer: MasterDataAnswer | null;
const request = vi.fn(async () => answer);
const model = new Proxy({}, { get: () => request }) as MasterDataRequests;

beforeEach(async () => {
  request.mockClear();
  await Container.get(MdStorage).initialize(createMasterDataTable(), device);
});

test('a request for vehicles contains the time of the last answer, and an empty answer deletes none', async () => {
  const vehicles = new MdVehicle();
  const changed = vi.fn();
  // Records how many vehicles there are at each event. The single entry `[[3]]` expected below
  // shows that the empty answers dispatch nothing.
  vehicles.changedEvent.add(() => changed(vehicles.getData().length));
  await vehicles.initialize(model);
  expect(vehicles.sorted('No')).toEqual([]);

  const requestTime = moment.utc('2027-01-04T12:00:00.000Z');
  const truck = { No: '42', RegistrationNo: 'B', Group: 'TRUCK' };
  const trailer = { No: '7', RegistrationNo: 'A', Group: 'TRAILER' };
  answer = { content: [{ No: '1' }, truck, trailer], requestTime };
  await vehicles.checkForUpdate({ group: 'x' });
  answer = { content: [], requestTime: moment() };
  await vehicles.checkForUpdate({ group: 'x' });
  // The second argument asks for a full update, so this request must omit the time again, as the
  // first one did.
  await vehicles.checkForUpdate({ group: 'x' }, true);
  const [[first], [second], [full]] = request.mock.calls as unknown as [Record<string, unknown>][];
  expect([first, full]).toEqual([{ group: 'x' }, { group: 'x' }]);
  // Both sides are compared as text, which contains the UTC offset of a moment. The expected time
  // is therefore converted to local time first.
  expect(String(second.lastRequestTime)).toBe(String(requestTime.local()));

  expect(changed.mock.calls).toEqual([[3]]);
  // The vehicle without a registration number comes last, although it was sent first and has the
  // lowest `No`.
  expect(vehicles.getVehicle()).toEqual([trailer, truck, { No: '1' }]);
  // The stored number is the string "42". The number 42 matches it only if the third argument
  // allows a loose comparison.
  expect([vehicles.filterByKeyValue('No', 42), vehicles.filterByKeyValue('No', 42, true)]).toEqual([
    [],
    [truck],
  ]);
  expect(vehicles.filterVehicleList([{ VehicleNo: '7' }], vehicles.getData())).toEqual([trailer]);
  const settings = Container.get(MdSettings);
  settings.setTemporarySettings({ core: { masterData: { useGroupFilterForVehicle: true } } });
  expect(vehicles.getTrailer()).toEqual([trailer]);
  settings.revertTemporarySettings();
});

test('no label of a place can break a menu or run as code', () => {
  const places = new MdStockLocation();
  expect(places.getRelatedComObjectsAsButtons()).toBe(false);
  places.setData({ RelatedComObjects: null });
  expect(places.getRelatedComObjByKeyValue('Label', 'Hall')).toEqual([]);
  // The quotes could end a string literal early, the backslash could cancel the escape of a quote,
  // and a raw line break may not stand in a quoted literal.
  const label = `L'entrepôt\\', alert(1), '"\n\u2028`;
  places.setData({ RelatedComObjects: [{ Label: label }] });
  const menu = places.getRelatedComObjectsAsButtons();
  const [entry] = menu ? menu.entries : [];
  expect(evaluateExpression(entry.caption)).toBe(label);
  // Here the label is nested twice: in JSON, and in the expression that contains this JSON. It
  // must survive both.
  const parameters = JSON.parse(evaluateExpression(entry.attr)['data-mox-params']);
  expect(parameters).toMatchObject({ result: 'saveStockLocation', resultAddInfo: { text: label } });
});

test('a branch has its own packing and the packing of all branches', () => {
  const packings = new MdPacking();
  // One entry for branch 10, one for all branches because its branch is empty, one for branch 20,
  // and one that has no id and only carries reason codes.
  packings.setData([
    { id: 'EUR', filter: [{ branch: '10' }], flags: { useAsUnitType: true } },
    { id: 'BOX', filter: [{ branch: '' }] },
    { id: 'ISO', filter: [{ branch: '20' }] },
    { differenceReasonCodes: ['lost'] },
  ]);
  expect(packings.getPackingByBranch('10').map((entry) => entry.id)).toEqual(['EUR', 'BOX']);
  expect([packings.getFilter('ISO'), packings.getFlags()[0]]).toEqual([
    [{ branch: '20' }],
    { useAsUnitType: true },
  ]);
  // `setData` has given each entry a new `Meta`, and nothing is selected at first.
  expect(packings.getUnitPacking()[0].meta?.checked()).toBe(false);
  // No entry has a status list, so the result is an empty array rather than undefined.
  expect([packings.getDifferenceReasonCodes(), packings.getPackingStatusList()]).toEqual([['lost'], []]);
});
