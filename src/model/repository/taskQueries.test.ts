/*
 * Stores the tasks of a tour through the repository and reads them back after a restart. Before
 * each test, a new database gets a registration and the plan of one tour. The tests then change
 * tasks in memory, attach with `act` what the update shall do with them, and write them with
 * `update` or within a processing. `restart` builds a new repository on the same plugin, so that
 * what is compared comes from the database and not from objects in memory.
 */
import { beforeEach, expect, test } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { AddInfo } from '../data/addInfo';
import { GeoPosition } from '../data/geoPosition';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import { Image } from '../data/image';
import { Registration } from '../data/registrationRecord';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Relation } from '../data/task/relation';
import type { Transaction } from '../data/task/transaction';
import { taskLevels } from '../data/taskLevel';
import { makeTourTasks } from '../data/testing/tourTasks';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql } from './sql';
import { startRepository } from './testing/startRepository';

const { SEND_STATE_TO_BE_SENT } = SendState;

let plugin: SQLitePlugin;
/**
 * Replaced by `restart`, so the helpers must read this variable at each call and not keep an older
 * repository.
 */
let repository: Repository;
let registrationId: number;
let set: GroupageSet;

/**
 * Replaces the whole `meta` of a task, so actions from an earlier call do not remain. `activeTask`
 * is the stored task from which a new version takes over data.
 */
const act = (task: Task, actions: Partial<GroupageDataAddRepositoryMeta>, activeTask?: Task) => {
  task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions), activeTask };
};

/**
 * The new id in the last argument gives each update a text of its own.
 */
const update = (tasks: GroupageSet) =>
  repository.updateServerData(tasks, registrationId, `update ${repository.nextAutoId('processing')}`);

async function restart(): Promise<GroupageSet> {
  repository = await startRepository(plugin);
  return repository.loadGroupageData(taskLevels);
}

/**
 * Returns the members of a status without row ids and computed ones. Members that are created when they are first read
 * are included.
 */
function describeStatus(status: object): unknown {
  const members: Record<string, unknown> = {};
  // Unlike `Object.keys`, this loop also visits enumerable members that are inherited, and reading
  // them creates the lazy ones.
  for (const name in status) members[name] = (status as Record<string, unknown>)[name];
  // Leaves out members at any depth, such as `dbTaskId`, whose values differ between memory and
  // storage.
  const text = JSON.stringify(members, (name, value) =>
    /^(db\w*Id|editState\w+)$/.test(name) ? undefined : value,
  );
  // The way through JSON turns dates into texts and drops undefined members, so both sides can be
  // compared by content.
  return JSON.parse(text);
}

beforeEach(async () => {
  plugin = createSqlitePlugin();
  repository = await startRepository(plugin);
  registrationId = await repository.saveRegistration(new Registration());
  set = makeTourTasks([dayTour]);
  // Without these actions, the update would have no instruction to store the new tasks and their
  // statuses.
  set.forEachItem((task) => act(task, { add: true, insertCurrentStatus: true }));
  await update(set);
});

test('the plan of a tour is complete after a restart', async () => {
  const stored = await restart();
  expect(stored.getItemCount()).toBe(set.getItemCount());
  set.forEachItem((task, level) => {
    const found = stored.getIdMap()[level][task.taskRefId] as Task;
    expect(describeStatus(found.target), task.taskRefId).toEqual(describeStatus(task.target));
    // The row ids were also set on the tasks in memory, so later updates can refer to the stored
    // rows.
    expect(found.dbTaskId).toBe(task.dbTaskId);
  });
  const [stop] = stored.tra();
  expect([stop!.etaData?.eta?.format('HH:mm'), stop!.positionNo, stop!.changed]).toEqual([
    dayTour.stops[0]!.arrival,
    1,
    false,
  ]);
});

