/*
 * Runs the registration against a test back-end and checks what it keeps, signals and sends.
 * Before each test, one registration with device 12, driver 7 and vehicle V1 is made, and the
 * changes and requests it caused are discarded, so the assertions start from empty lists. Where a
 * test restarts the app, it then reads values back from storage instead of from memory. Work that
 * the registration starts without awaiting it is reached by running the queue, by polling or by a
 * timer.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { AppInfo } from '../../core/appInfo';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { ComObject } from '../data/comObject';
import { TachoArchiveDriverEvent } from '../data/tachoArchiveDriverEvent';
import { TachoArchiveInstruction } from '../data/tachoArchiveInstruction';
import type { User } from '../data/user';
import { mapSmartLoginResult } from '../webservice/auth/smartLoginResult';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { startRegistration } from './testing/startRegistration';

const TRANSFER = 'Registration/json/ActivateDataTransfer';
const LANGUAGE = 'MasterData/json/SetDriverLanguage';

let backend: Backend;
let app: Awaited<ReturnType<typeof startRegistration>>;
let registration: (typeof app)['registration'];

/**
 * Hands the plugin of the former app to the new one, so stored values survive. `app` is undefined
 * on the very first call, hence the optional access.
 */
async function restart() {
  app = await startRegistration(app?.plugin);
  registration = app.registration;
}

beforeEach(async () => {
  Container.get(MdSettings).revertTemporarySettings();
  backend = await startTestBackend({ [TRANSFER]: () => ({}), [LANGUAGE]: () => ({}) });
  await restart();
  // The user is left out and thus null, which ends the registration of a user from an earlier
  // test.
  await registration.setRegistration('12', 'T1', 'V1', '', '7', '', '', '', 'B1');
  app.takeChanges();
  backend.requests.length = 0;
});

test.each([
  ['a login', () => registration.setUser('eva')],
  ['the office', () => registration.change({ items: { user: 'eva' } })],
  ['an answer of the back-end', () => registration.saveUserData({ userName: 'eva' } as User, {})],
])('a user registered by %s is logged off, unless the request is older', async (_, register) => {
  // Nobody is logged in yet, so this request must have no effect, not even on the login that
  // follows.
  await registration.checkUnregister('eva', moment());
  await register();
  const isLoggedOff = async (user: string, time: string) => {
    await registration.checkUnregister(user, time);
    // `checkUnregister` does not wait until the user is logged off.
    await app.queue.run();
    return registration.getUserName() === '';
  };
  // This request is older than the stored login time, so the user stays.
  expect(await isLoggedOff('eva', '2001-01-01T00:00:00Z')).toBe(false);
  // The name is compared before the time, so a request for another user fails even with a late
  // date.
  expect(await isLoggedOff('max', '2101-01-01T00:00:00Z')).toBe(false);
  await registration.checkUnregister('eva', '2101-01-01T00:00:00Z');
  // The logoff signals its change after its request has ended, and nobody awaits it, so the test
  // polls.
  await expect.poll(() => app.takeChanges().at(-1)).toEqual({ user: 'unregistered' });
});

test('reported events are kept apart by type and time until the back-end gives them hashes', async () => {
  // `minute` fills a single digit of the time, so it must be 0 to 9.
  const event = (type: string, minute: number, hash = '') =>
    Object.assign(new TachoArchiveDriverEvent(), { type, hash, timestamp: `2027-01-04T12:0${minute}:00Z` });
  const save = async (...driverEventList: TachoArchiveDriverEvent[]) => {
    await registration.saveTachoArchiveLogData({ driverEventList });
    return registration.getTachoArchiveLogDriverEvents().map(({ type, hash }) => type + hash);
  };
  expect(await save(event('A', 1))).toEqual(['A']);
  expect(await save(event('A', 2))).toEqual(['A', 'A']);
  // B shares its time with the second A but differs in type, so it is added, while the repeated A
  // is not.
  expect(await save(event('B', 2), event('A', 2))).toEqual(['A', 'A', 'B']);
  // The hash goes to the stored A of minute 1, which keeps its place; C is new and goes to the
  // end.
  expect(await save(event('A', 1, '1'), event('C', 1, '3'))).toEqual(['A1', 'A', 'B', 'C3']);
  // The stored A of minute 1 has a hash now, so the same event without one counts as new.
  expect(await save(event('A', 1))).toEqual(['A1', 'A', 'B', 'C3', 'A']);

  const instruction = (hash: string, status: string) =>
    Object.assign(new TachoArchiveInstruction(), { hash, status });
  const signalled = vi.fn();
  registration.tachoArchiveLogChangedEvent.add(signalled);
  await registration.saveTachoArchiveLogData({
    instructionList: [instruction('1', ''), instruction('2', '')],
  });
  await registration.saveTachoArchiveLogData({ instructionList: [instruction('1', 'READ')] });
  await registration.saveTachoArchiveLogData({
    instructionList: [instruction('1', 'READ'), instruction('2', '')],
  });
  // Three saves give two signals, because the last one repeats what is stored. The second save
  // lacks instruction 2, which nevertheless stays.
  expect(signalled).toHaveBeenCalledTimes(2);
  await restart();
  expect(registration.getTachoArchiveLogInstructions()).toMatchObject([{ status: 'READ' }, { status: '' }]);
  await registration.saveTachoArchiveLogData();
  expect(registration.getTachoArchiveLogDriverEvents()).toEqual([]);
});

