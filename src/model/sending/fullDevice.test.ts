/**
 * The storage of a device fills up and gets free again at random. Every check that the device could store arrives at
 * the back-end exactly once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PrivateDisk, SECTOR } from '../../../platform/testing/privateDisk';
import { Container } from '../../core/dependencyInjection';
import { createRandom, listSeeds } from '../../core/testing/random';
import { File } from '../../device/file';
import { WebServiceClient } from '../webservice/client';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { sendFromNode } from '../webservice/testing/sendFromNode';
import { startQueue } from '../webservice/testing/startQueue';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import type { HttpAnswer } from '../webservice/transport';

const nobodyAnswers: HttpAnswer = {
  outcome: 'error',
  readyState: 4,
  status: 0,
  statusText: '',
  response: '',
};
/**
 * With this many free bytes, a small change must succeed. It needs room for its pages in the database, and for some of
 * the log.
 */
const LITTLE = 64 * 1024;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  return () => vi.useRealTimers();
});

async function start(disk: PrivateDisk) {
  // Stops the timers of the last page, because closing a page ends them.
  vi.clearAllTimers();
  const { sqlite, file, reporting } = await disk.openPage();
  await Container.get(File).initialize(file);
  return { ...(await startQueue(sqlite!)), reporting: reporting! };
}

test.each(listSeeds(12))(
  'every stored check arrives once on a device that gets full: random day %i',
  async (seed) => {
    const random = createRandom(seed);
    const upTo = (most: number) => Math.floor(random() * most);
    const accepted: string[] = [];
    await startTestBackend({
      'VehicleCheck/json/SetVehicleCheckResultList': ({ parameters }) => {
        accepted.push(parameters.Reqdata.Plate);
        return {};
      },
    });
    const client = Container.get(WebServiceClient);
    const disk = new PrivateDisk();
    let app = await start(disk);
    const stored: string[] = [];
    let checks = 0;

    /** Stores a text of this length. Returns whether the device had room for it. */
    const enter = (length: number) =>
      app.repository.savePersistantData(`entry ${upTo(20)}`, 'x'.repeat(length)).then(
        () => true,
        () => false,
      );
    const check = async (length: number) => {
      const Plate = `${++checks}`;
      const task = new SetVehicleCheckResultTask({
        params: { Reqdata: { Plate, photo: 'x'.repeat(length) } },
      });
      await app.queue.enqueue(task).then(
        () => stored.push(Plate),
        () => undefined,
      );
    };
    const steps = [
      ...[2000, 2000, 20_000].map((most) => () => enter(upTo(most))),
      ...[2000, 2000, 400_000].map((most) => () => check(upTo(most))),
      () => app.queue.run().catch(() => undefined),
      () =>
        app.reporting.insertReports([{ timestamp: 1, text: 'x'.repeat(upTo(3000)) }]).catch(() => undefined),
      // The database has nothing to do for a second.
      () => vi.advanceTimersByTimeAsync(1100),
      async () => {
        app = await start(disk);
      },
      () => {
        client.transport = random() < 0.5 ? sendFromNode : async () => nobodyAnswers;
      },
      // Other apps fill the storage, or leave some room.
      () => {
        disk.size = disk.used + (random() < 0.5 ? 0 : upTo(300_000));
      },
      () => {
        disk.size += upTo(60_000);
      },
    ];
    for (let step = 0; step < 60; step++) await steps[upTo(steps.length)]!();

    client.transport = sendFromNode;
    const full = disk.used;
    disk.size = full;
    for (let isDone = false; !isDone; disk.size += SECTOR) {
      expect(disk.size - full, 'room that is not enough').toBeLessThan(LITTLE);
      await app.queue.run();
      isDone = (await app.waiting()).length === 0 && (await enter(100));
    }
    expect(accepted).toEqual(stored);
  },
  300_000,
);
