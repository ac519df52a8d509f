// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { modelWith } from '../testing/modelWith';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test.each([
  ['an upload', 'upload', undefined],
  ['a check', undefined, 'check'],
  ['both', 'upload', 'check'],
])('what waits is sent as far as possible, and a failure is told: %s', async (_, upload, check) => {
  const run = (failure?: string) =>
    vi.fn(async () => {
      if (failure) throw new Error(failure);
    });
  const queue = { run: run(check) };
  const onlineTasks = { run: run(upload) };
  const model = modelWith({ onlineTasks, webserviceQueue: queue });
  await expect(model.triggerTransmission()).rejects.toThrow(check ?? upload);
  expect([queue.run, onlineTasks.run].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('what waits is sent when the device comes online, and from time to time', () => {
  const triggerTransmission = vi.fn(async () => undefined);
  let period = 10;
  const model = modelWith({
    triggerTransmission,
    lastOnlineState: true,
    mdSettings: { getSettings: () => period },
  });
  for (const online of [true, false, false, true, true]) model.onNetworkChange(online);
  expect(triggerTransmission).toHaveBeenCalledTimes(1);

  model._startDataTransmissionTimer();
  vi.advanceTimersByTime(9 * MINUTE);
  model._startDataTransmissionTimer();
  vi.advanceTimersByTime(9 * MINUTE);
  expect(triggerTransmission, 'a change of the settings starts the time anew').toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(11 * MINUTE);
  expect(triggerTransmission).toHaveBeenCalledTimes(3);
  period = 0;
  model._startDataTransmissionTimer();
  vi.advanceTimersByTime(60 * MINUTE);
  expect(triggerTransmission).toHaveBeenCalledTimes(3);
});
