/*
 * The tests drive a check through its view model and imitate a killed app: they take the stored
 * texts of one app and start another one with them. Defects reach the storage some time after a
 * tap, so a test advances the fake clock or awaits the end of the check before it reads
 * `model.stored`. The new app shows stored defects only after `resumeUnfinished`, which selects
 * them by vehicle number, driver and age. Most expectations compare the short names from
 * `summaryOf`, in the order in which the defects were added.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Image } from '../../model/data/image';
import { Vehicle } from '../../model/data/vehicle';
import { shownAt, startCheck, statusesOf, summaryOf, tap, touch } from './testing/startCheck';

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());
// Fake timers also replace `Date`, so a test controls both the delay before storing and the time
// that is stored with the defects.
beforeEach(() => void vi.useFakeTimers());
// This also drops a clock that a test has moved by hours, so that the next test does not start
// with it.
afterEach(() => void vi.useRealTimers());

/**
 * The last part of this path selects a reason code, so a tap gives `LDFTI:ROL`. The oil item has
 * none and gives plain `ENOLE`.
 */
const INDICATOR = 'truck/lightingDeviceRearMiddle/turnIndicators/rearLeft';
const OIL = 'truck/engine/oilLevelEngine';

/** Starts the app with the data that an earlier run has stored. */
function startApp(vehicleNo: string, stored = {}) {
  const started = startCheck();
  // The texts are copied, so what this app writes later does not change `stored`. They have to be
  // there before `resumeUnfinished`, because the waiting vehicles are loaded only once per app.
  Object.assign(started.model.stored, stored);
  started.record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
  return started;
}

/** Records a defect with a remark and a photo, and a second defect. Then the app is killed. Returns the stored data. */
async function startAndBreakOff(driverNo = '') {
  const { check, model, parent, record } = startApp('V1');
  record.driver.driverNo = driverNo;
  tap(check, INDICATOR);
  check.getRemark(touch(check, INDICATOR));
  check.statusRemark('dark');
  check.saveRemark();
  // The mock puts a photo straight on the defect that `getRemark` has selected, so no camera or
  // file is needed.
  vi.spyOn(parent.image, 'saveImagesToVehicleCheck').mockImplementation((status) => {
    status.image = [Object.assign(new Image(), { id: 'i1', content: 'data:image/jpeg;base64,AAAA' })];
  });
  check.saveImages();
  tap(check, OIL);
  // Storing is asynchronous. Without this second, the returned texts could lack the last defect.
  // It also makes the stored time up to one second older than the clock.
  await vi.advanceTimersByTimeAsync(1000);
  return model.stored;
}

test('an unfinished check continues after a restart, but only for the same vehicle', async () => {
  const stored = await startAndBreakOff();
  const { check, model } = startApp('V1', stored);
  await check.resumeUnfinished();
  expect(summaryOf(check)).toEqual(['LDFTI:ROL ADDED', 'ENOLE ADDED']);
  expect(shownAt(check, INDICATOR)).toEqual(['checked', 1, 'ADDED', 'remark', 'image']);
  expect(statusesOf(check)[0]).toMatchObject({ remark: 'dark', image: [{ id: 'i1' }] });
  expect([check.isResumed, check.damageReport()], 'nothing of it was reported before').toEqual([true, false]);

  // A tap removes a restored defect, like any other defect of the driver.
  tap(check, INDICATOR);
  tap(check, OIL);
  expect(summaryOf(check)).toEqual([]);
  // With the last defect gone, the text of its photo has to disappear as well, and no empty check
  // may stay behind.
  await vi.advanceTimersByTimeAsync(1000);
  expect(model.stored).toEqual({});

  // `stored` belongs to the killed app, so the removal above has not emptied it. V2 gets nothing
  // because of its number, not because nothing is there.
  const other = startApp('V2', stored);
  await other.check.resumeUnfinished();
  expect(summaryOf(other.check)).toEqual([]);
});

test('the defects of a lorry wait while only a trailer is checked', async () => {
  const { check, model } = startApp('V1', await startAndBreakOff());
  // This has to come before `resumeUnfinished`, which then leaves the truck among the waiting
  // vehicles. `saveData` writes those back instead of deleting them with the signed check.
  check.onlyForTrailer(true);
  await check.resumeUnfinished();
  await check.saveData();
  expect(check.data().vehicleTypeList()).toEqual([]);
  const next = startApp('V1', model.stored);
  await next.check.resumeUnfinished();
  expect(summaryOf(next.check)).toEqual(['LDFTI:ROL ADDED', 'ENOLE ADDED']);
});

