/*
 * Checks how damages of earlier checks enter a new check, either from the back-end's damage report
 * or from the last check stored on the device. Reports go straight to
 * restoreVehicleCheckFromDamageReport or arrive through getDamageReport, with spies on the model's
 * requests, and the outcome is read from the recorded statuses and the marks in the check list.
 * The tests also cover what must not happen, such as damages on the wrong vehicle, duplicates,
 * endless waiting or restoring a stored check that no longer fits. saveCheck produces the stored
 * data that the last test copies into a second check.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { WebServiceMapper } from '../../core/objectMapper';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Image } from '../../model/data/image';
import { Vehicle } from '../../model/data/vehicle';
import { api } from '../../model/webservice/api';
import { mappings } from '../../model/webservice/mapping';
import type { ReportedDamage } from './damageReport';
import { shownAt, startCheck, statusesOf, summaryOf, tap, touch } from './testing/startCheck';

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());

const TIME = '2026-03-01T08:00:00.000Z';
const REAR = 'truck/lightingDeviceRearMiddle';

/**
 * Without a code the reason list is empty, which places the damage on the item itself. With one,
 * item and position get the same state.
 */
const damage = (Value: string, Code?: string, DamageStatus = 'ADDED'): ReportedDamage => ({
  DateTime: TIME,
  Value,
  DamageStatus,
  DamageClassificationFlags: ['SAFETY'],
  AddInfo: { ReasonCodeList: Code ? [{ Code, DamageStatus }] : [] },
});

const vehicle = (vehicleNo: string) => Object.assign(new Vehicle(), { vehicleNo });

test('open damages are marked at their items, and keep their remarks, photos and times', async () => {
  const { check } = startCheck();
  const withPhoto = damage('ENOLE');
  withPhoto.AddInfo = {
    Remark: 'drips',
    ImageList: [{ ImageId: 'i1', SeriesId: 's1', DateTime: TIME, Content: 'AAAA', ContentType: 'DAMAGE' }],
  };
  const report = {
    DamageStatusReport: {
      // The rear indicators have the same code as the front ones. The last three damages are in no list.
      V1: [
        damage('LDFTI', 'ROL', 'REPAIRED'),
        withPhoto,
        damage('LDFTI', 'XX'),
        damage('NONE'),
        damage('LDRTI'),
      ],
    },
  };
  expect(check.restoreVehicleCheckFromDamageReport(report, 'V1')).toBe(true);
  expect(check.damageReport()).toBe(true);
  // Five damages are reported but two remain: the unknown position XX, NONE and LDRTI match no
  // entry and are skipped. The result above is still true, as at least one damage was applied.
  expect(summaryOf(check)).toEqual(['LDFTI:ROL REPAIRED', 'ENOLE ADDED']);
  expect(shownAt(check, `${REAR}/turnIndicators/rearLeft`)).toEqual(['checked', 1, 'REPAIRED']);
  expect(shownAt(check, REAR)).toEqual(['checked', 1, 'REPAIRED']);
  expect(shownAt(check, 'truck/lightingDeviceFront')).toEqual([]);
  expect(shownAt(check, 'truck/engine/oilLevelEngine')).toEqual(['checked', 1, 'ADDED', 'remark', 'image']);

  const [indicator, oil] = statusesOf(check);
  expect(oil.image[0]).toMatchObject({ id: 'i1', seriesId: 's1', content: 'data:image/jpeg;base64,AAAA' });
  expect(indicator.datetime.toISOString()).toBe(TIME);

  // A tap in the list of damages changes the state. With the reported state, the reported time comes back, too.
  check.damageStatusList = ['ADDED'];
  // Only ADDED is allowed besides the reported state, so the cycle is REPAIRED, ADDED, REPAIRED.
  // The empty string of the second tap therefore does not mean removal here.
  check.toggleDamageStatus(true);
  expect(check.switchReasonCode(null, indicator)).toBe('ADDED');
  expect(indicator.datetime.toISOString()).not.toBe(TIME);
  expect(check.switchReasonCode(null, indicator)).toBe('');
  expect([summaryOf(check)[0], indicator.datetime.toISOString()]).toEqual(['LDFTI:ROL REPAIRED', TIME]);
});

test('a damage without a position can change its state after the driver has tapped positions of its item', () => {
  const { check } = startCheck();
  check.restoreVehicleCheckFromDamageReport({ DamageStatusReport: { V1: [damage('TAP')] } }, 'V1');
  const left = 'truck/tyres/airPressure/frontLeft';
  tap(check, left);
  tap(check, left);
  // The two taps add and remove TAP:FL next to the reported TAP, so the item's own mark may no
  // longer match that status. switchStatus has to read the damage from the status, which then
  // moves from ADDED to REPAIRED.
  check.switchStatus(null, statusesOf(check)[0]);
  expect(summaryOf(check)).toEqual(['TAP REPAIRED']);
});

