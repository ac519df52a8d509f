import { expect, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { dayTour } from '../../../backend/tours';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { Reporting } from '../../device/reporting';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { makeSet } from '../data/groupage/testing/makeSet';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Relation } from '../data/task/relation';
import { taskLevels } from '../data/taskLevel';
import { SendState } from '../repository/sendState';
import { sql } from '../repository/sql';
import { KillableRun } from '../repository/testing/killableRun';
import { startDevice } from '../testing/startDevice';
import { storeTours } from '../testing/storeTours';
import { startTestBackend } from '../webservice/testing/startTestBackend';

type Run = Awaited<ReturnType<typeof start>>;

async function start(plugin: SQLitePlugin) {
  const transmitGeoTrack = vi.fn(async () => undefined);
  const run = await startDevice(plugin);
  run.model.workTransmission.workQueuedEvent.add(transmitGeoTrack);
  return { ...run, transmitGeoTrack };
}

/** Adds a consignment to the second stop, as the driver does. */
async function addConsignment({ cache, repository }: Run, registrationId: number, processingId: number) {
  const set = makeSet(['J9-U9'], cache.getData(['tra'], 'tra', { taskRefId: 'T4711-2' }));
  set.addRelTraJob(new Relation('T4711-2', 'J9'));
  set.forEachItem((task) => {
    if (task.dbInserted) return;
    task.target = Object.assign(task.createStatus(moment(), 'REG'), {
      refIdLabel: task.taskRefId,
      groupFlags: ['INTERNAL', 'NOT_CURRENT', 'MULTIPLE'],
    }) as never;
    const actions = { add: true, insertCurrentStatus: true, targetProcessing: processingId };
    task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
  });
  await repository.updateServerData(set, registrationId, `new ${processingId}`);
  cache.updateData(set);
}

/** Stores a processing that the driver has ended. */
async function work(
  run: Run,
  registrationId: number,
  options: object | null,
  value: string,
  ...ids: string[]
) {
  const { cache, repository } = run;
  const processingId = repository.nextAutoId('processing');
  await repository.beginProcessing(processingId, registrationId, `P${processingId}`);
  if (ids.includes('J9')) await addConsignment(run, registrationId, processingId);
  const set = cache.getData(taskLevels);
  set.forEachItem((task) => {
    if (ids.includes(task.taskRefId)) task.currentStatus = task.createStatus(moment(), value, 1090) as never;
  });
  await repository.addStatusWithinProcessing(set, processingId);
  cache.cloneChanges(set.getChangedIdMap(true));
  await repository.endProcessing(
    processingId,
    null,
    SendState.SEND_STATE_TO_BE_SENT,
    null,
    false,
    false,
    options,
  );
}

async function startWithTour(plugin = createSqlitePlugin()) {
  const run = await start(plugin);
  const registrationId = await storeTours(run.repository, run.cache, run.record, [dayTour]);
  return { run, registrationId };
}

/** Returns the storage of a device on which the driver has worked without a network. */
async function workOffline(): Promise<SQLitePlugin> {
  const plugin = createSqlitePlugin();
  const { run, registrationId } = await startWithTour(plugin);
  await work(run, registrationId, null, 'ATCL', 'T4711-1');
  await work(run, registrationId, null, 'C50', 'T4711-1-1', 'T4711-1-2');
  await work(run, registrationId, null, 'C50', 'J9', 'U9');
  await work(run, registrationId, null, 'S27', 'T4711-1-1');
  return plugin;
}

const evening = [
  ...['T4711-1 ATCL', 'T4711-1-1 C50', 'T4711-1-2 C50', 'ADDED-J9 C50', 'ADDED-U9 C50'],
  'T4711-1-1 S27',
];
const look = ({ state }: Backend) => state.reports.statuses.map(({ id, value }) => `${id} ${value}`);

test('work on tours arrives in order, as one request if it is small enough, and the track follows', async () => {
  const backend = await startTestBackend();
  const run = await start(await workOffline());
  await run.model.triggerDataTransmission();
  expect(look(backend)).toEqual(evening);
  expect(backend.requests).toHaveLength(1);
  await run.model.triggerDataTransmission();
  expect(backend.requests).toHaveLength(1);
  expect(run.transmitGeoTrack).toHaveBeenCalledTimes(1);
});

test('work on tours arrives once, at whatever database call the app is killed while it is sent', async () => {
  for (let callsToLive = 1; ; callsToLive++) {
    const backend = await startTestBackend();
    const plugin = await workOffline();
    const killable = new KillableRun(plugin);
    const transmit = async (device: SQLitePlugin) => (await start(device)).model.triggerDataTransmission();
    const survived = await killable.survives(callsToLive, () => transmit(killable.plugin));
    await transmit(plugin);
    expect([callsToLive, look(backend)]).toEqual([callsToLive, evening]);
    await backend.close();
    if (survived) break;
  }
});

test('work that cannot be converted to a request is logged once, stays stored and blocks nothing', async () => {
  const backend = await startTestBackend();
  const plugin = createSqlitePlugin();
  const { run, registrationId } = await startWithTour(plugin);
  const report = vi.spyOn(Container.get(Reporting), 'report');
  const countReports = () =>
    report.mock.calls.splice(0).filter((call) => call[4] === 'A processing cannot be sent').length;
  await work(run, registrationId, null, 'C50', 'T4711-1-1');
  run.cache._data.getIdMap().job['T4711-1-1'].currentStatus.customerRefList = [null as never];
  await run.repository.write(
    sql`UPDATE status_job SET json_obj = ${'{"customerRefList":[null]}'} WHERE value = ${'C50'}`,
  );
  await work(run, registrationId, null, 'C50', 'T4711-1-2');
  await run.model.triggerDataTransmission();
  await work(run, registrationId, null, 'ATCL', 'T4711-2');
  await run.model.triggerDataTransmission();
  expect([look(backend), countReports()]).toEqual([['T4711-1-2 C50', 'T4711-2 ATCL'], 1]);

  const next = await start(plugin);
  await next.model.triggerDataTransmission();
  expect(countReports()).toBe(1);
  const waiting = await next.repository.getProcessingsBySendState(SendState.SEND_STATE_TO_BE_SENT);
  expect(waiting).toHaveLength(1);
});

test('a partner gets new tasks before their statuses', async () => {
  const backend = await startTestBackend();
  const { run, registrationId } = await startWithTour();
  await work(run, registrationId, { interface: 'DirectHostInterface' }, 'C50', 'J9');
  await run.model.triggerDataTransmission();
  expect(backend.requests.map(({ operation }) => operation)).toEqual([
    'OrderData/json/AddGroupageService',
    'GroupageServiceDirectHost/json/SetGroupageServiceStatusList',
  ]);
  expect(look(backend)).toEqual(['ADDED-J9 C50']);
});
