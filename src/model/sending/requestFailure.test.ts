import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import type { PreparedAnswer } from '../../../backend/services';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { Repository } from '../repository/repository';
import { startRepository } from '../repository/testing/startRepository';
import { api } from '../webservice/api';
import { WebServiceClient } from '../webservice/client';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { startQueue } from '../webservice/testing/startQueue';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { OnlineTasks } from './onlineTasks';

const ACTIVITY = 'Activities/json/SetActivityStatus';
const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const HEARTBEAT = 'Auth/json/Heartbeat';
const MINUTE = 60_000;
const ALWAYS = Number.POSITIVE_INFINITY;

/** What one request can hear while the others are served. */
const ofOne: PreparedAnswer[] = [
  ...[400, 404, 405, 409, 413, 418, 422, 500, 501].map((httpStatus) => ({ httpStatus })),
  { page: '<html>Please log in</html>' },
  { page: '' },
  { page: '{"Result":1}' },
  { page: '{"ResponseData":{"StatusMsg":"OK"}}' },
  { httpStatus: 500, page: '{"ResponseData":{"StatusName":"OK"}}' },
  { statusName: 'InvalidData' },
  { statusName: 'UniqueRequestInProgress' },
];
const ofAll: PreparedAnswer[] = [
  ...[401, 403, 408, 429, 502, 503, 504].map((httpStatus) => ({ httpStatus })),
  { lost: 'closed' },
];

let backend: Backend;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  backend = await startTestBackend({ [CHECK]: () => ({}) });
});
afterEach(() => {
  vi.useRealTimers();
});
const count = (name: string) => backend.requests.filter(({ operation }) => operation === name).length;

/** Half an hour in which the driver's app asks for a run every five minutes. */
async function sendBehind(answer: PreparedAnswer) {
  const run = await startQueue();
  backend.prepare(ACTIVITY, answer, ALWAYS);
  await run.repository.saveWebserviceTask('setActivityStatus', { params: { Reqdata: { Activities: [] } } });
  const check = new SetVehicleCheckResultTask({ params: { Reqdata: {} } });
  await run.repository.saveWebserviceTask(check.type, check.parameters);
  for (let minutes = 0; minutes <= 30; minutes += 5) {
    await run.queue.run().catch(() => undefined);
    vi.advanceTimersByTime(5 * MINUTE);
  }
  return { handedOver: run.model.handedOver.length, waiting: (await run.waiting()).length };
}

test.each(ofOne)(
  'the check behind a request that hears %o arrives, and that request is kept',
  async (answer) => {
    expect(await sendBehind(answer)).toEqual({ handedOver: 1, waiting: 0 });
    expect([count(CHECK), count(HEARTBEAT)]).toEqual([1, 4]);
  },
);

test.each(ofOne)('nothing is given up while everybody hears %o', async (answer) => {
  backend.prepare(HEARTBEAT, answer, ALWAYS);
  expect(await sendBehind(answer)).toEqual({ handedOver: 0, waiting: 2 });
});

test.each(ofAll)('nobody is to blame for %o', async (answer) => {
  expect(await sendBehind(answer)).toEqual({ handedOver: 0, waiting: 2 });
  expect(count(HEARTBEAT)).toBe(0);
});

test.each(ofAll)('what alone hears %o holds up nobody after half an hour, and stays', async (answer) => {
  const plugin = createSqlitePlugin();
  backend.prepare(ACTIVITY, answer, 10);
  const { repository } = await startQueue(plugin);
  await repository.saveWebserviceTask('setActivityStatus', { params: { Reqdata: { Activities: [] } } });
  const check = new SetVehicleCheckResultTask({ params: { Reqdata: {} } });
  await repository.saveWebserviceTask(check.type, check.parameters);
  const checks: number[] = [];
  for (let minutes = 0; minutes <= 50; minutes += 5) {
    // The driver uses the app for a moment only. Once the back-end is out of reach for all.
    const { queue } = await startQueue(plugin);
    if (minutes === 35) backend.prepare(HEARTBEAT, { httpStatus: 502 });
    const result = queue.run().then(
      () => 'done',
      () => 'failed',
    );
    expect([minutes, await result]).toEqual([minutes, minutes < 40 ? 'failed' : 'done']);
    checks.push(count(CHECK));
    vi.advanceTimersByTime(5 * MINUTE);
  }
  expect(checks).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1]);
  const run = await startQueue(plugin);
  expect([await run.waiting(), await run.repository.loadAllWebserviceData()]).toEqual([[], {}]);
  const ids = backend.requests
    .filter(({ operation }) => operation === ACTIVITY)
    .map(({ parameters }) => parameters.RequestBasisData.UniqueRequestId);
  expect([ids.length, new Set(ids).size]).toEqual([11, 1]);
});

test('a fetch that fails holds up the next one only when that would fail as well', async () => {
  const repository = await startRepository();
  Container.provide(Repository, () => repository);
  const client = Container.get(WebServiceClient);
  const attempt = ({ name }: { name: 'SetActivityStatus' | 'Heartbeat' }) =>
    client.request(name === 'Heartbeat' ? api.Auth.Heartbeat : api.Activities.SetActivityStatus);
  const arrived = async (answer: PreparedAnswer) => {
    backend.requests.length = 0;
    const tasks = new OnlineTasks();
    tasks.lastOnlineState = true;
    tasks.setRules({ 3: { attempt }, 4: { attempt } });
    await tasks.set(3, true, { name: 'SetActivityStatus' });
    await tasks.set(4, true, { name: 'Heartbeat' });
    backend.prepare(ACTIVITY, answer);
    await expect(tasks.run()).rejects.toThrow();
    expect(count(ACTIVITY)).toBe(1);
    return count(HEARTBEAT);
  };
  for (const answer of ofOne) expect([answer, await arrived(answer)]).toEqual([answer, 1]);
  for (const answer of ofAll) expect([answer, await arrived(answer)]).toEqual([answer, 0]);
});
