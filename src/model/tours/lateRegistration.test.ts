// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { startDay } from '../testing/startDay';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';

/**
 * Checks how failed registrations of a vehicle hold back later requests to the back-end, and when
 * they stop doing so. Each test registers `V1`, prepares error answers, and then changes or
 * returns the vehicle. After that it moves the clock and sends again, and compares the recorded
 * requests or the waiting tasks.
 */
const TOURS = 'OrderData/json/GetGroupageServiceForDevice';
const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const MINUTE = 60_000;

beforeEach(() => {
  // With just these two faked, `advanceTimersByTime` moves the clock but fires no timeouts, so the
  // tests start each later attempt themselves.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  return () => vi.useRealTimers();
});

async function startWithLorry() {
  const day = await startDay();
  const { backend, model } = day;
  await model.registration.setVehicleNo('V1', '');
  const count = (name: string) => backend.requests.filter(({ operation }) => operation === name).length;
  // `asked` is a fixed number from this moment, while `count` reads the recorded requests anew at
  // each call.
  return { ...day, count, asked: count(TOURS) };
}

test.each([
  ['a change of the lorry', 'Registration/json/RegisterToDevice', 'V2'],
  ['the return of the lorry', 'Registration/json/UnRegisterToDevice', ''],
])('tours are fetched after %s, even if the back-end first answers it with an error', async (...row) => {
  const [, operation, vehicleNo] = row;
  const { backend, model, update, count, asked } = await startWithLorry();
  backend.prepare(operation, { httpStatus: 500 }, 2);
  await expect(model.registration.setVehicleNo(vehicleNo, '')).rejects.toThrow();
  await expect(update()).rejects.toThrow();
  expect(count(TOURS)).toBe(asked);

  vi.advanceTimersByTime(5 * MINUTE);
  await model.onlineTasks.run();
  // The order matters: the registration has to reach the back-end before the tours are requested.
  expect(backend.requests.slice(-2).map((request) => request.operation)).toEqual([operation, TOURS]);
});

test('a signed check does not wait for registrations that the back-end answers with errors', async () => {
  const { backend, model, count } = await startWithLorry();
  backend.prepare('UnRegisterToDevice', { httpStatus: 500 }, 2);
  backend.prepare(CHECK, { answer: {} });
  await model.registration.setVehicleNo('', '').catch(() => undefined);
  await model.registration.setVehicleNo('V2', '').catch(() => undefined);
  await model.webserviceQueue.enqueue(new SetVehicleCheckResultTask({ params: { Reqdata: {} } }));
  const countWaiting = async () => (await model.repository.loadNextWebserviceTasks(9)).length;
  await model.triggerDataTransmission();
  // The check has gone out, while the return of `V1` and the registration of `V2` are still
  // stored.
  expect([count(CHECK), await countWaiting()]).toEqual([1, 2]);
  vi.advanceTimersByTime(5 * MINUTE);
  await model.triggerDataTransmission();
  expect(await countWaiting()).toBe(0);
});

test('after half an hour, tours do not wait for registrations that a gateway blocks', async () => {
  const { backend, model, update, count, asked } = await startWithLorry();
  // The registration never succeeds here, so the tours can arrive only if they stop waiting for
  // it.
  backend.prepare('RegisterToDevice', { httpStatus: 403 }, Number.POSITIVE_INFINITY);
  for (const no of ['V2', 'V3']) await model.registration.setVehicleNo(no, '').catch(() => undefined);
  await expect(update()).rejects.toThrow();
  vi.advanceTimersByTime(31 * MINUTE);
  await update();
  expect(count(TOURS)).toBe(asked + 1);
});
