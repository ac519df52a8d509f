/*
 * Drives Bluetooth and vehicle registration together through their view models: a test adapter
 * simulates the devices in reach, and faked time lets searches and connections proceed. The larger
 * scenarios set temporary settings, open a page, act through its view models and let seconds pass.
 * Results are then read from three sides, namely the observables of the page, the flags of the
 * simulated devices and the repository. The last tests need no page and check the pure functions
 * for lists and names with fixed inputs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BluetoothAdapter } from '../../platform/testing/bluetoothAdapter';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { finish, settle } from '../core/testing/fakeClock';
import { Bluetooth } from '../device/bluetooth';
import { MdSettings } from '../masterData/mdSettings';
import { MdVehicle } from '../masterData/mdVehicle';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import { VehicleType } from '../model/data/vehicleType';
import { WebServiceClient } from '../model/webservice/client';
import type { HttpAnswer } from '../model/webservice/transport';
import { idTemplates } from './base/idTemplates';
import { listDevices } from './periphery/deviceList';
import { namesDevice, readPlate } from './periphery/deviceName';
import { PeripheryVm } from './peripheryVm';
import { openRegistration, REGISTER } from './registration/testing/openRegistration';
import { VehicleCheckVm } from './vehicleCheckVm';

/**
 * The plates link vehicles to boxes, because the name of a box ends with a plate. The tests share
 * these rows, so code under test must not change them.
 */
const VEHICLES = [
  { No: '7', RegistrationNo: 'AB 7', Type: 'tank' },
  { No: '8', RegistrationNo: 'AB 8' },
];
const SECOND = 1000;
/**
 * An answer as after a lost connection: the request is complete (readyState 4), but status 0 means
 * that no HTTP response arrived.
 */
const OFFLINE: HttpAnswer = { outcome: 'error', readyState: 4, status: 0, statusText: '', response: null };

// Date and performance are faked along with the timers, so measured times agree with the timers
// that fire. Functions that are not listed, such as setImmediate, stay real.
beforeEach(() =>
  vi.useFakeTimers({
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  }),
);
afterEach(() => {
  // Temporary settings are held by the instance in the container, not by a page, so they have to
  // be reverted separately.
  vi.useRealTimers();
  Container.get(MdSettings).revertTemporarySettings();
});

/**
 * Advances second by second, because code that awaits a promise sets its next timer only after the
 * promise has settled. One big step would miss such timers, whereas pass(40) gives 40 rounds in
 * which a timer set in one round can fire in a later one.
 */
async function pass(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    vi.advanceTimersByTime(SECOND);
    await settle();
  }
}

/** Opens a page for the registration, on a device with this Bluetooth adapter or with none. */
async function openPage(adapter?: BluetoothAdapter) {
  // A new instance keeps connections of an earlier test out. It has to be provided before
  // PeripheryVm is created, which gets it by injection.
  const bluetooth = new Bluetooth();
  Container.provide(Bluetooth, () => bluetooth);
  // Without an adapter, this passes undefined, which stands for a device that has no Bluetooth.
  bluetooth.initialize(adapter && createTestPlatform({ Bluetooth: adapter.plugin }).platform._bluetooth);
  adapter?.switch(true);
  const { vm, parent, model, repository, registration, backend } = await openRegistration({
    vehicles: VEHICLES,
  });
  // PeripheryVm reads and stores remembered devices through the model. Here, both calls go
  // straight to the repository, where the tests can check the entries. The last argument that the
  // view model passes is dropped.
  Object.assign(model, {
    getBluetoothDeviceData: (type: string) => repository.loadBluetoothDeviceData(type),
    setBluetoothDeviceData: (address: string, name: string, type: string) =>
      repository.saveBluetoothDeviceData(address, name, type),
  });
  // The empty callParams make the periphery search for the type "DRAVIK" and list the found
  // devices without any mask.
  const base = Object.assign(parent, idTemplates, {
    callParams: {},
    pushBusyItem: vi.fn(),
    popBusyItem: vi.fn(),
    registration: vm,
    mdVehicle: Container.get(MdVehicle),
  });
  const periphery = new PeripheryVm(base as never);
  // The two objects refer to each other. The constructor takes the parent, so the parent can get
  // the periphery only afterwards.
  Object.assign(parent, { periphery });
  return { vm, periphery, bluetooth, registration, repository, backend };
}

