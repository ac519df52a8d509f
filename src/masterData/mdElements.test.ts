// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import type { Device } from '../contracts/device';
import type { MasterDataAnswer, MasterDataRequests } from '../contracts/masterDataRequests';
import type { MasterDataTable } from '../contracts/model';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { PlatformError } from '../core/errors';
import { Signal } from '../core/signal';
import { LanguageModule } from '../model/appearance/languageModule';
import { MiscItem } from '../model/data/miscItem';
import { Registration } from '../model/registration/registration';
import { MdLoadingUnit } from './mdLoadingUnit';
import { MdMiscItem } from './mdMiscItem';
import { MdSettings } from './mdSettings';
import { MdStorage } from './mdStorage';
import { MdStoragePoints } from './mdStoragePoints';
import { createMasterDataTable } from './testing/memoryMasterData';

/**
 * The clock listener is ignored, so no test here learns of a changed device clock.
 */
const device = { getDeviceDescription: () => '', addSystemClockChangedListener: () => {} } as Device;
provideServices();
const settings = Container.get(MdSettings);
const requestTime = moment('2027-01-04T12:00:00.000Z');
/**
 * Read when a request runs, so a test replaces it between two updates. An `Error` makes the
 * request reject, as a lost network would.
 */
let answer: MasterDataAnswer | Error;
const request = vi.fn(async (_parameters?: object) => {
  if (answer instanceof Error) throw answer;
  return answer;
});
/**
 * Whatever request method a manager calls, it gets the same mock. `request` therefore counts the
 * calls of all managers, and `lastCall` shows the parameters of the latest one.
 */
const model = new Proxy({}, { get: () => request }) as MasterDataRequests;
/**
 * Stands for the database of the device: it outlives each `start` within a test, and `beforeEach`
 * replaces it so that no rows reach the next test.
 */
let table: MasterDataTable;

/** Starts the app again on the same device, and returns its manager. */
async function start<T extends { initialize(model: MasterDataRequests): Promise<void> }>(
  Manager: new () => T,
): Promise<T> {
  const storage = new MdStorage();
  // Provided before the manager is created, so that a lookup in the container from then on finds
  // the storage that has just been opened on the table.
  Container.provide(MdStorage, () => storage);
  await storage.initialize(table, device);
  const manager = new Manager();
  await manager.initialize(model);
  return manager;
}

beforeEach(() => {
  table = createMasterDataTable();
  request.mockClear();
});

test('each checkpoint has its kinds, statuses and actions of loading units, and an empty answer deletes none', async () => {
  // The quotes are part of the configured value, and `getEquipmentTypes` has to strip them.
  const iconMap = [{ type: 'BOX', icon: "'mox_icons_arrival'" }];
  const loadingUnitManager = { HUB: { iconMap, actions: [{ id: 'WASH', name: 'Wash' }] } };
  settings.setTemporarySettings({ loadingUnitManager });
  const translate = vi.spyOn(Container.get(LanguageModule), 'translate');
  translate.mockImplementation((key) => (key.endsWith('truckType.BOX') ? 'Swap body' : key));

  const units = await start(MdLoadingUnit);
  const TypeList = [
    { Type: 'BOX', Positions: [{ id: '1', name: 'front' }] },
    { Type: 'BAG', Checkpoints: ['DEPOT'] },
  ];
  answer = { content: { TypeList, StatusList: [{ Value: 'OK', Checkpoint: 'HUB' }] }, requestTime };
  await units.checkForUpdate();
  // Both lists are present but empty, so their lengths add up to 0 and `processUpdate` stores
  // nothing. The restart below must still find the first answer.
  answer = { content: { TypeList: [], StatusList: [] }, requestTime };
  await units.checkForUpdate();

  const later = await start(MdLoadingUnit);
  // BOX names no checkpoints and is thus used at each of them, while BAG is limited to DEPOT. At
  // HUB, `others` is therefore empty.
  const [box, ...others] = later.getEquipmentTypes('HUB');
  expect([`${box}`, box.icon, others]).toEqual(['Swap body', 'mox_icons_arrival', []]);
  expect(`${box.getPositionById('1')}`).toBe('front');
  // DEPOT has no entry in the settings, so its icon map is empty and even BOX gets no icon here.
  expect(later.getEquipmentTypes('DEPOT').map(({ id, icon }) => [id, icon])).toEqual([
    ['BOX', ''],
    ['BAG', ''],
  ]);
  expect(later.getMasterStatusForValue('HUB', 'OK').checkpoint).toBe('HUB');
  // The only stored status belongs to HUB. For DEPOT a new one is made from the code, which keeps
  // the default checkpoint of `EquipmentStatus`.
  expect(later.getMasterStatusForValue('DEPOT', 'OK')).toMatchObject({ name: 'OK', checkpoint: 'NEUTRAL' });
  expect(later.getMasterActionSet('HUB').map(String)).toEqual(['Wash']);
  expect(later.getMasterActionSet('DEPOT')).toEqual([]);
  translate.mockRestore();
});

