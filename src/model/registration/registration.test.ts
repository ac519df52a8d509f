/*
 * Checks how a registration on the device is sent, stored and repeated, against a test back-end
 * and an SQLite database. A test changes it through `registration`, then compares the requests
 * that the back-end has recorded, the changes that the app has reported, and often the state after
 * a restart on the same storage. The variables of the module are set anew before each test.
 * `takeSent` and `takeChanges` empty what they return, so an assertion sees only what came since
 * the last call, and tests call them to drop the traces of their preparation.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { SQLError, WebServiceError } from '../../core/errors';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { MdSettings } from '../../masterData/mdSettings';
import { KillableRun } from '../repository/testing/killableRun';
import { setFull } from '../sending/testing/setFull';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import type { Registration } from './registration';
import { startRegistration } from './testing/startRegistration';

const REGISTER = 'Registration/json/RegisterToDevice';
const UNREGISTER = 'Registration/json/UnRegisterToDevice';
const HEARTBEAT = 'Auth/json/Heartbeat';
const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';

type Started = Awaited<ReturnType<typeof startRegistration>>;

let backend: Backend;
let app: Started;
let registration: Registration;

/**
 * Replaces `app` and `registration` together. A copy of `registration` taken before would still
 * belong to the former app.
 */
async function start(plugin?: SQLitePlugin) {
  app = await startRegistration(plugin);
  ({ registration } = app);
}
/**
 * Keeps the storage and the recorded requests, so anything the start itself sends shows up in the
 * next `takeSent`.
 */
const restart = () => start(app.plugin);

/** Returns the requests since the last call, without the parts that all of them have. */
function takeSent() {
  // `splice(0)` removes the requests from the back-end's own list.
  return backend.requests.splice(0).map(({ operation, parameters }) => {
    const { Device, DateTime, OmDeactivateAutoOpenProcessing, ...items } = parameters.Reqdata;
    return [operation, items];
  });
}

/** Details that the back-end knows of drivers and vehicles, by their numbers. */
const known: Record<string, Record<string, object>> = {
  Driver: {
    7: { CardNo: 'C7', Address: { Name1: 'Eva', Name3: 'Muster' }, PreferredLanguage: 'de' },
    8: { Address: { Name1: 'Max' } },
  },
  Vehicle: { V1: { IdentificationNo: 'I1', Type: 'tank', Fleets: [{ BranchNo: '46', Name: 'Pool' }] } },
};

type Registered = Record<string, { No?: string }>;
/** The registration at the back-end after the last request of the device. */
let registered: Registered;

/**
 * Adds the known details by kind and number: a vehicle "V1" gains its identification number, type
 * and fleets, while "V2" stays as it is. Entries that are not objects pass unchanged.
 */
function describe(registered: Registered) {
  const described: Record<string, unknown> = {};
  for (const [kind, item] of Object.entries(registered))
    described[kind] = typeof item === 'object' ? { ...item, ...known[kind]?.[item.No ?? ''] } : item;
  return described;
}

beforeEach(async () => {
  Container.get(MdSettings).revertTemporarySettings();
  backend = await startTestBackend({
    // Keeps the plain registration in `registered` and answers with the detailed one. Nothing else
    // assigns `registered`, so after an unregistration a test needs another request of this kind
    // before it reads the variable.
    [REGISTER]: ({ parameters }, { devices }) => {
      registered = devices.register(parameters.Reqdata) as Registered;
      return { Result: describe(registered) };
    },
    [CHECK]: () => ({}),
  });
  await start();
  // Setting the device number is preparation; the two calls after it drop its traces, so that each
  // test starts with empty lists.
  await registration.setDeviceId('12');
  takeSent();
  app.takeChanges();
});