test('a vehicle can be chosen by its box, which stays connected until the vehicle is unregistered', async () => {
  const masterData = { vehicle: true, registerDravikByVehicleMasterData: '' };
  Container.get(MdSettings).setTemporarySettings({
    core: { masterData, registration: { vehicle: { logonMode: 0 } } },
  });
  const adapter = new BluetoothAdapter();
  const { vm, periphery, registration, repository } = await openPage(adapter);
  const truckInfo = new TruckInfoModule();
  truckInfo.initialize({ requestCurrentVehicleInfos: async () => null } as never);

  const shown: number[] = [];
  const list = vm.viewMatchedVehicleList;
  const subscription = list.subscribe((vehicles) => shown.push(vehicles.length));
  vm.searchVehicles();
  // No box can be found before the clock moves, so the list starts empty and fills while time
  // passes.
  expect([vm.typeOfRadiusSearch(), list()]).toEqual(['bt', []]);
  await pass(40);
  // Only vehicle 7 has its box in reach. Its row carries the address of the box, while the shared
  // row in VEHICLES must stay without one.
  expect(list()).toMatchObject([{ No: '7', address: adapter.box.address }]);
  expect(VEHICLES[0]).not.toHaveProperty('address');
  vm.selectedVehicle(list()[0]);
  await finish(vm.registerVehicle());
  vm.resetSearchVehicles();
  subscription.dispose();
  // Ends at most a search. The subscriptions belong to the parent, so the observables read below
  // still follow the connection.
  periphery.destroy();
  expect(registration.getDravikType()).toBe('t');
  await pass(60);
  expect([periphery.dravikIsConnected(), periphery.dravikDeviceAddress()]).toEqual([2, adapter.box.address]);

  const checkMileage = () => {
    const element = new VehicleType();
    // Takes the methods from the prototype without running the constructor, so only the members
    // needed for this call have to be supplied.
    const check = Object.assign(Object.create(VehicleCheckVm.prototype), {
      truckInfoModule: truckInfo,
      baseVm: { saveInitialPositionDistance: () => {} },
      editMileage: () => false,
      editOperatingHours: () => false,
      useForUnregisteredVehicle: () => false,
    });
    check.addTruckInfos([element]);
    return [element.mileage, element.fuelConsumption];
  };
  const { vehicle } = adapter;
  // The mileage is the distance times 1000, rounded down: 12.3456 would give 12345.
  expect(checkMileage()).toEqual([Math.floor(vehicle.distance * 1000), vehicle.fuel]);

  // The box leaves and returns without any call to the view model, so the access has to notice the
  // loss and connect again by itself.
  adapter.move(adapter.box, false);
  await pass(30);
  expect(periphery.dravikIsConnected()).toBe(0);
  adapter.move(adapter.box, true);
  await pass(60);
  expect(periphery.dravikIsConnected()).toBe(2);

  await finish(vm.unregisterVehicle());
  await pass(60);
  expect([periphery.dravikIsStarted(), adapter.box.isConnected, adapter.box.isBonded]).toEqual([
    0,
    false,
    false,
  ]);
  // Without a stored name, startDravik() would find nothing to connect with and return false.
  expect(await repository.loadBluetoothDeviceData('DRAVIK')).toEqual({ deviceAddress: '', deviceName: '' });
});