test('a new version of a stop keeps photos, signature, marks and consignments', async () => {
  const [tour, stop] = [set.pro()[0]!, set.tra()[0]!];
  const processing = repository.nextAutoId('processing');
  // A processing must have begun before statuses can be added under its id.
  await repository.beginProcessing(processing, registrationId, 'work');
  stop.currentStatus = Object.assign(stop.createStatus(moment(), 'ARR'), {
    image: [Object.assign(new Image(), { id: 'photo' })],
    addInfo: Object.assign(new AddInfo(), { refId: 'A', signerName: 'Kim', geoPos: new GeoPosition() }),
    sealList: [{ no: '7' }],
  });
  await repository.addStatusWithinProcessing(set, processing);
  stop.sorted(true);
  await repository.updateTransactionSorted([stop]);

  // The clone gets ids of its own and no row id, so that it is stored as a new task beside the
  // former one.
  const version = Object.assign(stop.clone(), { _id: 'new', taskRefId: 'new', dbTaskId: 0 });
  // Clears the mark that was cloned. If it is true after the restart, it must have been taken over
  // from the former stop.
  version.sorted(undefined);
  // `stop` is passed as the active task here, which makes it the source of the photo, the
  // signature and the marks.
  act(version, { add: true, insertCurrentStatus: true, remapChilds: true }, stop);
  act(stop, { markDeleted: true, toTime: moment() });
  const news = new GroupageSet();
  for (const task of [tour, stop, version]) news.addItem(task);
  // Removes the actions of the setup, since the tour is already stored and must not be added
  // again.
  act(tour, {});
  news.addRel(new Relation(tour._id, 'new'), 'pro');
  await update(news);

  const stored = (await restart()).getIdMap().tra;
  const { currentStatus, job, pro, sorted } = stored.new as Transaction;
  expect(currentStatus.image.map(({ id }) => id)).toEqual(['photo']);
  expect([currentStatus.addInfo.signerName, currentStatus.sealList]).toEqual(['Kim', [{ no: '7' }]]);
  // The consignments hang on the new version, and the mark of the former one has been taken over.
  expect([job().length, pro().length, sorted()]).toEqual([dayTour.stops[0]!.consignments.length, 1, true]);
  const former = stored[stop.taskRefId]!;
  // The former stop is still stored, but with an end time and without relations to jobs or the
  // tour.
  expect([!!former.toTime, former.job().length, former.pro().length]).toEqual([true, 0, 0]);
});

test('two statuses of a stop are sent in two sets, and tasks from memory can replace stored ones', async () => {
  const [stop, job] = [set.tra()[0]!, set.job()[0]!];
  const processing = repository.nextAutoId('processing');
  await repository.beginProcessing(processing, registrationId, 'work', 'host');
  for (const value of ['ARR', 'DEP']) {
    // Only the status of the stop gets a group flag. The statuses of the job have none, which
    // makes the difference in the result below.
    stop.currentStatus = Object.assign(stop.createStatus(moment(), value), { groupFlags: ['MULTIPLE'] });
    job.currentStatus = job.createStatus(moment(), value);
    await repository.addStatusWithinProcessing(set, processing);
    set.resetChanged();
  }
  await repository.endProcessing(processing, null, SEND_STATE_TO_BE_SENT, null, false, false, { gate: 7 });

  // The callback returns a copy from memory for jobs, and null for tasks that are to be read from
  // the database. The changed `pro_refId` shows later which of the two was used.
  const [unsent, ...others] = await repository.loadUnsentGroupageData(
    SEND_STATE_TO_BE_SENT,
    (level, id, row) =>
      level === 'job'
        ? Object.assign(set.getIdMap().job[id]!.clone(), { _id: row, pro_refId: 'memory' })
        : null,
  );
  expect(others).toEqual([]);
  const { processingRefId, hostProcessingRefId, processingProcess, registration, status, tasks } = unsent!;
  expect([processingRefId, hostProcessingRefId, processingProcess]).toEqual(['work', 'host', { gate: 7 }]);
  expect([registration.dbId, tasks.getItemCount()]).toEqual([registrationId, 0]);
  const sent = status.map((found) => [...found.tra(), ...found.job()].map((task) => task as Task));
  // Both flagged statuses of the stop are sent, each in a set of its own. The job appears once, in
  // the first set, with its latest status.
  expect(sent.map((list) => list.map((task) => [task.currentStatus.value, task.pro_refId]))).toEqual([
    [
      ['ARR', set.pro()[0]!.refId],
      ['DEP', 'memory'],
    ],
    [['DEP', set.pro()[0]!.refId]],
  ]);
});

