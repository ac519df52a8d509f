/*
 * Exercises how taps, remarks and photos add, change and remove the recorded defects of a vehicle
 * check, and how the check list tree mirrors them. Each test builds its own check with startCheck
 * and addresses entries by paths such as truck/engine. The recorded statuses and the marks on the
 * tree are compared separately, because the tree can be discarded and built again from the
 * statuses. Edits start either from a touched entry or from a status in the result list, and both
 * ways must reach the same defect.
 */
import { computed } from 'knockout';
import { beforeAll, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Image } from '../../model/data/image';
import { shownAt, startCheck, statusesOf, summaryOf, tap, touch } from './testing/startCheck';

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());

const OIL = 'truck/engine/oilLevelEngine';
const LEFT = 'truck/tyres/airPressure/frontLeft';
const RIGHT = 'truck/tyres/airPressure/frontRight';

test('a tap marks an item as damaged, and the next tap removes the damage', async () => {
  const { check } = startCheck();
  expect(tap(check, OIL)).toBe(true);
  expect(summaryOf(check)).toEqual(['ENOLE ADDED']);
  expect(shownAt(check, OIL)).toEqual(['checked', 1, 'ADDED']);
  expect(shownAt(check, 'truck/engine')).toEqual(['checked', 1, 'ADDED']);

  // For an item, the second tap ends in switchStatus, which drops the status and returns false.
  // The mark on the parent area has to go with it.
  expect(tap(check, OIL)).toBe(false);
  expect(summaryOf(check)).toEqual([]);
  expect([shownAt(check, OIL), shownAt(check, 'truck/engine')]).toEqual([[], []]);
});

test.each([OIL, LEFT])('a third tap restores the remark and photos of the removed defect (%s)', (place) => {
  const { check } = startCheck();
  for (const other of [RIGHT, place]) {
    tap(check, other);
    check.getRemark(touch(check, other));
    check.statusRemark(`remark for ${other}`);
    check.saveRemark();
  }
  const image = [Object.assign(new Image(), { id: 'i1', contentType: 'DAMAGE' })];
  check.currentStatus()!.image = image;
  tap(check, place);
  expect(shownAt(check, place)).toEqual([]);
  // RIGHT is removed after the tested place, so bringing back simply the latest removed defect
  // would show the wrong remark. Setting the status to null discards the tree, so the restored
  // data cannot come from the old entries.
  tap(check, RIGHT);
  check.status = null;
  tap(check, place);
  expect(shownAt(check, place)).toEqual(['checked', 1, 'ADDED', 'remark', 'image']);
  expect(statusesOf(check)).toMatchObject([
    { remark: `remark for ${place}`, editStateRemark: 'acquired', image },
  ]);
});

test('each position has a status of its own, and its item counts them', async () => {
  const { check } = startCheck();
  expect([tap(check, LEFT), tap(check, RIGHT)]).toEqual([true, true]);
  expect(summaryOf(check)).toEqual(['TAP:FL ADDED', 'TAP:FR ADDED']);
  expect(shownAt(check, 'truck/tyres/airPressure')).toEqual(['checked', 2, 'ADDED']);

  // switchReasonCode drops a status that has no further state and returns an empty string, where
  // an item returns false. The item's count falls from 2 to 1, and its mark stays because the
  // right tyre is still damaged.
  expect(tap(check, LEFT)).toBe('');
  expect(summaryOf(check)).toEqual(['TAP:FR ADDED']);
  expect(shownAt(check, 'truck/tyres/airPressure')).toEqual(['checked', 1, 'ADDED']);
  expect(shownAt(check, LEFT)).toEqual([]);
});