test('licence check and language of the driver are stored, and reported only if they have changed', async () => {
  const signalled = vi.fn();
  registration.driverLicenseCheckChangedEvent.add(signalled);
  // The second WARNING has an equal date in a new object, so dates must be compared by value to
  // get two signals from three saves.
  for (const severity of ['WARNING', 'WARNING', 'OK'])
    await registration.saveDriverLicenseCheckData({ severity, appointment: moment('2027-02-01T00:00:00Z') });
  expect(signalled).toHaveBeenCalledTimes(2);
  await registration.saveDriverPreferredLanguage('pl');
  await registration.saveDriverPreferredLanguage('pl');
  expect(backend.requests.map(({ parameters }) => parameters.Reqdata)).toEqual([
    { DriverNo: '7', Language: 'pl' },
  ]);
  await restart();
  expect(registration.getDriverPreferredLanguage()).toBe('pl');
  expect(registration.getDriverLicenseCheckSeverity()).toBe('OK');
});

test('the device can switch data for its addressee on and off', async () => {
  await registration.activateComObj(true);
  await registration.activateComObj(false);
  expect(app.takeChanges()).toEqual([{ comObj: 'registered' }, { comObj: 'unregistered' }]);
  // `activateComObj` waits until its task is queued, not until it is sent.
  await app.queue.run();
  const sent = backend.requests.map(({ parameters }) => parameters.ActivateData[0]);
  expect(sent).toMatchObject([{ DataType: 'COM_ID', Value: true }, { Value: false }]);
});

test('a blocked device loses its registration, but not before an open check has ended', async () => {
  Container.get(MdSettings).setTemporarySettings({ core: { registration: { unregisterOnAuthBlock: true } } });
  // biome-ignore lint/suspicious/noExplicitAny: only the client itself tells its state
  const client = registration.webService.client as any;
  const { authProviders } = client;
  onTestFinished(() => Object.assign(client, { authProviders }));
  // Replaces the providers by a single one in the given state and lets the client work out its
  // state again.
  const become = (state: string) => {
    client.authProviders = [{ state }];
    client.updateAuthenticationState();
  };
  const registered = () => [
    registration.getDeviceId(),
    registration.getDriverId(),
    registration.getVehicleNo(),
  ];
  await registration.setRegistration('12', '', 'V1', '', '7');
  const isOpen = vi.spyOn(registration.openCheck, 'isOpen');
  onTestFinished(() => isOpen.mockRestore());
  const check = async (...states: string[]) => {
    isOpen.mockReturnValue(true);
    states.forEach(become);
    // Gives a premature logoff the chance to show before the values are compared.
    await Promise.resolve();
    expect(registered()).toEqual(['12', '7', 'V1']);
    isOpen.mockReturnValue(false);
    registration.openCheck.endedEvent.dispatch();
    await new Promise((resolve) => setTimeout(resolve));
    return registered();
  };
  // The block is over when the check ends, so nothing is lost.
  expect(await check('blocked', 'authenticated')).toEqual(['12', '7', 'V1']);
  // The device number outlasts the block; driver and vehicle do not.
  expect(await check('blocked')).toEqual(['12', '', '']);
});

test('the registration from a login replaces the former one and is not sent to the back-end', async () => {
  const login = mapSmartLoginResult({
    Device: { No: '99' },
    ComObj: { ComId: 'BB2', Branch: 'B2' },
    Driver: { No: '8' },
  });
  Container.get(AppInfo).type = 'SMART';
  onTestFinished(() => {
    Container.get(AppInfo).type = 'ENTERPRISE';
  });
  backend.requests.length = 0;
  // Not awaited yet: `setDeviceId` runs before the first `await` inside, so the heartbeat must
  // already carry 99.
  const storing = registration.setSmartRegistration(login);
  // The device already has its new unique number, and waiting requests may be sent at any moment.
  await registration.webService.heartbeat();
  // Takes the heartbeat out of the list, so that the last assertion concerns the login alone.
  const [{ parameters }] = backend.requests.splice(0);
  expect(parameters.RequestBasisData.Device.No).toBe('99');
  await storing;
  // 13 items, 3 addressees and `vehicleSymbolicName` are signalled, whether or not their values
  // differ.
  expect(Object.keys(app.takeChanges()[0])).toHaveLength(17);
  await restart();
  expect(registration.getRegistration()).toMatchObject({
    deviceId: '99',
    branch: 'B2',
    tourNo: '',
    driver: { driverNo: '8' },
    vehicle: { vehicleNo: '' },
    comObj: new ComObject({ branch: 'B2' }),
  });
  expect(backend.requests).toEqual([]);
});
