/*
 * Checks how the vehicle check catalogue becomes a tree of nodes, using one manager that is
 * initialised once. The tests share it: getData builds a new tree and also remembers it, and
 * getAddInfos looks up positions in that remembered tree. A test that reads positions therefore
 * calls getData first, and the one that replaces the settings restores them for the test cases
 * after it.
 */
import { beforeAll, expect, test } from 'vitest';
import { AddInfo, type CatalogueNode, type Status, type StatusObject } from './checkCatalogue';
import type { MdSettings } from './mdSettings';
import { MdStatusForChecklist } from './mdStatusForChecklist';
import { MdStatusVehicleCheck } from './mdStatusVehicleCheck';

const catalogue = new MdStatusVehicleCheck();

beforeAll(() => catalogue.initialize());

const find = (node: { entries: unknown }, name: string): Status =>
  (node.entries as Status[]).find((entry) => entry.name === name)!;

test('the check of a truck and its trailer is a tree of lists, areas and items', () => {
  const [status, addInfos] = catalogue.getData(['truck', 'trailer']) as StatusObject[];
  expect(status.entries.map((list) => list.name)).toEqual(['truck', 'trailer']);
  // The list types restrict only the status group, so the addInfos group keeps its 8 entries.
  expect(addInfos.entries).toHaveLength(8);
  const truck = find(status, 'truck');
  const tyres = find(truck, 'tyres');
  // A list starts with the configured view, unfolded here. transformObject switches that state
  // once for areas and items, so they start folded.
  expect([truck, tyres, find(tyres, 'airPressure')].map((node) => node.meta?.extended())).toEqual([
    true,
    false,
    false,
  ]);
  const { '.flags': flags } = find(tyres, 'airPressure').entries as CatalogueNode;
  expect(Object.values(catalogue.FLAG)).toContain(flags?.remark);
  // The results that the signer can choose stay as they are stored.
  expect(find(truck, 'resultStatus').entries).toMatchObject({
    '.status': [{ value: 'OK' }, expect.anything()],
  });
});

test('an item has the positions that its defect can have, each time with a new display state', () => {
  const [status] = catalogue.getData() as StatusObject[];
  const areas = find(status, 'truck').entries as Status[];
  // Areas whose entries are not an array were rejected by holdsItems and contribute no items.
  const items = areas.flatMap((area) => (Array.isArray(area.entries) ? area.entries : []));
  const headlight = items.find((item) => item.name === 'dimmedHeadlight')!;
  const positions = catalogue.getAddInfos(headlight) as Status;
  expect(positions).toMatchObject({
    name: 'positionFrontLight',
    '.typeCode': 'PFL',
    '.restriction': 'multiple',
    entries: [
      { name: 'frontLeft', '.codeElement': 'FL' },
      { name: 'frontRight', '.codeElement': 'FR' },
    ],
  });
  // Each call of getAddInfos makes new options with new Meta objects, so this check mark must not
  // appear in the second result.
  (positions.entries as Status[])[0].meta!.switchChecked();
  const again = catalogue.getAddInfos(headlight) as Status;
  expect((again.entries as Status[])[0].meta!.checked()).toBe(false);

  const without = items.find((item) => !(item.entries as { '.addInfos': string[] })['.addInfos']?.length)!;
  expect(catalogue.getAddInfos(without)).toEqual(new AddInfo());
});

test('an item without a code is reported by its name', () => {
  const { mdSettings } = catalogue as unknown as { mdSettings: MdSettings };
  // With both .status and .info, brakes passes holdsItems, and its object members become items.
  // Here leaks has no code and gets "brakes.leaks", while airReservoir keeps "BRAR".
  const brakes = {
    '.status': 'BR',
    '.info': true,
    leaks: { '.flags': {} },
    airReservoir: { '.status': 'BRAR' },
  };
  mdSettings.setTemporarySettings({
    masterData: { statusVehicleCheck: [{ status: { truck: { brakes } } }] },
  });
  const [status] = catalogue.getData() as StatusObject[];
  const items = find(find(status, 'truck'), 'brakes').entries as Status[];
  // Restored before the expectation, so that a failure there cannot leave this small catalogue to
  // later tests.
  mdSettings.revertTemporarySettings();
  expect(items.map(({ entries }) => (entries as CatalogueNode)['.status'])).toEqual(['brakes.leaks', 'BRAR']);
});

test('the display state does not change the JSON text of a list, by which stored checks are recognised', () => {
  const [status] = catalogue.getData() as StatusObject[];
  const truck = find(status, 'truck');
  const text = JSON.stringify(truck);
  truck.meta!.switchExtended();
  truck.meta!.damageStatus('damaged');
  expect(JSON.stringify(truck)).toBe(text);
});

test('a missing catalogue has no lists and causes no error', async () => {
  const lists = new MdStatusForChecklist();
  await lists.initialize();
  expect(lists.getData()).toEqual([]);
  // Empty content has no first element, which gives false. For the car, the status group exists
  // but lacks that key.
  expect([lists.checkListAvailable('truck'), catalogue.checkListAvailable('car')]).toEqual([false, false]);
  expect(catalogue.checkListAvailable('trailer')).toBe(true);
});