test('a box is disconnected when the vehicle changes, but not if the dispatcher has assigned it', async () => {
  Container.get(MdSettings).setTemporarySettings({
    core: { masterData: { vehicle: true }, registration: { vehicle: { logonMode: 0 } } },
  });
  const adapter = new BluetoothAdapter();
  const { vm, periphery, bluetooth, registration, repository, backend } = await openPage(adapter);
  // Chooses vehicle 7 by its box. The first wait lets the search find the box, the second lets the
  // connection come about after the registration.
  const takeByBox = async () => {
    vm.searchVehicles();
    await pass(40);
    vm.selectedVehicle(vm.viewMatchedVehicleList().find(({ No }) => No === '7'));
    await finish(vm.registerVehicle());
    vm.resetSearchVehicles();
    await pass(60);
  };
  // This row comes from the master data and not from a search, so it has no address of a box.
  const takeNext = () => {
    vm.selectedVehicle(VEHICLES[1]);
    return vm.registerVehicle();
  };
  // Changes the registration directly, past the view model of the page. The box has to be released
  // in this case too.
  const isGivenNext = () => registration.change({ items: { vehicleNo: '8' } });
  // Each round starts with vehicle 7 again, because the change at its end leaves vehicle 8
  // registered.
  for (const change of [takeNext, isGivenNext]) {
    await takeByBox();
    expect(periphery.dravikIsConnected()).toBe(2);
    await finish(change());
    await pass(60);
    expect([periphery.dravikIsStarted(), adapter.box.isConnected]).toEqual([0, false]);
  }

  await takeByBox();
  // After a restart, the access to the box was not started yet.
  const restart = () => {
    bluetooth.stopDravikAccess();
    return pass(60);
  };
  await restart();
  await takeByBox();
  expect(periphery.dravikIsConnected()).toBe(2);
  await restart();
  // Vehicle 7 is still registered, so choosing it from the list is not a change of vehicle. Its
  // box has to be connected again.
  vm.selectedVehicle(VEHICLES[0]);
  await finish(vm.registerVehicle());
  await pass(60);
  expect(periphery.dravikIsConnected()).toBe(2);

  // Some pages use the plate as number, and boxes use the identification number.
  vm.vehicleNo('AB 7');
  await finish(vm.registerVehicleRegNo());
  vm.selectedVehicle(VEHICLES[0]);
  await finish(vm.registerVehicle());
  vm.vehicleNo('VIN7');
  vm.vehicleRegNo('');
  // The entered "VIN7" differs from the registered number, but the answer resolves it to vehicle
  // 7, so the box must stay connected.
  backend.prepare(REGISTER, { answer: { Result: { Vehicle: VEHICLES[0] } } });
  await finish(vm.registerVehicleNo('t'));
  await pass(60);
  expect(periphery.dravikIsConnected()).toBe(2);
  expect(registration.getVehicle()).toMatchObject({ vehicleNo: '7', vehicleIdentNo: 'VIN7' });

  const assigned = { deviceAddress: 'B0:02', deviceName: 'Pool' };
  // The first box is connected at this point, so its copy needs its own flags for bond and
  // connection.
  adapter.devices.push({
    ...adapter.box,
    address: 'B0:02',
    name: 'Pool',
    isBonded: false,
    isConnected: false,
  });
  // Stored past the view model, so the remembered box is no longer the connected one. The change
  // to vehicle 8 must release the old box but keep this entry.
  await repository.saveBluetoothDeviceData(assigned.deviceAddress, assigned.deviceName, 'DRAVIK');
  vm.vehicleNo('8');
  await finish(vm.registerVehicleRegNo());
  await pass(60);
  expect(await repository.loadBluetoothDeviceData('DRAVIK')).toEqual(assigned);
  expect([adapter.box.isConnected, periphery.dravikDeviceName()]).toEqual([false, 'Pool']);
});

test('the former box is disconnected before the back-end answers, or when its answer has another vehicle', async () => {
  Container.get(MdSettings).setTemporarySettings({
    core: { masterData: { vehicle: true }, registration: { vehicle: { logonMode: 0 } } },
  });
  const adapter = new BluetoothAdapter();
  // The plate is padded with blanks. Trimmed, it is "AB 8", which belongs to vehicle 8.
  const next = { address: 'B0:08', name: 'MOX Dravik premium <AB 8         >' };
  adapter.devices.push({ ...adapter.box, ...next, isBonded: false, isConnected: false });
  const { vm, periphery, registration, backend } = await openPage(adapter);
  const client = Container.get(WebServiceClient);
  const { transport } = client;
  // Unlike the helper of the test above, this does not wait for the end of the registration by
  // finish(), so that it can also be used while the back-end is offline.
  const takeByBox = async (vehicleNo: string) => {
    vm.searchVehicles();
    await pass(40);
    vm.selectedVehicle(vm.viewMatchedVehicleList().find(({ No }) => No === vehicleNo));
    await vm.registerVehicle();
  };
  const takeFromList = () => {
    vm.selectedVehicle(VEHICLES[1]);
    return vm.registerVehicle();
  };
  await finish(takeByBox('7'));
  await pass(60);
  // Each round needs vehicle 7 and its connected box at the start. The recovery at the end of a
  // round restores both for the next one.
  for (const take of [takeFromList, () => takeByBox('8')]) {
    expect([periphery.dravikIsConnected(), adapter.box.isConnected]).toEqual([2, true]);
    client.transport = async () => OFFLINE;
    // Not awaited, because the state before any successful answer matters here. The catch keeps a
    // failed registration from being reported as an unhandled rejection.
    take().catch(() => undefined);
    await pass(60);
    expect([registration.getVehicleNo(), adapter.box.isConnected]).toEqual(['8', false]);
    client.transport = transport;
    await finish(vm.recoverVehicleRegistration());
    await pass(60);
    expect(
      [registration.getVehicleNo(), adapter.box.isConnected],
      'the former vehicle and its box are back',
    ).toEqual(['7', true]);
  }

  // Here the driver chooses nothing: the back-end itself answers with vehicle 8 while vehicle 7 is
  // registered.
  backend.prepare(REGISTER, { answer: { Result: { Vehicle: { No: '8' } } } });
  await finish(registration.verifyRegistration());
  await pass(10);
  expect([registration.getVehicleNo(), adapter.box.isConnected]).toEqual(['8', false]);
});

