// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import { startDay } from './testing/startDay';

test('what the office changes while practice ends is changed in earnest, and on what was registered before', async () => {
  const { model, backend } = await startDay();
  const { officeChanges, registration, tourDeletion } = model;
  officeChanges.start({
    register: (vehicleNo: string) => registration.change({ items: { vehicleNo } }).catch(() => undefined),
  });
  model.setTrainingMode(true);
  await expect.poll(() => model.practice.state).toBe('on');
  await registration.change({ items: { driverNo: 'PRACTICE' } });
  backend.requests.length = 0;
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
  await model.triggerDataTransmission();
  const { driver, vehicle } = await model.repository.loadRegistration();
  expect([driver.driverNo, vehicle.vehicleNo]).toEqual(['7', 'V3']);
  expect(JSON.stringify(backend.requests)).not.toContain('PRACTICE');
});

test('the mode changes whole or not at all, whoever fails when it does', async () => {
  const { model } = await startDay();
  const fail = () => {
    throw new Error('A screen fails');
  };
  model.trainingModeChangedEvent.add(fail);
  onTestFinished(() => model.trainingModeChangedEvent.remove(fail));
  const vehicleNo = model.registration.getVehicleNo();
  for (const isOn of [true, false]) {
    const writing = vi
      .spyOn(model.repository, isOn ? 'beginPractice' : 'endPractice')
      .mockRejectedValueOnce(new Error('The storage is full'));
    model.setTrainingMode(isOn);
    await expect.poll(() => writing.mock.calls.length).toBe(1);
    await expect.poll(() => model.trainingMode.changing).toBeUndefined();
    expect(model.practice.state).toBe(isOn ? 'off' : 'on');
    await model.trainingMode.settle();
    expect(model.practice.state).toBe(isOn ? 'on' : 'off');
    if (isOn) await model.registration.change({ items: { vehicleNo: 'PRACTICE' } });
  }
  expect(model.registration.getVehicleNo()).toBe(vehicleNo);
});