test('a defect is already stored while the driver writes its remark', async () => {
  const { check, model } = startApp('V1');
  await check.resumeUnfinished();
  tap(check, OIL);
  tap(check, INDICATOR);
  check.getRemark(touch(check, INDICATOR));
  // The remark is still open, as `saveRemark` has not been called. Zero milliseconds run only what
  // is due already, so the defect must not depend on a longer delay.
  await vi.advanceTimersByTimeAsync(0);
  const next = startApp('V1', model.stored);
  await next.check.resumeUnfinished();
  expect(summaryOf(next.check)).toEqual(['ENOLE ADDED', 'LDFTI:ROL ADDED']);
});

test('photos that the driver has removed do not come back after a restart', async () => {
  const { check, model } = startApp('V1', await startAndBreakOff());
  await check.resumeUnfinished();
  check.getImages(touch(check, INDICATOR));
  check.removeImages();
  check.saveStatus();
  await vi.advanceTimersByTimeAsync(0);
  const next = startApp('V1', model.stored);
  await next.check.resumeUnfinished();
  const defect = statusesOf(next.check).find(({ value }) => value === 'LDFTI');
  // The remark proves that the defect itself was restored and that only its photos are gone.
  expect(defect).toMatchObject({ remark: 'dark', image: [] });
});

test('a defect without an item in the catalogue is restored, and a tap removes it', async () => {
  const { unfinishedVehicleCheck } = await startAndBreakOff();
  // `$&` stands for the matched text, so `LDFTI` becomes `OLDLDFTI`, which the catalogue does not
  // know. The separately stored photo is left out here, and the defects have to be restored even
  // so.
  const stored = { unfinishedVehicleCheck: unfinishedVehicleCheck.replace(/LDFTI|ENOLE/g, 'OLD$&') };
  const { check, model } = startApp('V1', stored);
  await check.resumeUnfinished();
  expect([check.isResumed, summaryOf(check)]).toEqual([true, ['OLDLDFTI:ROL ADDED', 'OLDENOLE ADDED']]);
  expect(check.hasUnlistedDefects()).toBe(true);
  const [indicator, oil] = statusesOf(check);
  // There is no item to tap, so the restored status itself is passed: the one with a reason code
  // to `switchReasonCode`, the other to `switchStatus`.
  check.switchReasonCode(null, indicator);
  check.switchStatus(null, oil);
  expect([summaryOf(check), check.hasUnlistedDefects()]).toEqual([[], false]);
  await vi.advanceTimersByTimeAsync(0);
  expect(model.stored).toEqual({});
});

test('defects are restored for a lorry whose plate is spelled differently after a restart', async () => {
  const { check, model } = startApp('E-EE 5');
  tap(check, OIL);
  await vi.advanceTimersByTimeAsync(1000);
  // The plates differ only in the hyphen and the space, which do not count in the comparison.
  const next = startApp('EEE5', model.stored);
  await next.check.resumeUnfinished();
  expect(summaryOf(next.check)).toEqual(['ENOLE ADDED']);
});

const FOUND = ['LDFTI:ROL ADDED', 'ENOLE ADDED'];

// After the description, the columns are the driver who found the defects, the driver after the
// restart, the hours in between, and the expected defects.
test.each([
  ['any driver if nobody was registered before', '', 'D2', 1, FOUND],
  ['the driver who found them', 'D1', 'D1', 11, FOUND],
  ['nobody if a colleague is registered', 'D1', 'D2', 1, []],
  ['their finder if nobody is registered any more', 'D1', '', 1, FOUND],
  ['nobody after twelve hours', 'D1', 'D1', 12, []],
  ['their finder if the clock was set back', 'D1', 'D1', -1, FOUND],
  ['nobody if the clock was set back by 13 hours', 'D1', 'D1', -13, []],
])('defects of an unfinished check are restored for %s', async (_, finder, driverNo, hours, expected) => {
  const { check, record } = startApp('V1', await startAndBreakOff(finder));
  record.driver.driverNo = driverNo;
  // The defects were stored at most one second before `Date.now()`. So 11 hours stay below the
  // limit, while 12 reach it. A clock that was set back counts by its distance: one hour is
  // accepted, 13 are not.
  vi.setSystemTime(Date.now() + hours * 3600_000);
  await check.resumeUnfinished();
  expect(summaryOf(check)).toEqual(expected);
});

