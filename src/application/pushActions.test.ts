// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { AppInfo } from '../core/appInfo';
import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Reporting } from '../device/reporting';
import { Store } from '../device/store';
import { MdCustomer } from '../masterData/mdCustomer';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import { StoredTexts } from '../model/storedTexts';
import { Channel } from './controlChannelLogic';
import { provideServices } from './providedServices';
import { followPushes } from './pushActions';

provideServices();
const settings = Container.get(MdSettings);
const model = Container.get(Model);
const registration = Container.get(Registration);
const calls: unknown[][] = [];

/** Replaces an operation by one that only notes its calls. */
function note<T extends object>(service: T, name: keyof T & string, result?: unknown): void {
  const value = (...args: unknown[]) => {
    calls.push([name, ...args]);
    return result;
  };
  Object.defineProperty(service, name, { value, configurable: true });
}
note(Container.get(Router), 'routeTo');
note(registration, 'change', Promise.resolve());
note(registration, 'setTrailer');
note(registration, 'vehicleCoupleChanged');
note(registration, 'coupleStateChanged');
note(Container.get(MdCustomer), 'checkForUpdate');
note(Container.get(Store), 'startUpdate', Promise.resolve());
const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
Object.assign(Container.get(AppInfo), { version: '2.1' });
const application = {
  name: 'app',
  broken: () => {
    throw new Error('no');
  },
};
followPushes(application);

async function push(event: string, data?: unknown): Promise<unknown[][]> {
  Container.get(Channel).event.dispatch(event, data);
  await vi.advanceTimersByTimeAsync(0);
  return calls.splice(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  settings.revertTemporarySettings();
  Object.assign(registration.record, { branch: 'B1', driver: {}, vehicle: { vehicleNo: 'V1' } });
  Object.assign(registration.record.comObj, { valid: true });
  report.mockClear();
  return () => vi.useRealTimers();
});

test.each([
  ['settingsUpdate', { SoftwareVersion: '2.0' }, []],
  ['settingsUpdate', { SoftwareVersion: '2.1' }, [['routeTo', 'settingsUpdate', { softwareVersion: '2.1' }]]],
  ['modifyRegistration', { TourNo: '7', Label: null }, [['change', { items: { tourNo: '7' } }]]],
  ['modifyRegistration', {}, []],
  ['vehicleCoupled', { VehicleNo1: 'V2', VehicleNo2: 'V3' }, []],
  ['unknown', {}, []],
])('a push is only carried out if it concerns the device: %s %j', async (event, data, expected) => {
  expect(await push(event, data)).toEqual(expected);
});

test.each([
  { VehicleNo1: 'V1', VehicleNo2: 'T1' },
  { VehicleNo1: 'T1', VehicleNo2: 'V1' },
])('the other vehicle of a push becomes the trailer: %j', async (couple) => {
  expect(await push('vehicleCoupled', couple)).toEqual([
    ['setTrailer', 'T1', 'T1', 'sp'],
    ['vehicleCoupleChanged', { event: 'coupleTrailer', dataType: 'No' }],
  ]);
});

test('a trailer that the office couples during training mode is coupled again after it', async () => {
  const texts = new Map<string, string>();
  vi.spyOn(Container.get(StoredTexts), 'save').mockImplementation(async (name, text) => {
    if (text === null) texts.delete(name);
    else texts.set(name, text);
  });
  model.trainingState.state = 'on';
  registration.record.vehicle.vehicleNo = 'PRACTICE';
  expect(await push('vehicleCoupled', { VehicleNo1: 'V1', VehicleNo2: 'T2' })).toEqual([]);
  expect(texts.size).toBe(1);
  await push('vehicleCoupled', { VehicleNo1: 'V1', VehicleNo2: 'T3' });
  model.trainingState.state = 'off';
  registration.record.vehicle.vehicleNo = 'V1';
  vi.spyOn(registration, 'setTrailer').mockRejectedValueOnce(new Error('The first one fails'));
  for (const expected of [1, 0]) {
    model.practiceEndedEvent.dispatch();
    await vi.advanceTimersByTimeAsync(0);
    expect(calls.splice(0).filter(([name]) => name === 'setTrailer')).toHaveLength(expected);
  }
  expect(texts.size).toBe(0);
});

