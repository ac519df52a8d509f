// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { modelWith } from '../testing/modelWith';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test.each([
  ['an upload', 'upload', undefined, undefined],
  ['a check', undefined, 'check', undefined],
  ['an upload and a check', 'upload', 'check', undefined],
  ['work on a tour', undefined, undefined, 'work'],
])('a failure of %s is reported, but does not block the rest', async (_, upload, check, work) => {
  const run = (failure?: string) =>
    vi.fn(async () => {
      if (failure) throw new Error(failure);
    });
  const queue = { run: run(check) };
  const onlineTasks = { run: run(upload) };
  const model = modelWith({ onlineTasks, webserviceQueue: queue, workTransmission: { enqueue: run(work) } });
  await expect(model.triggerTransmission()).rejects.toThrow(check ?? upload ?? work);
  expect([queue.run, onlineTasks.run].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('waiting data are sent when the device comes online, and at regular intervals', () => {
  const triggerTransmission = vi.fn(async () => undefined);
  let period = 10;
  const model = modelWith({
    triggerTransmission,
    lastOnlineState: true,
    mdSettings: { getSettings: () => period, addListener: () => undefined },
  });
  const runs = [true, false, false, true, true].map((online) => {
    model.onNetworkChange(online);
    return triggerTransmission.mock.calls.length;
  });
  expect(runs).toEqual([0, 0, 0, 1, 1]);

  model.transmission.startDataTransmissionTimer();
  vi.advanceTimersByTime(9 * MINUTE);
  model.transmission.startDataTransmissionTimer();
  vi.advanceTimersByTime(9 * MINUTE);
  expect(triggerTransmission, 'a change of the settings restarts the period').toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(11 * MINUTE);
  expect(triggerTransmission).toHaveBeenCalledTimes(3);
  period = 0;
  model.transmission.startDataTransmissionTimer();
  vi.advanceTimersByTime(60 * MINUTE);
  expect(triggerTransmission).toHaveBeenCalledTimes(3);
});

test('a change during a request is fetched by another one, which is repeated until it succeeds', async () => {
  const stored = new Set<number>();
  const repository = {
    saveOnlineTask: async () => stored.add(1) && 1,
    deleteOnlineTaskById: async (id: number) => stored.delete(id),
  };
  const asked = vi.fn();
  const attempt = async () => {
    asked();
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (asked.mock.calls.length === 2) throw new Error('no network');
  };
  const category = OnlineTaskCategory.CATEGORY_DRIVER_LICENSE;
  const { onlineTasks } = modelWith({ repository, lastOnlineState: true });
  onlineTasks.setRules({ [category]: { attempt } });
  const ask = () => onlineTasks.tryUntilDone(category, {}, attempt, { hasNewData: true });

  const first = ask();
  await vi.advanceTimersByTimeAsync(50);
  const answers = Promise.allSettled([first, ask()]);
  await vi.advanceTimersByTimeAsync(150);
  expect((await answers).map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  expect(stored.size).toBe(1);

  const run = onlineTasks.run();
  await vi.advanceTimersByTimeAsync(50);
  const later = ask();
  await vi.advanceTimersByTimeAsync(50);
  expect(stored.size, 'the answer of the run does not include the change').toBe(1);
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all([run, later]);
  expect(stored.size).toBe(0);
  expect(asked).toHaveBeenCalledTimes(4);
});