test('defects stay stored for twelve hours while colleagues check other lorries', async () => {
  let stored = await startAndBreakOff('D1');
  const start = Date.now();
  // In both rounds, the app of D2 loads the defects of V1 and writes them back with its own. Their
  // original time has to survive this. If the round at ten hours renewed it, they would be only
  // three hours old at hour 13, and the last expectation would fail.
  for (const hours of [5, 10]) {
    vi.setSystemTime(start + hours * 3600_000);
    const { check, record, model } = startApp('V2', stored);
    record.driver.driverNo = 'D2';
    await check.resumeUnfinished();
    tap(check, OIL);
    await vi.advanceTimersByTimeAsync(1000);
    await check.saveData();
    stored = model.stored;
  }
  const { check, record } = startApp('V1', stored);
  record.driver.driverNo = 'D1';
  await check.resumeUnfinished();
  expect(summaryOf(check)).toEqual(FOUND);
  // The photo is stored apart from the check, so it has to survive the rounds of D2, too.
  expect(statusesOf(check)[0].image).toMatchObject([{ content: 'data:image/jpeg;base64,AAAA' }]);

  vi.setSystemTime(start + 13 * 3600_000);
  const next = startApp('V1', stored);
  next.record.driver.driverNo = 'D1';
  await next.check.resumeUnfinished();
  expect(summaryOf(next.check)).toEqual([]);
});

/**
 * Builds an answer of the back-end for V1. `TAP:FL` becomes the value `TAP` with the reason code
 * `FL`, and `ENOLE` gets an empty list of reason codes.
 */
const report = (...defects: string[]) => {
  const damages = defects.map((defect) => {
    const [Value, Code] = defect.split(':');
    const AddInfo = { ReasonCodeList: Code ? [{ Code }] : [] };
    return { DateTime: '2027-03-04T05:06:07Z', Value: Value!, DamageStatus: 'ADDED', AddInfo };
  });
  return { DamageStatusReport: { V1: damages } };
};

// V1 starts with ENCL, BRL and TAP:FL; the driver changes BRL and removes TAP:FL. A new report
// replaces what the driver has not touched: ENCL goes, ENOLE comes, BRL stays, and TAP:FL stays
// removed although it is reported again. Without a report, the stored ENCL is kept.
test.each([
  ['the latest damages', report('ENOLE', 'TAP:FL'), ['BRL ADDED', 'ENOLE ADDED']],
  ['the known damages if there is no network', {}, ['ENCL ADDED', 'BRL ADDED']],
])('a waiting lorry gets %s, with the changes of the driver', async (_, answer, expected) => {
  const { check, record, model } = startApp('V1');
  check.followVehicles();
  check.restoreVehicleCheckFromDamageReport(report('ENCL', 'BRL', 'TAP:FL'));
  check.getRemark(touch(check, 'truck/brakes/leaks'));
  check.statusRemark('worse');
  check.saveRemark();
  // The driver removes the reported damage of the tyre.
  tap(check, 'truck/tyres/airPressure/frontLeft');
  record.vehicle = Object.assign(new Vehicle(), { vehicleNo: 'V2' });
  // This call notices the new number and puts V1 among the waiting vehicles. Otherwise `saveData`
  // would end the check of V1 together with its changes.
  check.followVehicles();
  await check.saveData();

  const next = startApp('V1', model.stored);
  vi.spyOn(next.model, 'getVehicleCheckDamageReport').mockResolvedValue(answer);
  await next.check.resumeUnfinished();
  // Restored damages do not count as a report, so the latest one is still to be fetched.
  expect(next.check.isReported()).toBe(false);
  await next.check.getDamageReport();
  expect(summaryOf(next.check)).toEqual(expected);
  expect(statusesOf(next.check).find(({ value }) => value === 'BRL')?.remark).toBe('worse');
});