test('miscellaneous items keep their state and values after a restart, and an empty answer deletes them', async () => {
  const key = Object.assign(new MiscItem(), { ident: 'K1', currentState: 3, checkpoint: 'HUB' });
  key.keyValuePairs = { colour: { type: 'string', value: 'red' } };
  // The second item has no checkpoint: it is missing from the set of HUB, but counts in the full
  // set of two.
  answer = { content: [key, new MiscItem()], requestTime };
  await (await start(MdMiscItem)).checkForUpdate();

  const items = await start(MdMiscItem);
  const [stored, ...others] = items.getMasterMiscItemSet('HUB');
  expect([stored.currentState, stored.getKeyValuePairByKey('colour'), others]).toEqual([3, 'red', []]);
  expect(items.getMasterMiscItemSet()).toHaveLength(2);
  // Unlike the lists of loading units, this answer always holds all items, so an empty array is
  // stored and clears the list.
  answer = { content: [], requestTime };
  await items.checkForUpdate();
  expect(items.getMasterMiscItemSet()).toEqual([]);
});

test('storage points follow the branch, even if it changes without a network', async () => {
  let branch = '1';
  const registrationChangedEvent = new Signal<[changes: object]>();
  const registration = { registrationChangedEvent, getBranch: () => branch } as unknown as Registration;
  Container.provide(Registration, () => registration);
  const storagePoints = { enable: true, filterByBranch: true };
  settings.setTemporarySettings({ core: { masterData: { storagePoints } } });
  const gate = { Id: '1', Type: 'GATE' };

  const points = await start(MdStoragePoints);
  answer = { content: [gate, { Id: '2', Type: 'PITCH' }], requestTime };
  await points.checkForUpdate();
  answer = { content: [], requestTime };
  await points.checkForUpdate();
  // The empty answer has left the gate in place, and the request named the branch and a last
  // request time, so it asked for changes only.
  expect(request.mock.lastCall).toMatchObject([{ branchNos: ['1'], lastRequestTime: expect.anything() }]);
  expect(points.getStoragePoints('GATE')).toEqual([gate]);

  answer = new PlatformError('no network');
  branch = '2';
  // A change that does not concern the branch must cause no request, so the count stays at 2.
  registrationChangedEvent.dispatch({ tourNo: 'changed' });
  expect(request).toHaveBeenCalledTimes(2);
  registrationChangedEvent.dispatch({ branch: 'changed' });
  // The event handler works asynchronously and nothing returns its promise, so the test polls for
  // the third request.
  await expect.poll(() => request.mock.calls.length).toBe(3);
  answer = { content: [], requestTime };
  await points.checkForUpdate();
  // No time is sent, because nothing has been received for branch 2 yet. The empty answer then
  // leaves no points, not those of branch 1.
  expect(request.mock.lastCall).toEqual([{ branchNos: ['2'], lastRequestTime: undefined }]);
  expect(points.getStoragePoints()).toEqual([]);

  answer = { content: [gate], requestTime };
  const late = points.checkForUpdate();
  // The branch changes while the request is under way. Its answer belongs to branch 2 and must not
  // be shown for the new state.
  branch = '';
  await late;
  expect(points.getStoragePoints(), 'these are of the former branch').toEqual([]);
  await points.checkForUpdate();
  // Two requests were made for branch 1 and three for branch 2. Without a branch, the last update
  // sends none.
  expect(request).toHaveBeenCalledTimes(5);
});
