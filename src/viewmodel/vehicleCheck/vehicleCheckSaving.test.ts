/*
 * Takes checks through to `saveData` and compares what reaches `sendVehicleCheckResult` with what
 * the check holds afterwards. A typical path is `startCheck`, a `tap` that marks a defect,
 * `getResultStatus(true)` for opening the result page, a switch that chooses the result, and then
 * `saveData`. The order matters: a chosen result is kept or reset when the page is opened again,
 * so tests repeat `getResultStatus(true)` after changing defects or lists. Spies on the model call
 * the real methods unless a test mocks an outcome, so `model.stored` can be examined as well.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Vehicle } from '../../model/data/vehicle';
import { vehicleCheck } from '../../settings/vehicleCheck';
import { startCheck, statusesOf, summaryOf, tap } from './testing/startCheck';

// The promise is returned, so vitest waits for the master data before it starts the first test.
beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());

type Started = ReturnType<typeof startCheck>;

const LEFT = 'truck/tyres/airPressure/frontLeft';

/**
 * Enters the same number in the record and as the plate in the registration, so both sources name
 * one trailer.
 */
function coupleTrailer({ record, registration }: Started): void {
  record.trailer = Object.assign(new Vehicle(), { vehicleNo: 'T1', vehicleRegNo: 'T1' });
  registration.trailerRegNo('T1');
}

test('a check without defects reports that truck and trailer are in order', async () => {
  const started = startCheck();
  const { check, model, record } = started;
  record.vehicle.vehicleNo = 'V1';
  coupleTrailer(started);
  const send = vi.spyOn(model, 'sendVehicleCheckResult');
  const setDone = vi.spyOn(model, 'setVehicleCheckDone');
  const planReminder = vi.spyOn(model, 'startVehicleCheckTimer');
  await check.saveData();
  expect([summaryOf(check, 'truck'), summaryOf(check, 'trailer')]).toEqual([['OK'], ['OK']]);
  expect(send.mock.calls[0][0]).toMatchObject({
    checkType: 'DEPARTURE_CHECK',
    version: 'id0',
    value: 'OK',
    trailerValue: 'OK',
    signerName: 'Dana Driver',
    coSignerList: [],
  });
  // No defect was tapped, so these vehicles are in the list because saving added them.
  expect(
    check
      .data()
      .vehicleTypeList()
      .map(({ vehicle }) => vehicle?.vehicleNo),
  ).toEqual(['V1', 'T1']);
  expect(setDone).toHaveBeenCalledWith(true);
  expect(planReminder).toHaveBeenCalled();
});

/**
 * The template string below joins the type and its summary, so a vehicle with one defect gives
 * exactly this text.
 */
const TRAILER_DEFECT = 'trailer LDRTL:ROL ADDED';

// Each row gives the switch to turn on, the vehicle types shown to the driver and the expected
// summaries. The last two modes differ in what decides: with groups it is the list of shown types,
// so the truck is missing in the last row although `onlyForTrailer` is off.
test.each([
  ['with defects of only the trailer', '', ['truck', 'trailer'], ['truck OK', TRAILER_DEFECT]],
  ['of only a trailer', 'onlyForTrailer', ['trailer'], [TRAILER_DEFECT]],
  ['by groups of vehicles', 'useVehicleGroupForCheck', ['truck', 'trailer'], ['truck OK', TRAILER_DEFECT]],
  ['of a trailer by its group', 'useVehicleGroupForCheck', ['trailer'], [TRAILER_DEFECT]],
] as const)('a check %s contains all checked vehicles', async (_name, mode, shown, expected) => {
  const started = startCheck();
  const { check } = started;
  if (mode) check[mode](true);
  // The rows are readonly because of `as const`, so the observable gets a copy that it may change.
  check.vehicleTypeList([...shown]);
  coupleTrailer(started);
  tap(check, 'trailer/lightingDeviceRearMiddle/tailLights/rearLeft');
  await check.saveData();
  const summary = check
    .data()
    .vehicleTypeList()
    .map(({ name }) => `${name} ${summaryOf(check, name)}`);
  // Both sides are sorted because the order of the vehicles does not matter here. The trailer was
  // tapped before saving adds the truck.
  expect(summary.sort()).toEqual([...expected].sort());
});