test('an update that fails stores nothing', async () => {
  const count = async () => (await restart()).getItemCount();
  // A tour without stops that could be stored by itself. It must be missing as well once the other
  // task makes the update fail.
  const news = makeTourTasks([{ ...dayTour, id: 'T2', stops: [] }]);
  const [tour] = news.pro();
  act(tour!, { add: true, insertCurrentStatus: true });
  const stranger = new GroupageSet();
  stranger.addItem(tour!);
  const unknown = Object.assign(set.tra()[0]!.clone(), { _id: 'unknown', taskRefId: 'unknown' });
  // Asks for an update of a task that was never stored, which violates a NOT NULL column.
  act(unknown, { update: true });
  stranger.addItem(unknown);
  await expect(update(stranger)).rejects.toThrow('NOT NULL');
  // The count comes after a restart, so a tour that was stored before the error would be seen.
  expect(await count()).toBe(set.getItemCount());
});

test('deleting all tours keeps data that others need, and no row id is used again', async () => {
  const former = registrationId;
  // The position ties a track to the first registration, which must therefore survive.
  await repository.saveGeoTrackPosition(former, new GeoPosition());
  // Two more registrations follow. The last one becomes the active one, and tour 2 is the one that
  // nothing holds.
  for (const tourNo of ['2', '3'])
    await repository.saveRegistration(Object.assign(new Registration(), { tourNo }));
  const before = repository.nextAutoId('status_uni');
  await repository.deleteGroupageData();
  // The ids go on after the deletion, although the table is empty by then and its highest id would
  // be of no help.
  expect(repository.nextAutoId('status_uni')).toBe(before + 1);
  const counts: Record<string, number> = {};
  for (const table of [
    'pro',
    'task_tra',
    'status_job',
    'rel_job_uni',
    'addr',
    'processing',
    'registration',
  ]) {
    const [row] = await repository.select<{ count: number }>(
      rawSql(`SELECT COUNT(*) AS count FROM ${table}`),
    );
    counts[table] = row!.count;
  }
  // The active registration and the one with a track are left.
  const { registration, ...tours } = counts;
  // Three registrations were saved, and only the one for tour 2 is gone.
  expect(registration).toBe(2);
  expect(Object.values(tours)).toEqual([0, 0, 0, 0, 0, 0]);
});

test('the order of the stops and the marks of the driver are stored', async () => {
  const [first, second] = set.tra();
  const job = set.job()[0]!;
  // The positions are the reverse of the planned ones, so the values of the plan cannot pass for
  // stored ones.
  Object.assign(first!, { positionNo: 2, etaShown: true });
  Object.assign(second!, { positionNo: 1 });
  first!.palletsStorageRoomActive(true);
  job.appointmentShown = true;
  // One status per stop, flagged as not current, so that it is sent but does not replace the
  // status of the stop.
  const statuses = Array.from(set.tra(), (stop) =>
    Object.assign(stop.createStatus(moment(), 'CHO'), { groupFlags: ['NOT_CURRENT'] }),
  );
  const processing = repository.nextAutoId('processing');
  await repository.beginProcessing(processing, registrationId, 'order');
  await repository.saveTargetPositionNo(processing, set, statuses);
  await repository.updateTrasJSON([first!]);
  await repository.updateTransactionPalletsStorageRoom([first!]);
  await repository.updateJobAppointmentShown([job]);
  await repository.endProcessing(processing, null, SEND_STATE_TO_BE_SENT);

  const stored = (await restart()).getIdMap();
  const stop = stored.tra[first!.taskRefId]!;
  expect([stop.positionNo, stored.tra[second!.taskRefId]!.positionNo]).toEqual([2, 1]);
  // The status is still the one from the plan and not `CHO`.
  expect([stop.etaShown, stop.palletsStorageRoomActive(), stop.currentStatus.value]).toEqual([
    true,
    true,
    'ADD',
  ]);
  expect(stored.job[job.taskRefId]!.appointmentShown).toBe(true);
  const [unsent] = await repository.loadUnsentGroupageData(SEND_STATE_TO_BE_SENT, () => null);
  // The first set holds the new status of each stop, so none was left out or put into a second
  // set.
  expect(unsent!.status[0]!.tra().length).toBe(set.tra().length);
});
