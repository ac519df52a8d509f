/*
 * Runs the registration against a test back-end and checks what the device keeps, signals and
 * sends. Hooks give each test a fresh `backend` and `app`, and `restart` replaces `app` by one
 * that begins with the stored data of the former. After a restart, values must therefore be read
 * through `app` again, because a `registration` taken out earlier belongs to the former app.
 * Answers are prepared before the call or queue run that fetches them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { CoupleState } from '../data/coupleState';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { startRegistration } from './testing/startRegistration';

const REGISTER = 'Registration/json/RegisterToDevice';

let backend: Backend;
let app: Awaited<ReturnType<typeof startRegistration>>;

async function restart() {
  app = await startRegistration(app.plugin);
}

// Registering the device id causes changes and a request of its own. Both are dropped here, so
// that the tests count only what they cause themselves.
beforeEach(async () => {
  backend = await startTestBackend();
  app = await startRegistration();
  await app.registration.setDeviceId('12');
  app.takeChanges();
  backend.requests.length = 0;
});

// Each call builds on the trailer that the call before has left, so the order of the expectations
// matters.
test('a coupled trailer survives a restart without details of the former one, and an uncoupled one does not', async () => {
  const couple = async (plate: string, number: string, subType?: string) => {
    await app.registration.setTrailer(plate, number, 'm', subType);
    // The changes are taken before the restart, which replaces the app that has collected them.
    const changes = app.takeChanges();
    await restart();
    const { vehicleRegNo, vehicleNo, vehicleSubType } = app.registration.getTrailer();
    return [[vehicleRegNo, vehicleNo, vehicleSubType], changes.length];
  };
  expect(await couple(' ', '')).toEqual([['', '', ''], 0]);
  expect(await couple('ab-1 ', 'T1', 'tank')).toEqual([['AB-1', 'T1', 'tank'], 1]);
  // Without a subtype the same trailer is left alone, so "tank" stays and nothing is signalled.
  expect(await couple('AB-1', 'T1')).toEqual([['AB-1', 'T1', 'tank'], 0]);
  expect(await couple('AB-1', 'T1', 'box')).toEqual([['AB-1', 'T1', 'box'], 1]);
  // Another plate makes a new trailer, which does not inherit "box" from the former one.
  expect(await couple('AB-2', '')).toEqual([['AB-2', '', ''], 1]);
  expect(await couple('', 'T3')).toEqual([['', 'T3', ''], 1]);
  expect(await couple('', '')).toEqual([['', '', ''], 1]);
  expect(await couple('AB-1', 'T1')).toEqual([['AB-1', 'T1', ''], 1]);
  // The number is still that of the coupled trailer, but its plate is now empty. This counts as a
  // deleted plate and uncouples the trailer, whereas "T3" above was a new number and was coupled
  // without a plate.
  expect(await couple('', 'T1')).toEqual([['', '', ''], 1]);
  expect(backend.requests).toEqual([]);
});

test('a deleted plate does not come back after a restart', async () => {
  // Both functions read `app` when they are called, so they work on the app that the last restart
  // has created.
  const empty = [() => app.registration.setVehicleNo('', ''), () => app.registration.setVehicleRegNo('')];
  for (const emptyPlate of empty) {
    await app.registration.setVehicleNo('', 'R1');
    // This restart proves that "R1" was really stored. Otherwise the empty plate at the end would
    // prove nothing.
    await restart();
    expect(app.registration.getVehicleRegNo()).toBe('R1');
    await emptyPlate();
    await restart();
    expect(app.registration.getVehicleRegNo()).toBe('');
  }
});

test('a plate that is corrected while the vehicle is being registered stays', async () => {
  const { registration } = app;
  const answer = { Result: { Vehicle: { No: 'V1', RegistrationNo: 'WRONG 1' } } };
  let correct: () => unknown = () => registration.setVehicleRegNo('RIGHT 1');
  backend = await startTestBackend({
    // The correction is finished before the answer leaves, so "WRONG 1" arrives after "RIGHT 1"
    // although it was requested earlier.
    [REGISTER]: async () => {
      await correct();
      return answer;
    },
  });
  await registration.setVehicleNo('V1', 'WRONG 1');
  expect(registration.getVehicleRegNo()).toBe('RIGHT 1');
  // From here on nothing is corrected during a request, so the next answer is newer than the
  // correction and replaces it.
  correct = () => undefined;
  await registration.requestCurrentRegistration();
  expect(registration.getVehicleRegNo(), 'an answer to a later request counts').toBe('WRONG 1');

  // The same applies to a request that waits for the network.
  backend.prepare(REGISTER, { httpStatus: 503 });
  await expect(registration.setVehicleNo('V1', 'WRONG 2')).rejects.toThrow();
  await registration.setVehicleRegNo('RIGHT 2');
  await restart();
  await app.queue.run();
  // Two answered requests and the refused one make three, so the fourth is the waiting request
  // that is sent again.
  await vi.waitFor(() => expect(backend.requests.length).toBeGreaterThan(3));
  expect(app.registration.getVehicleRegNo()).toBe('RIGHT 2');
});

test('the distance continues for the same vehicle, and begins at 0 for another one', async () => {
  const save = vi.spyOn(app.registration.geoModule, 'saveInitialPositionDistance').mockResolvedValue();
  await app.registration.setVehicleNo('V1', '');
  // Forgets the calls of the first registration of V1. The list checked at the end then covers
  // unregistering, the restart, V1 again and V2.
  save.mockClear();
  await app.registration.setVehicleNo('', '');
  await restart();
  await app.registration.setVehicleNo('V1', '');
  expect(save).not.toHaveBeenCalled();
  await app.registration.setVehicleNo('V2', '');
  expect(save.mock.calls).toEqual([[0]]);
  save.mockRestore();
});

test('the back-end gets the vehicle name from the box, and returns the driver from a second device in it', async () => {
  const { registration } = app;
  const Result = {
    Vehicle: { No: 'V1' },
    SecondDeviceOnVehicle: { Type: 'ZK3' },
    SecondDeviceRegistration: { Driver: { No: '7', CardNo: 'C7' } },
  };
  backend.prepare(REGISTER, { answer: { Result } });
  // With type "t" the vehicle counts as reported by the box. Only then does `registerVehicle` keep
  // the name and copy the number to `vehicleIdentNo`.
  await registration.setVehicleNo('V1', '', '', 'Red one', 't');
  expect(registration.getVehicle()).toMatchObject({ vehicleIdentNo: 'V1', registrationType: 'tgps' });
  const driver = { driverNo: '7', driverCardNo: 'C7', registrationType: 'tgps' };
  expect(registration.getDriver()).toMatchObject(driver);
  // The second request follows from the first answer: card C7 differs from the empty card of the
  // device, so driver 7 is registered too. `toMatchObject` also compares the length of the list,
  // so a third request would fail.
  expect(backend.requests.map(({ parameters }) => parameters.Reqdata)).toMatchObject([
    { Vehicle: { No: 'V1', SymbolicName: 'Red one' } },
    { Vehicle: { No: 'V1' }, Driver: { No: '7' } },
  ]);
});

// "0007" and "7" are the same driver, who keeps the signature. Driver 9 is another person, so the
// signature of driver 7 must not stay with him.
test.each([
  { answered: '0007', inBox: '7', signatureData: 'drawn' },
  { answered: '9', inBox: '9', signatureData: '' },
])('driver 7 has signed, and is registered once when the back-end answers with $answered', async (the) => {
  const Result = {
    Vehicle: { No: 'V1' },
    Driver: { No: the.answered },
    CoDriver: { No: '0008' },
    SecondDeviceOnVehicle: { Type: 'ZK3' },
    SecondDeviceRegistration: {
      Driver: { No: the.inBox, CardNo: `C${the.inBox}` },
      CoDriver: { No: '8', CardNo: 'C8' },
    },
  };
  backend = await startTestBackend({
    // Ends a possible endless exchange, in which each answer causes the next registration. The
    // test then fails at the count of requests instead of hanging.
    [REGISTER]: () => ({ Result: backend.requests.length > 9 ? {} : Result }),
  });
  const { registration } = app;
  await registration.setDriverId('7', 'C7', false, '8', 'C8', false, 't', { data: 'drawn' });
  expect(backend.requests).toHaveLength(1);
  // The card comes from the box even though no second request was sent for it.
  expect(registration.getDriverCardNo()).toBe(`C${the.inBox}`);
  expect(registration.getCoDriver()).toMatchObject({ driverNo: '0008', driverCardNo: 'C8' });
  await restart();
  const { driverNo, signature } = app.registration.getDriver();
  expect([driverNo, signature.signatureData]).toEqual([the.answered, the.signatureData]);
});

test('a late answer with the number of the vehicle keeps the details from its box', async () => {
  backend.prepare(REGISTER, { httpStatus: 503 });
  await expect(app.registration.setVehicleNo('VIN7', '', '', 'Red one', 't')).rejects.toThrow();
  await restart();
  // The back-end knows the vehicle as "7", not as "VIN7". The answer must be ready before the
  // queue sends the waiting request.
  backend.prepare(REGISTER, { answer: { Result: { Vehicle: { No: '7' } } } });
  await app.queue.run();
  await vi.waitFor(() => expect(app.registration.getVehicleNo()).toBe('7'));
  expect(app.registration.getVehicleIdentNo()).toBe('VIN7');
});

test('the couple state and the registration state survive a restart', async () => {
  const state = new CoupleState();
  state.loadingUnit1.loadingUnitNo = 'L1';
  const signalled = vi.fn();
  app.registration.coupleStateChangedEvent.add(signalled);
  app.registration.coupleStateChanged(state);
  expect(signalled).toHaveBeenCalledWith([state]);
  await app.registration.setRegistrationState();
  expect(app.registration.getRegistrationState()).toBe(0);
  await app.registration.setDriverId('7');
  await app.registration.setRegistrationState(false);
  await restart();
  expect(app.registration.getLoadingUnitNo1()).toBe('L1');
  expect(app.registration.getRegistrationState()).toBe(1);
  expect(await app.registration.getLastDriverNo()).toBe('7');

  // The first text is cut off and cannot be parsed. The other two are valid JSON, but hold no
  // couple state.
  for (const text of ['{"loadingUnit1":', 'null', '7']) {
    await app.repository.savePersistantData('currentCoupleState', text);
    await restart();
    expect(app.registration.getLoadingUnitNo1(), 'nothing that can be read').toBe('');
  }
});