test('an area shows the worst state of its damages', async () => {
  const { check } = startCheck();
  // With cycling on, a tap steps through the allowed states before the defect is removed. LEFT
  // goes from ADDED to ADDED_AND_REPAIRED, a new ADDED on RIGHT outranks it for the area, and the
  // third tap on LEFT removes it.
  check.toggleDamageStatus(true);
  check.damageStatusList = ['ADDED', 'ADDED_AND_REPAIRED'];
  tap(check, LEFT);
  expect(tap(check, LEFT)).toBe('ADDED_AND_REPAIRED');
  expect(shownAt(check, 'truck/tyres')).toEqual(['checked', 1, 'ADDED_AND_REPAIRED']);
  tap(check, RIGHT);
  expect(shownAt(check, 'truck/tyres')).toEqual(['checked', 2, 'ADDED']);
  expect(tap(check, LEFT)).toBe('');
  expect(summaryOf(check)).toEqual(['TAP:FR ADDED']);
});

test('items with the same code are distinguished by their positions', async () => {
  const { check, parent } = startCheck();
  const rear = 'truck/lightingDeviceRearMiddle/turnIndicators/rearLeft';
  tap(check, 'truck/lightingDeviceFront/turnIndicators/frontLeft');
  tap(check, rear);
  expect(summaryOf(check)).toEqual(['LDFTI:FL ADDED', 'LDFTI:ROL ADDED']);
  expect(shownAt(check, 'truck/lightingDeviceFront')).toEqual(['checked', 1, 'ADDED']);
  expect(shownAt(check, 'truck/lightingDeviceRearMiddle')).toEqual(['checked', 1, 'ADDED']);

  // The driver edits the status in the result list while another area is open.
  touch(check, OIL);
  const status = statusesOf(check)[1];
  check.getRemark(status, true);
  check.statusRemark('blinks twice');
  expect(check.saveRemark(true)).toBe('resultList');
  vi.spyOn(parent.image, 'saveImagesToVehicleCheck').mockImplementation((edited) => {
    edited.image = [new Image()];
  });
  check.getImages(status, true);
  check.saveImages(true);
  expect(shownAt(check, rear)).toEqual(['checked', 1, 'ADDED', 'remark', 'image']);
  // Passing the status instead of a position is how the result list taps. The marks must vanish
  // from the rear area only, although the front item has the same code LDFTI.
  expect(check.switchReasonCode(null, status)).toBe('');
  expect([shownAt(check, rear), shownAt(check, 'truck/lightingDeviceRearMiddle')]).toEqual([[], []]);
  expect(shownAt(check, 'truck/lightingDeviceFront')).toEqual(['checked', 1, 'ADDED']);
});

test.each([
  ['a remark', 'check list', false],
  ['a photo', 'check list', false],
  ['a remark', 'result list', true],
  ['a photo', 'result list', true],
])('cancelling %s that is mandatory removes only its defect, in the %s', async (what, _list, fromList) => {
  const { check } = startCheck();
  tap(check, LEFT);
  check.getRemark(touch(check, LEFT));
  check.statusRemark('nail');
  check.saveRemark();
  check.switchRemark(touch(check, LEFT));
  tap(check, RIGHT);

  const [left, right] = statusesOf(check);
  const edited = fromList ? right : touch(check, RIGHT);
  if (what === 'a photo') {
    check.getImages(edited, fromList);
    check.removeImages();
  } else check.getRemark(edited, fromList);
  // Both statuses have the code TAP, so the value alone would match the left tyre as well. The
  // removal has to hit just the status that is being edited.
  check.removeStatus(check.currentStatus()?.value, null, null);

  expect(statusesOf(check)).toEqual([left]);
  expect(left.remark).toBe('nail');
  expect(shownAt(check, LEFT)).toEqual(['checked', 1, 'ADDED', 'remark']);
  expect(shownAt(check, RIGHT)).toEqual([]);
  expect(shownAt(check, 'truck/tyres/airPressure')).toEqual(['checked', 1, 'ADDED']);
  expect(shownAt(check, 'truck/tyres')).toEqual(['checked', 1, 'ADDED']);
  // The next edit does not restore the removed status.
  check.saveStatus();
  expect(statusesOf(check)).toEqual([left]);
});