test('a reported damage that the driver has removed does not return after a restart', async () => {
  const { check, record, model } = startApp('V1');
  check.followVehicles();
  check.restoreVehicleCheckFromDamageReport(report('TAP:FL'));
  tap(check, 'truck/tyres/airPressure/frontLeft');
  // In the first round, V1 is still in the check; in the second, V2 has replaced it and V1 waits.
  // V1 has no defect left in either case. It is stored because its report names TAP:FL and its
  // statuses do not.
  for (const vehicleNo of ['V1', 'V2']) {
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
    check.followVehicles();
    await vi.advanceTimersByTimeAsync(1000);
    const next = startApp('V1', model.stored);
    await next.check.resumeUnfinished();
    // TAP:FR shows that the new report is applied and that just the removed damage is filtered
    // out.
    next.check.restoreVehicleCheckFromDamageReport(report('TAP:FL', 'TAP:FR'));
    expect(summaryOf(next.check)).toEqual(['TAP:FR ADDED']);
  }
});

test.each([
  ['signed', 'saveData'],
  ['cancelled', 'forgetUnfinished'],
] as const)('a lorry keeps its defects when the check of another lorry is %s', async (_, end) => {
  const { check, record, model } = startApp('V1');
  const enter = (vehicleNo: string) => {
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
    // The answer `false` means another vehicle, so the defects stay with the old number. It has to
    // be given before `followVehicles` takes over the new one.
    check.settleChangedVehicle(false);
    check.followVehicles();
    return check.resumeUnfinished();
  };
  await enter('V1');
  tap(check, OIL);
  await enter('V2');
  tap(check, INDICATOR);
  await vi.advanceTimersByTimeAsync(1000);
  // The clock is not advanced afterwards, so the promise may resolve only when the storage is up
  // to date. The defect of V2 ends with its check, while that of V1 has to remain.
  await check[end]();
  // The app is killed at once.
  const [first, second] = ['V1', 'V2'].map((vehicleNo) => startApp(vehicleNo, { ...model.stored }).check);
  await first.resumeUnfinished();
  await second.resumeUnfinished();
  expect([first, second].map((next) => summaryOf(next))).toEqual([['ENOLE ADDED'], []]);
});

test('a check that is cancelled on its first page leaves the data of an unfinished one as they are', async () => {
  const entered = { 'unfinishedVehicleCheck.entered': '{"vehicle":"V1"}' };
  const { check, model } = startApp('V2', { ...(await startAndBreakOff()), ...entered });
  // The copy is needed because the storage may be changed in place, and would then be compared
  // with itself.
  const before = { ...model.stored };
  // Nothing was marked, so this check has stored nothing that would have to be deleted.
  await check.forgetUnfinished();
  expect(model.stored).toEqual(before);
});

test('a lorry without changes by the driver is not stored, even if the list lacks a reported damage', async () => {
  const { check, record, model } = startApp('V1');
  check.followVehicles();
  // UNLISTED has no item and does not become a status. A reported name without a status is also
  // what a removed damage looks like, so this one must not count as work of the driver.
  check.restoreVehicleCheckFromDamageReport(report('BRL', 'UNLISTED'));
  record.vehicle = Object.assign(new Vehicle(), { vehicleNo: 'V2' });
  check.followVehicles();
  await check.saveData();
  expect(model.stored).not.toHaveProperty('unfinishedVehicleCheck');
});

test('a defect belongs to the vehicle that is registered when the driver marks it', async () => {
  const { check, record, model } = startApp('V1');
  await check.resumeUnfinished();
  tap(check, OIL);
  await vi.advanceTimersByTimeAsync(0);
  // Only the record changes, without `followVehicles`. Anything stored during the next second
  // still has to carry the number V1.
  record.vehicle = Object.assign(new Vehicle(), { vehicleNo: 'V2' });
  record.driver.driverNo = 'D2';
  await vi.advanceTimersByTimeAsync(1000);
  const next = startApp('V1', model.stored);
  await next.check.resumeUnfinished();
  expect(summaryOf(next.check)).toEqual(['ENOLE ADDED']);
});