test('damages of a trailer are never added to the truck', async () => {
  const { check, model, record } = startCheck();
  const tailLight = { DamageStatusReport: { T1: [damage('LDRTL', 'ROL')] } };
  record.trailer = vehicle('T1');
  const ask = vi.spyOn(model, 'getVehicleCheckDamageReport').mockResolvedValue(tailLight);
  expect(await check.getDamageReport(true)).toBe(true);
  // The missing truck number is left out of the request, but the roles are read from the
  // unfiltered list. Otherwise T1 would move to the first place and count as the truck.
  expect(ask).toHaveBeenLastCalledWith(['T1'], true, undefined);
  expect([summaryOf(check, 'truck'), summaryOf(check, 'trailer')]).toEqual([[], ['LDRTL:ROL ADDED']]);

  const other = startCheck();
  vi.spyOn(other.model, 'getVehicleCheckDamageReport').mockResolvedValue(tailLight);
  expect(await other.check.getDamageReport(false, ['V1', 'T1'])).toBe(true);
  expect([summaryOf(other.check, 'truck'), summaryOf(other.check, 'trailer')]).toEqual([
    [],
    ['LDRTL:ROL ADDED'],
  ]);
});

test('without a report the check starts empty', async () => {
  const { check, model, record } = startCheck();
  const ask = vi.spyOn(model, 'getVehicleCheckDamageReport');
  expect(await check.getDamageReport(true)).toBe(false);
  expect(ask).not.toHaveBeenCalled();
  record.vehicle = vehicle('V1');
  expect(await check.getDamageReport(true)).toBe(false);
  const offline = WebServiceError.createAjaxError(api.Damage.GetDamageStatusReport, {}, {});
  // A WebServiceError counts as no report, so the check can begin offline. Another error, like the
  // TypeError below, must reach the caller.
  ask.mockRejectedValueOnce(offline);
  expect(await check.getDamageReport(true)).toBe(false);
  ask.mockRejectedValueOnce(new TypeError('fault'));
  await expect(check.getDamageReport(true)).rejects.toThrow('fault');
});

test('a damage is added only once, even if the driver has found it or the plate is spelled differently', async () => {
  const { check, model, record } = startCheck();
  record.vehicle = vehicle('V-1');
  const ask = vi.spyOn(model, 'getVehicleCheckDamageReport');
  // ENOLE is already marked by the driver, so the first report adds just ENCL. The second report
  // repeats both under V 1, which has to be recognised as the same plate as V-1, or the count
  // would exceed 2.
  tap(check, 'truck/engine/oilLevelEngine');
  ask.mockResolvedValueOnce({ DamageStatusReport: { 'V-1': [damage('ENOLE'), damage('ENCL')] } });
  await check.getDamageReport();
  record.vehicle = vehicle('V 1');
  ask.mockResolvedValueOnce({ DamageStatusReport: { 'V 1': [damage('ENOLE'), damage('ENCL')] } });
  await check.getDamageReport();
  expect(summaryOf(check)).toEqual(['ENOLE ADDED', 'ENCL ADDED']);
  expect(shownAt(check, 'truck/engine')).toEqual(['checked', 2, 'ADDED']);
});

test.each([
  ['no request is answered', 'silent', 'silent', []],
  ['only the first request is answered', 'answered', 'silent', ['ENCL ADDED']],
  ['the second request is refused', 'answered', 'refused', ['ENCL ADDED']],
])('the check begins within ten seconds if %s', async (_, first, second, expected) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { check, model, record } = startCheck();
  record.vehicle = vehicle('V1');
  // A silent request answers after 240 seconds, the others answer or fail after 6. The vehicle
  // data is requested only once the report has arrived, so a second answer comes at 12 seconds at
  // the earliest, past the limit of 10.
  const answer = async (way: string, content: unknown) => {
    await new Promise((resolve) => setTimeout(resolve, way === 'silent' ? 240_000 : 6000));
    if (way === 'refused') throw WebServiceError.createAjaxError(api.Damage.GetDamageStatusReport, {}, {});
    return content as never;
  };
  const report = { DamageStatusReport: { V1: [damage('ENCL')] } };
  vi.spyOn(model, 'getVehicleCheckDamageReport').mockImplementation(() => answer(first, report));
  vi.spyOn(model, 'requestCurrentVehicleInfos').mockImplementation(() => answer(second, { vehicleNo: 'V1' }));
  const asking = check.getDamageReport();
  await vi.advanceTimersByTimeAsync(second === 'refused' ? 12_000 : 10_000);
  // The race yields the string if getDamageReport is still pending, so a boolean also proves that
  // the wait has ended. With a report at 6 seconds the result is true although the vehicle data is
  // missing, and the refusal at 12 seconds must not undo that.
  await expect(Promise.race([asking, 'waits'])).resolves.toBe(first === 'answered');
  expect(summaryOf(check)).toEqual(expected);

  // A late answer is ignored, because the driver may have entered another vehicle by then.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(check.vehicleInfos()).toBeUndefined();
});