test('the catalogue decides whether a defect needs a remark or a photo', async () => {
  const { check } = startCheck();
  tap(check, 'truck/engine/other');
  expect(check.currentStatus()?.flags?.remark).toBe('mandatory');
  expect([check.getEditState('editStateRemark'), check.getEditState('editStateImage')]).toEqual([
    true,
    false,
  ]);
  check.getRemark(touch(check, 'truck/engine/other'));
  // A mandatory remark holds the status back: while the remark is being edited, the defect is not
  // among the recorded ones until saveRemark stores the text.
  expect(statusesOf(check)).toEqual([]);
  check.statusRemark('belt squeaks');
  expect(check.saveRemark()).toBe('checkList');
  expect(check.checkFlags('editStateRemark')).toBe('acquired');
  expect(statusesOf(check).map(({ remark }) => remark)).toEqual(['belt squeaks']);

  check.getRemark(touch(check, 'truck/engine/other'));
  check.statusRemark('never mind');
  check.saveRemark(false, true);
  expect(statusesOf(check).map(({ remark }) => remark)).toEqual(['belt squeaks']);
});

test('without positions a status belongs to the item that was tapped', async () => {
  const { check } = startCheck({ withAddInfo: false });
  const front = 'truck/lightingDeviceFront/turnIndicators';
  const rear = 'truck/lightingDeviceRearMiddle/turnIndicators';
  tap(check, front);
  tap(check, rear);
  tap(check, rear);
  // Without positions, a defect of either item would give this same summary, so only the marks
  // show which item owns the status. Here the rear one was tapped twice and is clear again.
  expect(summaryOf(check)).toEqual(['LDFTI ADDED']);
  expect([shownAt(check, front), shownAt(check, rear)]).toEqual([['checked', 1, 'ADDED'], []]);
  tap(check, front);
  tap(check, rear);
  // The next read builds a new tree.
  check.status = null;
  expect([shownAt(check, front), shownAt(check, rear)]).toEqual([[], ['checked', 1, 'ADDED']]);
});

test('a check list that is added later keeps the recorded defects', async () => {
  const { check } = startCheck();
  check.listTypes = { truck: 'truck' };
  check.defaultListTypes = {};
  expect(check.status[0].entries.map(({ name }) => name)).toEqual(['truck']);
  tap(check, LEFT);
  const before = check.status;
  // Two reads without a change must return the same tree. Adding a list to the same listTypes
  // object has to be noticed all the same, and the new tree takes its marks from the recorded
  // statuses.
  expect(check.status).toBe(before);
  check.listTypes.trailer = 'trailer';
  expect(check.status[0].entries.map(({ name }) => name)).toEqual(['truck', 'trailer']);
  expect(shownAt(check, LEFT)).toEqual(['checked', 1, 'ADDED']);
  tap(check, LEFT);
  expect(summaryOf(check)).toEqual([]);
});

test('default lists replace lists that are missing in the catalogue', async () => {
  const { check } = startCheck();
  check.listTypes = { truck: 'TRACTOR', trailer: 'trailer' };
  check.checkAndSetStatusList(true);
  expect([check.listTypes.truck, check.useTruckDefaultList(), check.useTrailerDefaultList()]).toEqual([
    'truck',
    true,
    false,
  ]);
  // A list that is missing in the catalogue and in the defaults must not cause a new tree on every read.
  check.listTypes = { truck: 'truck', trailer: 'CAR' };
  check.defaultListTypes = { trailer: 'CAR' };
  // Each access is a separate read, so toBe fails if the second one builds another tree.
  expect(check.status).toBe(check.status);
});

test('a page with check lists is drawn again only when the lists change', async () => {
  const { check } = startCheck();
  const drawn: string[] = [];
  // A computed runs once on creation and again when an observable it has read changes, so the
  // length of drawn counts the redraws. Taps and reading the result must add none, and the new
  // check type exactly one.
  computed(() => drawn.push(check.status[0].entries.map(({ name }) => name).join()));
  tap(check, OIL);
  check.getResultStatus(true);
  expect(drawn).toEqual(['truck,trailer']);
  check.vehicleCheckType('LOADING_CHECK');
  expect(check.status[0].entries.map(({ name }) => name)).toEqual(['loadingUnit']);
  expect(drawn).toEqual(['truck,trailer', 'loadingUnit']);
});