test('waiting defects survive a restart while another vehicle is checked', async () => {
  const first = startApp('V1');
  first.check.followVehicles();
  tap(first.check, OIL);
  const enter = ({ check, record }: typeof first, vehicleNo: string, isSame = false) => {
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo });
    check.settleChangedVehicle(isSame);
    check.followVehicles();
    return check.resumeUnfinished();
  };
  await vi.advanceTimersByTimeAsync(1000);
  // `true` means that the number was only corrected, so the defect moves to the new number. The
  // entry that is already stored as V1 has to follow, which the next app checks.
  await enter(first, 'V1 put right', true);
  await vi.advanceTimersByTimeAsync(1000);
  const right = startApp('V1 put right', first.model.stored);
  await right.check.resumeUnfinished();
  expect(summaryOf(right.check)).toEqual(['ENOLE ADDED']);

  await enter(first, 'V2');
  await vi.advanceTimersByTimeAsync(1000);
  const second = startApp('V2', first.model.stored);
  await enter(second, 'V2');
  // The defect that was loaded for the other vehicle must neither appear here nor mark the check
  // as resumed.
  expect([second.check.isResumed, summaryOf(second.check)]).toEqual([false, []]);
  await enter(second, 'V1 put right');
  expect(summaryOf(second.check)).toEqual(['ENOLE ADDED']);
});

test('after a restart, the driver is still asked whether a new number is the same vehicle', async () => {
  const enter = (
    { check, record, registration }: ReturnType<typeof startApp>,
    truck: string,
    trailer: string,
  ) => {
    // The old numbers have to be kept before the record is overwritten, or `hasChangedVehicle` has
    // nothing to compare with.
    check.keepVehicles();
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo: truck });
    record.trailer = Object.assign(new Vehicle(), { vehicleNo: trailer });
    registration.trailerNo(trailer);
    return check.hasChangedVehicle();
  };
  const first = startApp('');
  await enter(first, 'V1', 'T1');
  first.check.followVehicles();
  tap(first.check, OIL);
  tap(first.check, 'trailer/brakes/leaks');
  await enter(first, 'V2', 'T2');
  // This answers for the truck, whose defects now belong to V2. The question about the trailer is
  // still open when the app ends.
  first.check.settleChangedVehicle(true);
  await vi.advanceTimersByTimeAsync(0);

  const next = startApp('', first.model.stored);
  expect(await enter(next, 'V2', 'T2')).toBe(true);
  // The truck is not asked about again, because its stored number is V2 already. The trailer still
  // has T1.
  expect(next.check.findChangedVehicle()).toEqual({ vehicleType: 'trailer', from: 'T1', to: 'T2' });
  next.check.settleChangedVehicle(false);
  next.check.followVehicles();
  await next.check.resumeUnfinished();
  // The trailer was declared another one, so its defect keeps waiting for T1.
  expect([summaryOf(next.check, 'truck'), summaryOf(next.check, 'trailer')]).toEqual([['ENOLE ADDED'], []]);
});

test('defects of an unfinished check wait while other vehicles are checked', async () => {
  let { model } = startApp('V1', await startAndBreakOff());
  const check = async (vehicleNo: string, ...items: string[]) => {
    const next = startApp(vehicleNo, model.stored);
    // The next call starts from what this app has stored, so the defects of V1 pass through every
    // app in between.
    model = next.model;
    await next.check.resumeUnfinished();
    // This is read before the taps, so it holds only what was restored.
    const found = summaryOf(next.check);
    for (const item of items) tap(next.check, item);
    await vi.advanceTimersByTimeAsync(1000);
    return { check: next.check, found };
  };
  // For V2, the defect is removed, and the check stays unfinished. For V3, the check is signed.
  expect((await check('V2', OIL, OIL)).found).toEqual([]);
  const other = await check('V3', OIL);
  expect(other.found).toEqual([]);
  await other.check.saveData();
  await vi.advanceTimersByTimeAsync(1000);
  expect((await check('V3')).found).toEqual([]);
  const first = await check('V1');
  expect(first.found).toEqual(['LDFTI:ROL ADDED', 'ENOLE ADDED']);
  const photo = { id: 'i1', content: 'data:image/jpeg;base64,AAAA' };
  expect(statusesOf(first.check)[0]).toMatchObject({ remark: 'dark', image: [photo] });

  // The driver typed a wrong number, and found the same defect again before they corrected the number.
  const wrong = startApp('V4', model.stored);
  wrong.check.followVehicles();
  await wrong.check.resumeUnfinished();
  tap(wrong.check, OIL);
  wrong.record.vehicle = Object.assign(new Vehicle(), { vehicleNo: 'V1' });
  wrong.check.settleChangedVehicle(true);
  wrong.check.followVehicles();
  await wrong.check.resumeUnfinished();
  // ENOLE was found under both numbers but is listed once. The defect of the current check comes
  // first, and the restored LDFTI follows.
  expect(summaryOf(wrong.check)).toEqual(['ENOLE ADDED', 'LDFTI:ROL ADDED']);
});