test('a check gets the date of its signature if it was begun on another day', async () => {
  vi.useFakeTimers({ now: new Date(2027, 2, 4, 17) });
  // Registered before the first assertion, so a failing test does not leave the fake clock to the
  // following ones.
  onTestFinished(() => void vi.useRealTimers());
  const times: string[] = [];
  // The first check begins on the 4th at 17:00 and is signed at 18:00, so it keeps 17:00. The
  // clock then stays at 18:00, where the second check begins. That one is signed on the 5th at
  // 05:30 and takes over this time.
  for (const signedAt of [new Date(2027, 2, 4, 18), new Date(2027, 2, 5, 5, 30)]) {
    const { check, model } = startCheck();
    const send = vi.spyOn(model, 'sendVehicleCheckResult');
    vi.setSystemTime(signedAt);
    await check.saveData();
    times.push(send.mock.calls[0][0].datetime.format('D HH:mm'));
  }
  expect(times).toEqual(['4 17:00', '5 05:30']);
});

test('a check that could not be stored stays unchanged and can be saved again', async () => {
  const started = startCheck();
  const { check, model, registration } = started;
  // The rejection applies to the first call. The second save reaches the real method again.
  const send = vi.spyOn(model, 'sendVehicleCheckResult').mockRejectedValueOnce(new Error('disk full'));
  const setDone = vi.spyOn(model, 'setVehicleCheckDone');
  const unregister = vi.spyOn(registration, 'unregisterUser');
  // The second result spells its key `.flags`. The final assertion expects `unregisterUser` from
  // it, so both spellings have to work.
  const effects = [
    { value: 'NOK', flags: { lockDevice: true, lockDeviceReasonText: 'brakes' } },
    { value: 'OK', '.flags': { unregisterUser: true } },
  ];
  coupleTrailer(started);
  tap(check, LEFT);
  check.getResultStatus(true);
  check.switchStatusFlag('NOK');
  check.coSignerName('Cody');
  check.coupleLoadingUnits = true;
  Object.assign(registration, { coupledLoadingUnit1: () => 'L1' });
  check.resultStatusList(effects);
  // Keeps the reference, because `toBe` below must show that the failed save has not replaced the
  // object.
  const entered = check.data();

  await expect(check.saveData()).rejects.toThrow('disk full');
  expect(check.data()).toBe(entered);
  // The trailer, the loading unit and the co-signer belong to the sent result. If a failed save
  // left them in the entered check, the next save could add them twice.
  expect(entered.vehicleTypeList().map(({ name }) => name)).toEqual(['truck']);
  expect([entered.loadingUnitList().length, entered.coSignerList.length, entered.value]).toEqual([
    0,
    0,
    'NOK',
  ]);
  // NOK would lock the device, but effects may apply only once the result is stored.
  expect(check.statusFlags().lockDevice).toBe(false);
  expect(setDone).not.toHaveBeenCalled();
  expect(Object.keys(model.stored)).toEqual(['unfinishedVehicleCheck']);

  // The driver opens the page again. The choice stays until they make another one.
  check.resultStatusList([]);
  check.getResultStatus(true);
  expect(check._statusFlag()).toBe('NOK');
  check.switchStatusFlag('OK');
  check.resultStatusList(effects);
  await check.saveData();
  // Skips the failed call and takes the first argument of the second one.
  const [, [second]] = send.mock.calls;
  expect(summaryOf(check)).toEqual(['TAP:FL ADDED']);
  expect(summaryOf(check, 'trailer')).toEqual(['OK']);
  expect(second.loadingUnitList().map(({ no, type }) => [no, type])).toEqual([['L1', 'SWAP_BODY']]);
  expect(second.coSignerList).toEqual([{ signerName: 'Cody', signatureData: '', signerType: 'EMPLOYEE' }]);
  expect(check.statusFlags()).toEqual({ lockDevice: false, lockDeviceReasonText: '', unregisterUser: true });
  expect(unregister).toHaveBeenCalledTimes(1);
});

test('a result that needs a defect is reset when the last defect is removed', async () => {
  const { check } = startCheck();
  tap(check, LEFT);
  check.getResultStatus(true);
  check.switchStatusFlag('NOK');
  // Tapping the same item again removes its defect, so NOK has nothing left to stand on.
  tap(check, LEFT);
  check.getResultStatus(true);
  expect([check._statusFlag(), check.data().value]).toEqual(['OK', 'OK']);
});