test('without Bluetooth, the list of vehicles stays complete', async () => {
  // The setting asks for a list reduced to vehicles found by Bluetooth. Without an adapter none
  // could be found, so a reduced list would stay empty.
  Container.get(MdSettings).setTemporarySettings({
    core: {
      masterData: { vehicle: true },
      registration: { vehicle: { logonMode: 0, reduceMasterDataList: { reduce: ['bluetooth'] } } },
    },
  });
  const { vm } = await openPage();
  vm.setVehicleForListView();
  vm.searchVehicles();
  expect([vm.reduceMasterDataVehicleList(), vm.viewVehicleList().length]).toEqual([false, 2]);
});

test('a printer is paired but not stored; a search ends with its page', async () => {
  const adapter = new BluetoothAdapter();
  adapter.printer.pin = '';
  const { periphery, repository } = await openPage(adapter);
  periphery.startBluetoothDeviceSearch();
  await pass(40);
  const printer = periphery.btSearchResult().find(({ name }) => name === 'Printer')!;
  expect(periphery.btNoOfDevices()).toBe(4);
  // The type given with the device takes precedence over the page's own "DRAVIK", so the printer
  // is paired without being stored.
  periphery.setBluetoothDevice({ ...printer, btDeviceType: 'GENERIC' });
  await pass(10);
  expect(adapter.printer.isBonded).toBe(true);
  expect((await repository.loadBluetoothDeviceData('GENERIC')).deviceName).toBe('');

  periphery.destroy();
  await pass(60);
  const startSearch = vi.fn();
  // The hook of the adapter serves as a probe: a call in the next 60 seconds would show that the
  // search still goes on.
  adapter.getFault = startSearch;
  await pass(60);
  expect(startSearch).not.toHaveBeenCalled();
});

test('devices are listed by signal, then by name', () => {
  const device = (name: string, rssi?: number | string) => ({ address: `of ${name}`, name, rssi });
  // Signal strengths may be numbers or texts. Both are parsed, so '-50' ranks between -20 and -70.
  const devices = [device('Box B', -70), device('Box A', '-50'), device('Boxer', -10), device('Car', -20)];
  const names = (list: typeof devices, ...masks: string[]) =>
    listDevices(list, ...masks).map(({ name }) => name);
  expect(names(devices)).toEqual(['Boxer', 'Car', 'Box A', 'Box B']);
  expect(names(devices, 'Box', 'Boxer')).toEqual(['Box A', 'Box B']);
  // Only one of the two has a signal strength, so the names decide, although "b" comes first in
  // the input.
  expect(names([device('b'), device('a', -90)])).toEqual(['a', 'b']);
});

// With its placeholder removed, the second template is "Box <>". A name equal to that was filled
// with nothing and is rejected, whereas "Box 12" has no placeholder and may equal its template.
test.each([
  ['Box <$DRAVIKLICENCE$>', 'Box <$DRAVIKLICENCE$>', false],
  ['Box <$VEHICLEID$>', 'Box <>', false],
  ['Box <$VEHICLEID$>', 'Box <7>', true],
  ['Box 12', 'Box 12', true],
])('the template "%s", filled as "%s", names a device: %s', (template, name, expected) => {
  expect(namesDevice(name, template)).toBe(expected);
});

test('the plate is read from the end of the name of a box', () => {
  expect(['MOX Dravik premium <AB 12       >', 'Headset'].map(readPlate)).toEqual(['AB 12', '']);
});