test('a registration is sent to the back-end once, and survives a restart', async () => {
  const registering = registration.setVehicleNo('V1', 'R1', '', '', 'm');
  // Read before the promise is awaited: the device shows the new plate without waiting for the
  // back-end.
  expect(registration.getVehicleRegNo()).toBe('R1');
  await registering;
  await registration.setDriverId('7', undefined, false, undefined, undefined, false, undefined, {
    data: 'drawn',
  });
  // The plate goes out with the first request only. The second names the lorry by its number and
  // adds the driver.
  const Vehicle = { No: 'V1', Active: true };
  expect(takeSent()).toEqual([
    [REGISTER, { Vehicle: { ...Vehicle, RegistrationNo: 'R1' } }],
    [REGISTER, { Vehicle, Driver: { No: '7', Active: true } }],
  ]);
  expect(app.takeChanges()).toEqual([
    { vehicleNo: 'registered', vehicleRegNo: 'registered' },
    { driverNo: 'registered' },
  ]);

  // The identification number, the fleets and the name came with the back-end's answers. As the
  // restart sends nothing, they must have been stored.
  await restart();
  expect(registration.getVehicle()).toMatchObject({ vehicleRegNo: 'R1', vehicleIdentNo: 'I1' });
  expect(registration.getVehicleFleets()).toEqual([{ branchNo: '46', name: 'Pool' }]);
  expect(registration.getDriverName()).toBe('Eva Muster');
  expect(registration.getDriver().signature).toMatchObject({ signerName: 'Eva Muster' });
  expect(takeSent()).toEqual([]);

  // An unchanged signature causes no further request.
  await registration.verifyRegistration();
  expect(takeSent()).toHaveLength(1);
  expect(app.takeChanges()).toEqual([]);
});

test('the back-end gets the end of a registration before the next one', async () => {
  await registration.setRegistration('12', '', 'V1', 'R1', '7', 'Eva', '0123');
  takeSent();
  // The new call names no driver, so driver 7 is ended first. The lorry needs no such request,
  // because V2 takes the place of V1.
  await registration.setRegistration('12', '', 'V2', 'R2', '', 'Eva', '0123');
  expect(takeSent()).toMatchObject([
    [UNREGISTER, { Driver: { No: '7' } }],
    [REGISTER, { Vehicle: { No: 'V2', RegistrationNo: 'R2' }, AddInfo: { Driver: { Name: 'Eva' } } }],
  ]);
  // The name "Eva" went into the additional information and does not make her the registered
  // driver.
  expect(registration.getDriverName()).toBe('');
  // A flag that is true keeps its item: with all thirteen set the lorry stays, and with the first
  // one false it is returned.
  const flags = Array<boolean>(13).fill(true) as Parameters<Registration['unregisterAll']>;
  await registration.unregisterAll(...flags);
  expect(registration.getVehicleNo()).toBe('V2');
  await registration.unregisterAll(false, ...(flags.slice(1) as boolean[]));
  expect(takeSent()).toEqual([[UNREGISTER, { Vehicle: { No: 'V2', RegistrationNo: 'R2' } }]]);
});

test('a registration without a network is sent later, even after a restart', async () => {
  // The promise rejects, yet the driver stays registered on the device and the request stays
  // queued.
  backend.prepare(REGISTER, { httpStatus: 503 });
  await expect(registration.setDriverId('7')).rejects.toBeInstanceOf(WebServiceError);
  expect(app.takeChanges()).toEqual([{ driverNo: 'registered' }]);

  await restart();
  expect(registration.getDriverId()).toBe('7');
  // Drops the failed request, so that the next assertion sees the repeated one alone.
  takeSent();
  await app.queue.run();
  expect(takeSent()).toEqual([[REGISTER, { Driver: { No: '7', Active: true } }]]);
  // The answer may be applied after the run has ended, hence the polling. The driver's name
  // arrives only with it.
  await expect.poll(() => app.takeChanges()).toHaveLength(1);
  expect(registration.getDriverName()).toBe('Eva Muster');
});

test('device and back-end agree on the registration, wherever the app is killed', async () => {
  const outcomes = new Set<string>();
  // Gives the app one more call to live in each pass, until the change survives. So it is killed
  // at each point of the change in turn, each time on a new database.
  for (let callsToLive = 0, survived = false; !survived; callsToLive++) {
    const plugin = createSqlitePlugin();
    const run = new KillableRun(plugin);
    await start(run.plugin);
    await registration.setRegistration('12', '', 'V1', 'R1', '7');
    const change = () => registration.setRegistration('12', '', 'V2', 'R2', '');
    survived = await run.survives(callsToLive, change);
    // Starts on the plain plugin, without the wrapper that has killed the app.
    await start(plugin);
    await app.queue.run();
    const onDevice = [registration.getVehicleNo(), registration.getDriverId()];
    // Makes the back-end report its state, which fills `registered` for the comparison.
    await registration.requestCurrentRegistration();
    // The number of calls is on both sides only to show in a failure where the app was killed.
    expect([callsToLive, registered.Vehicle.No, registered.Driver?.No ?? '']).toEqual([
      callsToLive,
      ...onDevice,
    ]);
    outcomes.add(onDevice.join());
  }
  // A set keeps the order of insertion: early kills leave the old registration, later ones the
  // new. A mixture such as "V2,7" would be a third outcome and fail.
  expect([...outcomes]).toEqual(['V1,7', 'V2,']);
});