test('a late push does not decouple a trailer that was coupled since, nor that of another vehicle', async () => {
  Object.assign(registration.record, { trailer: { vehicleNo: 'T2', vehicleRegNo: 'KS-T 2' } });
  const decouple = (VehicleNo1: string, VehicleNo2: string) =>
    push('vehicleDecoupled', { VehicleNo1, VehicleNo2 });
  expect(await decouple('V1', 'T1')).toEqual([]);
  expect(await decouple('V2', 'T2')).toEqual([]);
  expect(await decouple('T2', 'V1')).toEqual([
    ['vehicleCoupleChanged', { event: 'decoupleTrailer', dataType: 'No' }],
  ]);
  expect(await push('coupleStateChanged', { VehicleNo1: 'V2', VehicleNo2: 'T3' })).toEqual([]);
  expect(await push('coupleStateChanged', { VehicleNo1: 'V1', VehicleNo2: 'T3' })).toMatchObject([
    ['coupleStateChanged', { vehicleNo: 'V1', trailerNo: 'T3' }],
  ]);
});

test.each([
  ['no', undefined, false],
  ['all', ['B9'], true],
  ['registration', undefined, true],
  ['registrationIncludeGeofence', ['B9', 'B1'], true],
  ['registration', ['B9'], false],
  ['configuration', ['B2'], true],
  ['configuration', ['B1'], false],
])(
  'customers are only fetched if their branch concerns the device: %s %j',
  async (customer, BranchNo, isFetched) => {
    settings.setTemporarySettings({ core: { masterData: { customer, customerBranches: ['B2'] } } });
    const expected = isFetched ? [['checkForUpdate', 'B1', false]] : [];
    expect(await push('customerMasterDataUpdate', { BranchNo })).toEqual(expected);
  },
);

test('several pushes about tours count as one, and are ignored without a valid communication object', async () => {
  const route = ['routeTo', 'tourTriggerUpdate'];
  expect(await push('orderdata')).toEqual([route]);
  settings.setTemporarySettings({ core: { groupage: { debounceUpdateTrigger: 5 } } });
  for (const _ of [1, 2, 3]) {
    expect(await push('orderdata')).toEqual([]);
    await vi.advanceTimersByTimeAsync(1000);
  }
  await vi.advanceTimersByTimeAsync(2000);
  expect(calls.splice(0)).toEqual([route]);
  await push('orderdata');
  registration.record.comObj.valid = false;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(calls.splice(0)).toEqual([]);
});

test('a new version is installed when that does not disturb the driver, unless a later push replaces it', async () => {
  const lock = { type: 1 };
  const Constraints = { WhenCurrentProcessingFinished: true };
  vi.spyOn(Container.get(Store), 'isAvailable').mockReturnValue(true);
  const install = (Version: string, Force?: boolean) =>
    push('mdmInstall', { Type: 'QORE_APK', Version, Force, Constraints });
  expect(await install('2.1')).toEqual([]);
  expect(await install('2.1', true)).toEqual([['startUpdate', '2.1', true]]);
  model.lockUpdates(lock);
  expect(await install('2.2')).toEqual([]);
  expect(await install('2.3')).toEqual([]);
  await vi.advanceTimersByTimeAsync(90_000);
  model.unlockUpdates(lock);
  expect(calls).toEqual([]);
  await vi.advanceTimersByTimeAsync(90_000);
  expect(calls.splice(0)).toEqual([['startUpdate', '2.3', false]]);

  const isAtWork = vi.spyOn(model.openCheck, 'isDriverAtWork').mockReturnValue(true);
  expect(await install('2.4')).toEqual([]);
  isAtWork.mockRestore();
  await vi.advanceTimersByTimeAsync(90_000);
  expect(calls.splice(0)).toEqual([['startUpdate', '2.4', false]]);
});

test.each([
  ['name.length', { result: '3' }],
  ['const twice = name + name; return twice;', { result: '"appapp"' }],
  ['self', { result: '[object Window]' }],
  ['registration.getVehicleNo()', { result: '"V1"' }],
  ['this.name + this.registration.getVehicleNo()', { result: '"appV1"' }],
  ['[typeof this.location.getState, typeof location.href]', { result: '["function","string"]' }],
  ['registration = 1; return registration;', { result: '1' }],
  ['broken()', { error: 'no' }],
  ['1 +', { error: expect.stringContaining('1 +') }],
])('the result of a script from remote support is logged: %s', async (script, answer) => {
  await push('debug', { type: 'evaluateScript', script });
  const [, , , , text, values] = report.mock.lastCall!;
  expect(text).toBe('Evaluating Script Result');
  expect(Object.fromEntries(values as [])).toMatchObject({ script, ...answer });
  expect(model.registration).toBe(registration);
});

test('an incomplete push is reported, and later ones still work', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  expect(await push('connectBluetooth', { DeviceName: 'Box' })).toEqual([]);
  expect(console.error).toHaveBeenCalledTimes(1);
  expect(await push('etaUpdate')).toEqual([['routeTo', 'etaTriggerUpdate', {}]]);
});
