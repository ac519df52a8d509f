// @vitest-environment jsdom
/** Registrations by the office during a check take effect after it, even if the app is killed. */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startBackendAndDevice } from '../viewmodel/testing/startBackendAndDevice';

const PUSHES: [event: string, data: object][] = [
  ['modifyRegistration', { VehicleNo: 'V8' }],
  ['modifyRegistration', { VehicleNo: 'V9', DriverNo: '9' }],
  ['vehicleCoupled', { VehicleNo1: 'V9', VehicleNo2: 'T9' }],
  ['renewRegistration', {}],
  ['userUnregistered', { UserName: 'eva', DateTime: '2101-01-01T00:00:00Z' }],
];

async function startDevice() {
  const { backend, startApp: start } = await startBackendAndDevice();
  const startApp = async () => {
    const app = await start();
    const { followPushes } = await import('./pushActions');
    const { Channel } = await import('./controlChannelLogic');
    const { Container } = await import('../core/dependencyInjection');
    const { registration, officeChanges, openCheck } = app.model;
    return {
      ...app,
      openCheck,
      officeChanges,
      /** Begins to carry out pushes, as the app does after its first page. */
      follow: () => followPushes({}),
      push: () => PUSHES.forEach((push) => void Container.get(Channel).event.dispatch(...push)),
      look: () => [
        registration.getVehicleNo(),
        registration.getDriverId(),
        registration.getTrailerNo(),
        registration.getUserName(),
      ],
    };
  };
  const app = await startApp();
  const items = { deviceId: '1', vehicleNo: 'V1', driverNo: '7' };
  await app.model.registration.change({ items });
  await app.model.registration.setUser('eva');
  app.openModule('menu');
  app.follow();
  return { app, startApp, backend };
}

const BEFORE = ['V1', '7', '', 'eva'];
const AFTER = ['V9', '9', 'T9', ''];

test('changes by the office during a check take effect once after it, wherever the app is killed', async () => {
  const outcomes = new Set<string>();
  for (let callsToLive = 0, survived = false; !survived; callsToLive++) {
    const { app, startApp, backend } = await startDevice();
    const { module } = app.openModule('vehicleCheck');
    app.push();
    await expect.poll(() => app.model.repository.loadPersistantData('officeChanges')).toContain('eva');
    expect(app.look()).toEqual(BEFORE);
    survived = await app.run.survives(callsToLive, () => {
      app.openCheck.end(module);
      return app.officeChanges.carryOut();
    });
    app.run.survives(0, async () => undefined);

    const next = await startApp();
    outcomes.add(next.look().join());
    next.openModule('menu');
    next.follow();
    await next.officeChanges.carryOut();
    await next.model.webserviceQueue.run();
    expect([callsToLive, ...next.look()]).toEqual([callsToLive, ...AFTER]);
    expect(next.officeChanges.isAnyLeft()).toBe(false);
    const getReported = () => {
      const reported = backend.requests.filter(({ operation }) => operation.endsWith('/RegisterToDevice'));
      return reported.at(-1)!.parameters.Reqdata;
    };
    await expect.poll(getReported).toMatchObject({ Vehicle: { No: 'V9' }, Driver: { No: '9' } });
  }
  expect([...outcomes]).toContain(BEFORE.join());
  expect([...outcomes].at(-1)).toBe(AFTER.join());
});

test('a check that nobody works on begins again for another driver or vehicle, but not for other changes', async () => {
  const { app } = await startDevice();
  app.openModule('vehicleCheck');
  // The check begins again by itself, so the driver has not seen it yet.
  app.openCheck.restart();
  const getCheck = () => app.model.getModulesForWorkflow('vehicleCheck').at(-1);
  const pushes: [event: string, data: object, beginsAnew: boolean][] = [
    ['renewRegistration', {}, false],
    ['modifyRegistration', { TourNo: '5', VehicleNo: 'V1', DriverNo: '7' }, false],
    ['modifyRegistration', { DriverNo: '8' }, true],
    ['modifyRegistration', { VehicleNo: 'A-AA 1', VehicleRegNo: 'A-AA 1' }, true],
    ['modifyRegistration', { VehicleNo: '4711', VehicleRegNo: 'A-AA 1' }, false],
    ['modifyRegistration', { VehicleNo: 'V2' }, true],
    ['vehicleCoupled', { VehicleNo1: 'V3', VehicleNo2: 'T3' }, false],
    ['vehicleCoupled', { VehicleNo1: 'V2', VehicleNo2: 'T2' }, true],
    ['coupleStateChanged', { VehicleNo1: 'V2', VehicleNo2: 'T4' }, true],
    ['vehicleDecoupled', { VehicleNo1: 'V2', VehicleNo2: 'T4' }, true],
    ['userUnregistered', { UserName: 'eva', DateTime: '2101-01-01T00:00:00Z' }, true],
  ];
  for (const [event, data, beginsAnew] of pushes) {
    const check = getCheck();
    await app.officeChanges.note(event, data);
    expect([event, data, getCheck() !== check]).toEqual([event, data, beginsAnew]);
  }
});

test('a vehicle from the answer to a renewal only waits if the driver is working on a check', async () => {
  const { app, backend } = await startDevice();
  const { officeChanges, openCheck, model } = app;
  const getCheck = () => model.getModulesForWorkflow('vehicleCheck').at(-1)!;
  const answer = (No: string, times = 1) =>
    backend.prepare('Registration/json/RegisterToDevice', { answer: { Result: { Vehicle: { No } } } }, times);
  app.openModule('vehicleCheck');
  openCheck.restart();
  const check = getCheck();
  answer('V2');
  await officeChanges.note('renewRegistration', {});
  await expect.poll(getCheck).not.toBe(check);
  expect(model.registration.getVehicleNo()).toBe('V2');

  const next = getCheck();
  answer('V3', 2);
  await officeChanges.note('renewRegistration', {});
  document.body.dispatchEvent(new Event('mousedown'));
  await expect.poll(() => officeChanges.isAnyLeft()).toBe(true);
  expect([getCheck(), model.registration.getVehicleNo()]).toEqual([next, 'V2']);
  openCheck.end(next);
  await expect.poll(() => model.registration.getVehicleNo()).toBe('V3');
});

test('a driver who logs in in the morning keeps a check that was opened before the answer', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const { app, backend } = await startDevice();
  const touch = () => document.body.dispatchEvent(new Event('mousedown'));
  touch();
  vi.advanceTimersByTime(9 * 60 * 60_000);
  touch();
  backend.prepare('Registration/json/RegisterToDevice', { answer: { Result: { Driver: { No: '8' } } } });
  const loggingIn = app.model.registration.setUser('max');
  const { module } = app.openModule('vehicleCheck');
  await loggingIn;
  expect(app.model.registration.getDriverId()).toBe('8');
  expect(app.model.getModulesForWorkflow('vehicleCheck')).toEqual([module]);
});
