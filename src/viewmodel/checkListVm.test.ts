/*
 * Runs whole checks through `CheckListVm`, from the first tap to the sent result, for a device and
 * for a truck with its trailer. Small check lists go into the settings, a fresh view model is
 * pointed at them, and taps are replayed the way the page makes them. The outcome is read from the
 * marks in the tree, the recorded statuses and the calls that reach the model. Tests that need a
 * later check pass the same module on, because the stored check lives in its model.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { MdStatusForChecklist } from '../masterData/mdStatusForChecklist';
import type { CheckListResult } from '../model/data/checkListResult';
import { Vehicle } from '../model/data/vehicle';
import { CheckListVm } from './checkListVm';
import { nodesAt, openCheckModule, shownAt } from './vehicleCheck/testing/startCheck';

const item = (code: string, more: object = {}) => ({
  '.status': code,
  '.info': '',
  '.addInfos': [],
  ...more,
});
/**
 * Without an earlier choice the first entry is chosen, so OK has to stay in front. The flags of
 * NOK are what `effectsOf` returns when the device is to be locked.
 */
const results = {
  '.status': [{ value: 'OK' }, { value: 'NOK', flags: { lockDevice: true } }],
};
const lists = {
  device: {
    optics: {
      lens: item('LENS', { '.addInfos': ['sides'] }),
      lamp: item('LAMP', { '.flags': { remark: 'mandatory' } }),
    },
    resultStatus: results,
  },
  truck: { cab: { door: item('DOOR') }, resultStatus: results },
  trailer: { load: { straps: item('STRAPS') }, resultStatus: results },
};
/**
 * An item gets these positions by naming `sides` in its `.addInfos`. Their `.codeElement` becomes
 * the reason code, so a tap on the left side of the lens is recorded as LENS with L.
 */
const sides = {
  left: { '.codeElement': 'L' },
  right: { '.codeElement': 'R' },
};

const settings = Container.get(MdSettings);
const configure = (status: object) =>
  settings.setTemporarySettings({
    masterData: { statusForChecklist: [{ status, addInfos: { sides } }] },
    vehicleCheck: { sendMails: false },
  });

// The device test replaces the lists at its end, so they are put back before each test.
beforeEach(async () => {
  configure(lists);
  await Container.get(MdStatusForChecklist).initialize();
});

function startCheckList(checkType: string, module = openCheckModule()) {
  const check = new CheckListVm(module.parent);
  // A page may read the tree before the check lists are chosen.
  expect(check.status[0].entries).toEqual([]);
  // The tree read above was built before any list was known, so it does not block the lists named
  // here: a later read replaces it.
  check.checkType(checkType);
  check.itemType(checkType === 'DEVICE' ? 'device' : 'truck');
  check.listTypes = { truck: 'truck', trailer: 'trailer', device: 'device' };
  return { check, ...module };
}

/** Does the same as a tap: the page marks the entry, then the workflow records it. */
function tap(check: CheckListVm, path: string): boolean {
  // The reason code of a position is built from the active entry, so the area has to be active
  // before the tap is recorded.
  const { area, item, position } = nodesAt(check, path);
  if (check.activeData() !== area) check.setActiveEntry(area);
  (position ?? item).meta!.switchChecked();
  return position ? check.switchReasonCode(position) : check.switchStatus(item);
}

/**
 * Gives one line for each element: its name, then each value with its reason code attached, such
 * as "device LENSL LAMP".
 */
const summaryOf = (check: CheckListResult) =>
  check
    .elementList()
    .map(({ name, status }) =>
      [name, ...status().map(({ value, reasonCode }) => value + reasonCode.map(({ code }) => code))].join(
        ' ',
      ),
    );

const LEFT = 'device/optics/lens/left';
const RIGHT = 'device/optics/lens/right';
const LAMP = 'device/optics/lamp';

test('a tap records an entry, and a second tap removes only this entry', () => {
  const { check } = startCheckList('DEVICE');
  expect([LEFT, RIGHT, LAMP].map((path) => tap(check, path))).toEqual([true, true, true]);
  expect(check.getEditState('editStateRemark')).toBe(true);
  expect(summaryOf(check.data())).toEqual(['device LENSL LENSR LAMP']);
  expect(shownAt(check, 'device/optics')).toEqual(['checked', 3]);

  expect(tap(check, RIGHT)).toBe(false);
  expect(summaryOf(check.data())).toEqual(['device LENSL LAMP']);
  // The item itself was never recorded: its mark comes from its positions.
  expect(tap(check, 'device/optics/lens')).toBe(false);
  expect([shownAt(check, 'device/optics/lens'), shownAt(check, RIGHT)]).toEqual([['checked', 1], []]);
  expect(summaryOf(check.data())).toEqual(['device LENSL LAMP']);
});

