// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebServiceError } from '../core/errors';
import { startDay } from './testing/startDay';
import { api } from './webservice/api';

// Covers changes that arrive on either side of the deletion of the practised tours, while training
// mode is being left.
test('changes that the office makes while practice ends are applied to the real registration', async () => {
  const { model, backend } = await startDay();
  const { officeChanges, registration, tourDeletion } = model;
  officeChanges.start({
    // 'register' is the name under which the changes are noted below. A rejected change is
    // swallowed, so that it does not fail the test by itself.
    register: (vehicleNo: string) => registration.change({ items: { vehicleNo } }).catch(() => undefined),
  });
  model.setTrainingMode(true);
  await expect.poll(() => model.trainingState.state).toBe('on');
  await registration.change({ items: { driverNo: 'PRACTICE' } });
  // Empties the array in place, so that the last check covers only requests made from here on.
  backend.requests.length = 0;
  // Bound before the spy is installed; the mock would otherwise call itself without end.
  const deletePractised = tourDeletion.deletePractisedTours.bind(tourDeletion);
  const deleting = vi.spyOn(tourDeletion, 'deletePractisedTours').mockImplementation(async () => {
    officeChanges.note('register', 'V2');
    await deletePractised();
    officeChanges.note('register', 'V3');
  });
  onTestFinished(() => deleting.mockRestore());
  model.setTrainingMode(false);
  await expect.poll(() => registration.getVehicleNo()).toBe('V3');
  await expect.poll(() => officeChanges.isAnyLeft()).toBe(false);
  // Sends what is still waiting, so that the check of the requests does not pass merely because
  // nothing was sent yet.
  await model.triggerDataTransmission();
  // Reads the stored registration, since the one in memory could be right while the storage still
  // holds the practised driver.
  const { driver, vehicle } = await model.repository.loadRegistration();
  expect([driver.driverNo, vehicle.vehicleNo]).toEqual(['7', 'V3']);
  expect(JSON.stringify(backend.requests)).not.toContain('PRACTICE');
});

// Each direction fails once in the storage and must then leave the old state in place until a
// second attempt succeeds.
test('training mode changes completely or not at all, even if a listener or the storage fails', async () => {
  const { model } = await startDay();
  const fail = () => {
    throw new Error('A screen fails');
  };
  model.trainingModeChangedEvent.add(fail);
  onTestFinished(() => model.trainingModeChangedEvent.remove(fail));
  const vehicleNo = model.registration.getVehicleNo();
  for (const isOn of [true, false]) {
    // Only the first write is rejected; later calls reach the real method.
    const writing = vi
      .spyOn(model.repository, isOn ? 'backUpRealData' : 'restoreRealData')
      .mockRejectedValueOnce(new Error('The storage is full'));
    model.setTrainingMode(isOn);
    await expect.poll(() => writing.mock.calls.length).toBe(1);
    // Waits until the failed attempt is over, as the state is only meaningful then.
    await expect.poll(() => model.trainingMode.changing).toBeUndefined();
    expect(model.trainingState.state).toBe(isOn ? 'off' : 'on');
    // Completes the change without another call of `setTrainingMode`.
    await model.trainingMode.settle();
    expect(model.trainingState.state).toBe(isOn ? 'on' : 'off');
    // Gives the second round something to undo, so that the last check can tell whether the real
    // vehicle was restored.
    if (isOn) await model.registration.change({ items: { vehicleNo: 'PRACTICE' } });
  }
  expect(model.registration.getVehicleNo()).toBe(vehicleNo);
});

test('a vehicle that was registered without reception before practice is sent to the back-end after it', async () => {
  const { model, backend } = await startDay();
  const { registration } = model;
  // The promise's executor runs at once and replaces this placeholder, so the later call of `fail`
  // rejects the pending request.
  let fail = (_error: unknown) => undefined as unknown;
  const asked = vi
    .spyOn(model.webService.client, 'request')
    .mockReturnValueOnce(new Promise((_, reject) => (fail = reject)));
  onTestFinished(() => asked.mockRestore());
  const changing = registration.setVehicleNo('V9', 'R9', '', '', 'm', false, false, true);
  const registering = registration.resendIfFailed(changing).catch(() => undefined);
  // The request must be on its way before practice starts; its timeout then arrives during
  // practice.
  await expect.poll(() => asked.mock.calls.length).toBe(1);
  model.setTrainingMode(true);
  await expect.poll(() => model.trainingState.state).toBe('on');
  fail(WebServiceError.createAjaxError(api.Registration.RegisterToDevice, {}, { type: 'timeout' }));
  await registering;
  model.setTrainingMode(false);
  await expect.poll(() => model.trainingState.state).toBe('off');
  await expect.poll(() => model.groupageCache._data.transaction().length).toBe(5);
  const { Vehicle } = backend.state.devices.registrationOf(model.device.getUniqueDeviceId())!;
  // Checks both sides: the device has kept V9, and the back-end has received it despite the
  // timeout.
  expect([registration.getVehicleNo(), (Vehicle as { No: string }).No]).toEqual(['V9', 'V9']);
});

test('a late answer does not bring back a practised registration', async () => {
  const { model } = await startDay();
  const { registration } = model;
  model.setTrainingMode(true);
  await expect.poll(() => model.trainingState.state).toBe('on');
  let answer = (_value?: unknown) => undefined as unknown;
  // A request is on its way through a network that does not answer.
  const silent = vi
    .spyOn(model.webserviceQueue as never as { sendAll(): Promise<unknown> }, 'sendAll')
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  onTestFinished(() => silent.mockRestore());
  const running = model.webserviceQueue.run().catch(() => undefined);
  // Not awaited yet, because these may depend on the transmission that is held back.
  const practising = [
    registration.setVehicleNo('PRACTICE', 'P1', '', '', 'm').catch(() => undefined),
    registration.verifyRegistration().catch(() => undefined),
  ];
  // Makes sure that the practised vehicle has been stored before practice ends; otherwise, there
  // would be nothing to bring back.
  await expect
    .poll(async () => (await model.repository.loadRegistration()).vehicle.vehicleNo)
    .toBe('PRACTICE');
  model.setTrainingMode(false);
  await expect.poll(() => model.trainingState.state).toBe('off');
  const registering = registration.setVehicleNo('V8', 'R8', '', '', 'm');
  // The held-back answer arrives only now, after practice has ended and a new registration has
  // begun.
  answer({ isNeededBy: () => false });
  // Everything that could still overwrite the registration has to end before the checks.
  await Promise.all([running, ...practising, registering]);
  expect(registration.getVehicleNo()).toBe('V8');
  expect(registration.getDriverName()).not.toContain('Muster');
});