test('the last check of the vehicle is read from the damage report', async () => {
  const { check, model } = startCheck();
  Container.get(WebServiceMapper).initialize([mappings]);
  const takeOver = vi.spyOn(model, 'setLastVehicleCheckDoneFromServer');
  // One entry in StatusList is enough, even an empty one, because only the length decides whether
  // time and state are taken over.
  const LastVehicleCheck = {
    V1: {
      DateTime: TIME,
      Value: 'NOK',
      AddInfo: {
        VehicleList: [{ OperatingHours: 'PT1234H30M', StatusList: [{}] }],
        Origin: { DriverId: 'D1', User: 'dana' },
      },
    },
  };
  // There are no open damages in this report, so the result is false although the last check is
  // applied. PT1234H30M is 1234 hours plus 30/60, hence 1234.5.
  expect(check.restoreVehicleCheckFromDamageReport({ LastVehicleCheck }, 'V1')).toBe(false);
  expect([check.lastOperatingHours(), check.lastOperatingHoursDuration()]).toEqual(['1234.5', 1234.5]);
  expect([check.lastVehicleCheckStatus, check.lastVehicleCheckStatusTime?.toISOString()]).toEqual([
    'NOK',
    TIME,
  ]);
  expect(check.lastOrigin()).toMatchObject({ driver: { driverNo: 'D1' }, user: { userName: 'dana' } });
  expect(takeOver).toHaveBeenCalledWith('V1');
  expect(check.damageReport()).toBe(false);
});

test('a check starts again with the report of another vehicle', async () => {
  const { check } = startCheck();
  tap(check, 'truck/engine/oilLevelEngine');
  // For an unregistered vehicle the report first resets the check, unless the registration keeps
  // the vehicle. The driver's ENOLE disappears and the count starts again.
  check.useForUnregisteredVehicle(true);
  check.restoreVehicleCheckFromDamageReport({ DamageStatusReport: { V2: [damage('ENCL')] } }, 'V2');
  expect(summaryOf(check)).toEqual(['ENCL ADDED']);
  expect(shownAt(check, 'truck/engine')).toEqual(['checked', 1, 'ADDED']);

  check.listTypes = {};
  check._resetVehicleCheck();
  // The defaults must not share an object with listTypes, or this assignment would overwrite them
  // as well.
  check.listTypes.truck = 'TRACTOR';
  expect(check.defaultListTypes.truck).toBe('truck');
});

async function saveCheck() {
  const first = startCheck();
  const { check, record, parent } = first;
  record.vehicle = vehicle('V1');
  tap(check, `${REAR}/turnIndicators/rearLeft`);
  check.getRemark(touch(check, `${REAR}/turnIndicators/rearLeft`));
  check.statusRemark('dark');
  check.saveRemark();
  vi.spyOn(parent.image, 'saveImagesToVehicleCheck').mockImplementation((status) => {
    status.image = [Object.assign(new Image(), { id: 'i1', content: 'data:image/jpeg;base64,AAAA' })];
  });
  check.saveImages();
  await check.saveData();
  // The stored check may appear only after saveData has resolved, so its arrival is polled.
  await expect.poll(() => first.model.stored.lastVehicleCheck).toBeTruthy();
  return first.model.stored;
}

test('the last check of the device is restored if vehicle and catalogue are the same', async () => {
  const stored = await saveCheck();
  const { check, model, record } = startCheck();
  Object.assign(model.stored, stored);
  record.vehicle = vehicle('V2');
  // Another vehicle does not get the stored check, but the data stays for the right one. A
  // different settings hash, tried at the end, deletes it.
  expect(await check.getLastVehicleCheckFromDb()).toBe(false);
  expect(model.stored.lastVehicleCheck).toBeTruthy();

  record.vehicle = vehicle('V1');
  expect(await check.getLastVehicleCheckFromDb()).toBe(true);
  expect(check.restoredFromDb()).toBe(true);
  expect(summaryOf(check)).toEqual(['LDFTI:ROL ADDED']);
  const [status] = statusesOf(check);
  expect([status.remark, status.image[0].id]).toEqual(['dark', 'i1']);
  expect(shownAt(check, `${REAR}/turnIndicators/rearLeft`)).toEqual([
    'checked',
    1,
    'ADDED',
    'remark',
    'image',
  ]);

  const changed = JSON.parse(stored.lastVehicleCheck);
  model.stored.lastVehicleCheck = JSON.stringify({ ...changed, settingsHashVehicle: 'other' });
  expect(await check.getLastVehicleCheckFromDb()).toBe(false);
  expect(model.stored).not.toHaveProperty('lastVehicleCheck');
});