test('an online-only registration is not sent later, and rejects if the former one cannot be ended', async () => {
  // The last argument makes the change online-only: it rejects like others, but leaves nothing in
  // the queue.
  const setDriver = (driverNo: string) => registration.setDriverId(driverNo, null, true, '', null, true);
  backend.prepare(REGISTER, { httpStatus: 503 });
  await expect(setDriver('7')).rejects.toBeInstanceOf(WebServiceError);
  // Driver 7 has to be ended before V1 is registered. The refusal of that step becomes the error
  // of the whole call.
  backend.prepare(UNREGISTER, { statusName: 'InvalidData' });
  await expect(
    registration.setRegistration('12', '', 'V1', '', '', '', '', '', '', '', '', '', '', true, true),
  ).rejects.toMatchObject({ info: { statusName: 'InvalidData' } });
  takeSent();
  await app.queue.run();
  expect(takeSent()).toEqual([]);
});

test('the back-end gets a failed online-only change later if the driver went on without it', async () => {
  await registration.setRegistration('12', '', 'V1', 'R1', '7');
  takeSent();
  backend.prepare(UNREGISTER, { httpStatus: 503 });
  const changing = registration.setVehicleNo('', '', '', '', '', false, false, true);
  // `resendIfFailed` passes the error on to the caller, but sees to it that the change is sent
  // later.
  await expect(registration.resendIfFailed(changing)).rejects.toBeInstanceOf(WebServiceError);
  await app.queue.run();
  const removal = [UNREGISTER, { Vehicle: { No: 'V1', RegistrationNo: 'R1' } }];
  // The removal appears twice, as the failed attempt and its repeat. What is still registered
  // follows, so the back-end ends up with driver 7 alone.
  expect(takeSent()).toEqual([removal, removal, [REGISTER, { Driver: { No: '7', Active: true } }]]);
});

/**
 * The handler for checks ignores the content, so empty data is enough.
 */
const signCheck = () => app.queue.enqueue(new SetVehicleCheckResultTask({ params: { Reqdata: {} } }));

test.each([
  ['a lorry', REGISTER, 'V2'],
  ['the return of one', UNREGISTER, ''],
])('if the back-end refuses %s, neither checks nor later registrations wait', async (_, operation, no) => {
  await registration.setVehicleNo('V1', 'R1');
  // Two requests are refused, so that an immediate repeat would not succeed either.
  backend.prepare(operation, { statusName: 'InvalidData' }, 2);
  await expect(registration.setVehicleNo(no, '')).rejects.toBeInstanceOf(WebServiceError);
  await signCheck();
  await app.queue.run();
  await registration.setVehicleNo('V3', 'R3');
  // The empty list shows that the refused change does not stay in the queue.
  expect([registered.Vehicle.No, await app.waiting()]).toEqual(['V3', []]);
});

test('a registration is sent again after a server error, and no check waits for that', async () => {
  // Fakes the clock alone, so that the test decides when the repeat is due while requests run in
  // real time.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  backend.prepare(REGISTER, { httpStatus: 500 }, 2);
  await expect(registration.setVehicleNo('V1', 'R1')).rejects.toBeInstanceOf(WebServiceError);
  await signCheck();
  await app.queue.run();
  await signCheck();
  await app.queue.run();
  const sent = backend.requests.map(({ operation }) => operation);
  // The first run repeats the registration once and still delivers the check. The second sends
  // only its check, because the clock has not moved and the next repeat is not due.
  expect(sent).toEqual([REGISTER, REGISTER, HEARTBEAT, CHECK, CHECK]);
  // After five minutes the registration is due again, and the two prepared failures are used up.
  vi.advanceTimersByTime(5 * 60_000);
  await app.queue.run();
  expect(registered.Vehicle.No).toBe('V1');
});