test('waiting defects stay stored while the driver marks and removes others', async () => {
  const { check, model } = startApp('V2', await startAndBreakOff());
  await check.resumeUnfinished();
  const save = vi.spyOn(model, 'savePersistantGroup');
  // The second tap removes the only defect of V2, but the texts of V1 still have to be written.
  for (const _ of ['marked', 'taken back']) {
    tap(check, OIL);
    await vi.advanceTimersByTimeAsync(1000);
  }
  // Two texts are stored: the check, and the photo of its defect.
  expect(save.mock.calls.map(([, texts]) => texts.size)).toEqual([2, 2]);
});

test('a check that was saved does not come back', async () => {
  const { check, model } = startApp('V1');
  tap(check, OIL);
  await vi.advanceTimersByTimeAsync(1000);
  expect(model.stored).toHaveProperty('unfinishedVehicleCheck');
  await check.saveData();
  // A delayed write from before the signature must not bring the check back.
  await vi.advanceTimersByTimeAsync(1000);
  expect(Object.keys(model.stored)).toEqual(['lastVehicleCheck']);
});

test('a photo is stored only once, and is deleted with its defect', async () => {
  const PHOTO = 'data:image/jpeg;base64,AAAA';
  const { check, model } = startApp('V1', await startAndBreakOff());
  await check.resumeUnfinished();
  model.generateUniqueId = () => 'later';
  const save = vi.spyOn(model, 'savePersistantGroup');
  const changePhoto = async (content: string) => {
    // The first status stays the indicator, because the taps below concern only the oil and the
    // brakes. The id stays `i1`, so a new photo can be recognised only by its content.
    statusesOf(check)[0].image = [Object.assign(new Image(), { id: 'i1', content })];
    for (const item of [OIL, OIL, 'truck/brakes/leaks']) {
      tap(check, item);
      await vi.advanceTimersByTimeAsync(1000);
    }
    // `splice(0)` also empties the list of calls, so the next round counts just its own writes.
    const written = save.mock.calls.splice(0).flatMap(([, texts]) => [...texts.values()]);
    return written.filter((text) => text?.includes(content));
  };
  expect(await changePhoto(PHOTO)).toEqual([]);
  // Three taps store the check three times, but the changed photo is written once.
  expect(await changePhoto(`${PHOTO}BBBB`)).toEqual([`${PHOTO}BBBB`]);
  // `toContain` compares whole texts here, so the longer photo that begins with PHOTO does not
  // count.
  expect(Object.values(model.stored)).not.toContain(PHOTO);
  await check.forgetUnfinished();
  expect(model.stored).toEqual({});
});

test('a photo stays stored when its defect is removed and marked again, even on a slow device', async () => {
  const { check, model } = startApp('V1', await startAndBreakOff());
  const photos = () => Object.values(model.stored).filter((text) => text.startsWith('data:image'));
  await check.resumeUnfinished();
  const write = model.savePersistantGroup;
  let lastWrite = Promise.resolve();
  model.savePersistantGroup = (group, texts) => {
    const rest = () => new Promise((resolve) => setTimeout(resolve, 2000));
    // Each write waits for the one before and then takes two seconds. The defect is marked again
    // after one second, when the removal of its photo has not reached the device. The second write
    // therefore has to bring the photo back.
    lastWrite = lastWrite.then(rest).then(() => write(group, texts));
    return lastWrite;
  };
  for (const _ of ['away', 'back']) {
    tap(check, INDICATOR);
    await vi.advanceTimersByTimeAsync(1000);
  }
  // Ten seconds are enough for both queued writes, which take about four.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(photos()).toHaveLength(1);
});