test('the next check of a device shows the marks of the last one, unless its check list has changed', async () => {
  const { check, model, ...module } = startCheckList('DEVICE');
  // Only the first call fails. Later calls reach the real method, so the same check can be saved
  // again.
  const send = vi.spyOn(model, 'sendItemCheckResult').mockRejectedValueOnce(new Error('disk full'));
  tap(check, LEFT);
  await expect(check.saveData()).rejects.toThrow('disk full');
  expect(model.stored.lastItemCheck).toBeUndefined();
  // This fills `resultStatusList`, in which the lock flag of NOK is looked up after sending.
  check.getResultStatus(true);
  check.switchStatusFlag('NOK');
  await check.saveData();
  expect(summaryOf(send.mock.lastCall![0])).toEqual(['device LENSL']);
  expect(send.mock.lastCall![0]).toMatchObject({ checkType: 'DEVICE', value: 'NOK', trailerValue: '' });
  expect(check.lockDevice()).toBe(true);

  const next = startCheckList('DEVICE', { model, ...module }).check;
  expect(await next.getLastItemCheck()).toBe(true);
  expect([shownAt(next, LEFT), shownAt(next, 'device/optics')]).toEqual([
    ['checked', 1],
    ['checked', 1],
  ]);
  // The restored mark counts as recorded, so this tap removes it and the check is sent with a
  // status without a defect.
  tap(next, LEFT);
  await next.saveData();
  expect(summaryOf(send.mock.lastCall![0])).toEqual(['device OK']);
  const clean = startCheckList('DEVICE', { model, ...module }).check;
  // The stored check is found, but its OK status has no catalogue entry and is skipped, so nothing
  // is recorded.
  expect([await clean.getLastItemCheck(), clean.checkResultListVisible()]).toEqual([true, false]);

  // The changed list gives another `settingsHash`, so the stored check is deleted instead of
  // restored.
  configure({ ...lists, device: { optics: { lens: item('LENS') } } });
  const other = startCheckList('DEVICE', { model, ...module }).check;
  expect([await other.getLastItemCheck(), model.stored.lastItemCheck]).toEqual([false, undefined]);
});

test('a departure check contains truck and trailer, and the mileage of the box is kept in kilometres', async () => {
  const { check, model, truckInfo, parent, registration, record } = startCheckList('DEPARTURE_CHECK');
  record.trailer = Object.assign(new Vehicle(), { vehicleNo: 'T1' });
  registration.trailerRegNo('ab 1');
  // The box reports metres: 123,000 becomes the 123 expected below.
  truckInfo.currentMileage = () => 123_000;
  const send = vi.spyOn(model, 'sendVehicleCheckResult');
  const setDone = vi.spyOn(model, 'setVehicleCheckDone');
  const saveDistance = vi.spyOn(parent, 'saveInitialPositionDistance');
  await check.saveVehicleData();
  expect([registration.trailerNo(), check.checkListTypes(), check.lists]).toEqual([
    'AB 1',
    ['trailer'],
    { trailer: 'trailer' },
  ]);
  tap(check, 'truck/cab/door');
  await check.saveData();
  const [sent, contacts] = send.mock.lastCall as unknown as [CheckListResult, unknown];
  expect(contacts, 'nobody gets a mail').toEqual([]);
  // The trailer was never tapped, yet it is sent with OK because it was checked too.
  expect(summaryOf(sent)).toEqual(['truck DOOR', 'trailer OK']);
  expect(sent.elementList().map(({ vehicle }) => vehicle?.vehicleNo)).toEqual(['', 'T1']);
  expect(saveDistance).toHaveBeenCalledWith(123);
  expect([setDone.mock.calls, model.stored]).toEqual([[[true]], {}]);

  // An empty plate counts as uncoupling, which takes the trailer out of the check again.
  registration.trailerRegNo('');
  await check.saveVehicleData();
  expect(check.checkListTypes()).toEqual([]);
});