test('a registration that could be neither sent nor queued is sent after a later start', async () => {
  backend.prepare(REGISTER, { httpStatus: 503 });
  // With the storage full, the failed change cannot be queued for later either.
  await setFull(app.repository, true);
  const changing = registration.setVehicleNo('V1', 'R1', '', '', 'm', false, false, true);
  await expect(registration.resendIfFailed(changing)).rejects.toBeInstanceOf(Error);
  // This start still finds the storage full, so it cannot queue the registration. The mark of the
  // open call has to outlast it for the next start, which has room again.
  await restart();
  expect(registration.getVehicleNo()).toBe('V1');
  await setFull(app.repository, false);
  await restart();
  takeSent();
  await app.queue.run();
  expect(takeSent()).toEqual([[REGISTER, { Vehicle: { No: 'V1', RegistrationNo: 'R1', Active: true } }]]);
});

test('the answer to an earlier request does not restore a registration that has ended', async () => {
  await registration.setVehicleNo('V1', 'R1');
  // Not awaited, so the lorry is returned while the renewal is under way. The answer to that still
  // names V1 and must not bring it back.
  const verifying = registration.verifyRegistration();
  await Promise.all([verifying, registration.setVehicleNo('', '')]);
  expect(takeSent().map(([operation]) => operation)).toEqual([REGISTER, REGISTER, UNREGISTER]);
  expect(registration.getVehicle()).toMatchObject({ vehicleNo: '', vehicleRegNo: '' });

  await registration.setVehicleNo('V1', 'R1');
  // The same with a change of another item, whose answer also carries the lorry.
  await Promise.all([registration.setTourNo('T1'), registration.setVehicleNo('', '')]);
  expect(registration.getVehicleNo()).toBe('');

  // The office asks for a renewal while the end of the registration is being sent.
  await registration.setVehicleNo('V1', 'R1');
  const calls = [registration.verifyRegistration(), registration.setVehicleNo('', '')];
  // At this point the return is stored, but its requests may still be open. The renewal then has
  // to work with the new state.
  await registration.waitUntilSaved();
  await Promise.all([registration.verifyLater(), ...calls]);
  await app.queue.run();
  expect(registration.getVehicleNo()).toBe('');
});

test('a renewal does not overwrite a plate that the office has corrected, even after a restart', async () => {
  await registration.setVehicleNo('V1', 'R1');
  takeSent();
  // The failed renewal stays in the queue across the restart. Its first attempt is awaited by
  // polling, since `verifyLater` resolves without it.
  backend.prepare(REGISTER, { httpStatus: 503 });
  await registration.verifyLater();
  await expect.poll(() => backend.requests.length).toBe(1);
  await restart();
  backend.prepare(REGISTER, { answer: { Result: { Vehicle: { No: 'V1', RegistrationNo: 'R2' } } } });
  await app.queue.run();
  // Covers the failed attempt and its repeat: a plate R1 in either would overwrite the correction
  // at the back-end.
  expect(JSON.stringify(takeSent())).not.toContain('R1');
  await expect.poll(() => registration.getVehicleRegNo()).toBe('R2');
});

test('another driver and vehicle in an answer are registered on the device and stored', async () => {
  await registration.setRegistration('12', '', 'V1', 'R1', '7');
  // The answer names another lorry and driver, but no plate, identification number or card.
  const Result = { Vehicle: { No: 'V3' }, Driver: { No: '8', Address: { Name1: 'Max' } } };
  backend.prepare(REGISTER, { answer: { Result } });
  takeSent();
  app.takeChanges();
  await registration.verifyRegistration();
  expect(app.takeChanges()[0]).toEqual({
    vehicleNo: 'changed',
    vehicleRegNo: 'changed',
    driverNo: 'changed',
  });
  await restart();
  // The missing details are emptied. R1, I1 and C7 belong to the former lorry and driver and must
  // not pass to the new ones.
  expect(registration.getVehicle()).toMatchObject({ vehicleNo: 'V3', vehicleRegNo: '', vehicleIdentNo: '' });
  expect(registration.getDriver()).toMatchObject({ driverNo: '8', driverName1: 'Max', driverCardNo: '' });
  // Only the renewal itself was sent: the device does not register again what the back-end has
  // just told it.
  expect(takeSent()).toHaveLength(1);
});

test('a change that cannot be stored rejects and is not sent', async () => {
  // Without its table, no change of the registration can be stored. The back-end must not hear of
  // one that the device would forget at its next start.
  await app.repository.queryDatabase('DROP TABLE registration');
  takeSent();
  await expect(registration.setBranch('B1')).rejects.toBeInstanceOf(SQLError);
  await expect(registration.setUser('eva')).rejects.toBeInstanceOf(SQLError);
  expect(takeSent()).toEqual([]);
});