test.each([
  { showStatusNOKHint: true, value: 'OK' },
  { showStatusNOKHint: false, value: 'NOK' },
])('a fixed result needs a defect only if the settings say so: %j', async ({ showStatusNOKHint, value }) => {
  const vehicleCheckSignature = { ...vehicleCheck.vehicleCheckSignature, showStatusNOKHint };
  const { check } = startCheck({ vehicleCheckSignature });
  const showPage = () => {
    // `getResultStatus` sees no areas during this call. The mock is removed at once, so the next
    // `tap` works with the real check list.
    const areas = vi.spyOn(check, '_areas').mockReturnValue([]);
    check.getResultStatus(true);
    areas.mockRestore();
  };
  tap(check, LEFT);
  check.switchStatusNokFlag('NOK');
  showPage();
  expect(check.data().value).toBe('NOK');
  tap(check, LEFT);
  showPage();
  await check.saveData();
  // With the hint, removing the defect turns NOK off and OK is sent. Without it, the flag stays on
  // and NOK is sent although no defect is left.
  expect([check._statusNokFlag(), check.data().value]).toEqual([!showStatusNOKHint, value]);
});

// NOK survives the change to a list without results. LNOK belongs to the former list, so the value
// becomes empty and the OK flag is on again.
test.each([
  ['NOK', { value: 'NOK', isNok: true }],
  ['LNOK', { value: '', isNok: false }],
])('a check list without results keeps only a fixed result of another list: %s', (chosen, expected) => {
  const { check } = startCheck();
  const lock = { value: chosen, flags: { lockDevice: true } };
  check.resultStatusList([lock]);
  check.switchStatusFlag(chosen);
  check.listTypes.truck = 'loadingUnits';
  expect(check.getResultStatus(true)).toEqual([]);
  expect({ value: check.data().value, isNok: check._statusNokFlag() }).toEqual(expected);
  expect([check._statusOkFlag(), check.resultStatusList()]).toEqual([!expected.isNok, []]);
});

test('a page from the settings can use its own codes for the fixed results', () => {
  const { check } = startCheck();
  check.listTypes.truck = 'loadingUnits';
  check.getResultStatus(true);
  check.switchStatusNokFlag('DEFECT');
  check.getResultStatus(true);
  expect([check._statusNokFlag(), check.data().value]).toEqual([true, 'DEFECT']);
  // The code DEFECT must not outlive the check, or the next one would begin with a defect result.
  check._resetVehicleCheck();
  check.getResultStatus(true);
  expect([check._statusNokFlag(), check.data().value], 'a check that starts over').toEqual([false, '']);
});

test('the stored contacts get the result of a check, and unreadable ones are ignored', async () => {
  const { check, model } = startCheck();
  const send = vi.spyOn(model, 'sendVehicleCheckResult');
  model.stored.vehicleCheckContacts = '[{"name":"Fleet","email":"fleet@example.com"}]';
  await check.saveData();
  // This is broken JSON. The save must still succeed, with an empty list of contacts.
  model.stored.vehicleCheckContacts = '{';
  await check.saveData();
  expect(send.mock.calls.map(([, contacts]) => contacts)).toEqual([
    [expect.objectContaining({ name1: 'Fleet', email: 'fleet@example.com' })],
    [],
  ]);
});

// The expression runs once for the vehicle and once for the trailer, as HOK in the first row
// shows. The second row needs the vehicles to be in the list by then. An empty result or an
// expression that throws leaves OK in place.
test.each([
  ["trailer ? 'HOK' : 'NOK'", ['NOK', 'HOK']],
  ["self.data().vehicleTypeList().length ? 'NOK' : ''", ['NOK', 'NOK']],
  ["''", ['OK', 'OK']],
  ['nothing.at.all', ['OK', 'OK']],
])('the settings can change the result: %s', async (changeStatusValue, expected) => {
  const { check } = startCheck({ changeStatusValue });
  await check.saveData();
  const { value, trailerValue } = check.data();
  expect([value, trailerValue]).toEqual(expected);
});

test('a loading check without defects contains its loading unit', async () => {
  const { check } = startCheck();
  check.vehicleCheckType('LOADING_CHECK');
  check.vehicleType('loadingUnit');
  check.listTypes = { loadingUnit: 'loadingUnits' };
  check.loadingUnitNumber('L1');
  expect(check.getResultStatus()).toBe('KB');
  await check.saveData();
  expect(check.data()).toMatchObject({ checkType: 'LOADING_CHECK', value: 'KB' });
  expect(check.data().vehicleTypeList()).toMatchObject([
    { name: 'loadingUnit', loadingUnit: { equipmentId: 'L1', truckType: 'SWAP_BODY' } },
  ]);
  // KB is the result of the whole check, while the status of the loading unit itself is still OK.
  expect(statusesOf(check, 'loadingUnit').map(({ value }) => value)).toEqual(['OK']);
});
