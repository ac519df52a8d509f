/*
 * Tests the life of processings against a SQLite database: work is begun, gets statuses, and is
 * then ended, aborted, paused, continued or deleted. The tests set statuses on the tasks of the
 * shared `set`, and `report` writes them within a processing. `statusesOf` then shows which rows a
 * processing holds, while `loadCurrent` shows which status each task has after a restart. The
 * shared variables are renewed before each test, so every test starts with the same tasks, each
 * with the current status ACP.
 */
import { beforeEach, expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { moment } from '../../core/date';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { AddInfo } from '../data/addInfo';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import { makeSet } from '../data/groupage/testing/makeSet';
import { Image } from '../data/image';
import { ReasonCode } from '../data/reasonCode';
import { Registration } from '../data/registrationRecord';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Transaction } from '../data/task/transaction';
import { taskLevels } from '../data/taskLevel';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql, sql } from './sql';
import { startRepository } from './testing/startRepository';

const { SEND_STATE_PAUSED, SEND_STATE_PRELIMINARY, SEND_STATE_TO_BE_SENT } = SendState;

let plugin: SQLitePlugin;
/**
 * `loadCurrent` replaces this repository in the middle of a test. The helpers read the variable at
 * each call, so a test can go on with the new one.
 */
let repository: Repository;
let registrationId: number;
/** The tasks that the driver works on. */
let set: GroupageSet;

/** @param targetProcessing if given, the tasks are made on the device within this processing */
async function store(tasks: GroupageSet, targetProcessing?: number): Promise<void> {
  tasks.forEachItem((task) => {
    const value = targetProcessing ? 'REG' : 'ADD';
    // The target is what was planned, ADD from the back-end or REG on the device. The current
    // status ACP is set apart from it below, and is the one that tasks fall back to when their
    // first work is aborted.
    task.target = task.createStatus(moment(), value) as never;
    if (targetProcessing) Object.assign(task.target, { groupFlags: ['INTERNAL', 'NOT_CURRENT', 'MULTIPLE'] });
    if (Transaction.isTransaction(task)) task.target.address.valid = true;
    task._currentStatus(task.createStatus(moment(), 'ACP'));
    const actions = { add: true, insertCurrentStatus: true, targetProcessing: targetProcessing ?? null };
    // Later expectations and statements rely on this pattern: J1 has the reference RJ1, and T1 has
    // RT1.
    task.refId = `R${task.taskRefId}`;
    task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
  });
  await repository.updateServerData(tasks, registrationId, `update ${repository.nextAutoId('processing')}`);
}

async function begin(parentId?: number, isPreliminary = false): Promise<number> {
  // The id is drawn beforehand because the name and the resume data contain it. Processing 5 is
  // called P5 and has the resume data `{ id: 5 }`, which tests use to address or recognise it.
  const id = repository.nextAutoId('processing');
  return repository.beginProcessing(id, registrationId, `P${id}`, null, isPreliminary, parentId, { id });
}

const find = (id: string): Task =>
  taskLevels.map((level) => set.getIdMap()[level][id]).find((task) => task !== undefined)!;

/** Sets a new status for each task. */
async function report(
  ids: string,
  value: string,
  processingId: number,
  more: Partial<BaseTaskStatus> = {},
): Promise<void> {
  for (const id of ids.split(' ')) {
    // An id that is not in `set` gives undefined here, and the next line throws. Tasks of other
    // sets, such as J9, can therefore not be reported.
    const task = find(id);
    task.currentStatus = Object.assign(task.createStatus(moment(), value, 1090), more) as never;
  }
  await save(processingId);
}

async function save(processingId: number): Promise<void> {
  // The changes of the set are queried with `true` while the save is still pending. The save must
  // write the right statuses nevertheless, so keep this call between its start and the `await`.
  const saving = repository.addStatusWithinProcessing(set, processingId);
  set.getChangedIdMap(true);
  await saving;
}

/** Returns the statuses of a processing, such as "U1 DEL". */
async function statusesOf(processingId: number): Promise<string> {
  // The result is ordered by level, from tour to unit, and within a level by row id. In "J2 ARR,
  // J1 DEL", the row of J1 is therefore the newer one.
  const found: string[] = [];
  for (const level of taskLevels) {
    const rows = await repository.select<{ name: string }>(
      sql`SELECT task_ref_id || ' ' || value AS name FROM ${rawSql(`status_${level}`)} AS status
        JOIN ${rawSql(`task_${level}`)} AS task ON task.id = status.task_id
        WHERE processing_id = ${processingId} ORDER BY status.id`,
    );
    found.push(...rows.map(({ name }) => name));
  }
  return found.join(', ');
}

/** Restarts the app, and returns the current statuses of tasks. */
async function loadCurrent(ids: string): Promise<string> {
  // SQLite returns one row for each broken reference, so each restart in a test also proves that
  // the statements before it left none behind.
  expect(await repository.select(sql`PRAGMA foreign_key_check`)).toEqual([]);
  // The new repository shares nothing with the old one but the plugin, so the statuses below come
  // from the database and not from objects in memory.
  repository = await startRepository(plugin);
  const stored = await repository.loadGroupageData(taskLevels);
  const maps = stored.getIdMap();
  // A task that is no longer stored gives undefined, which `join` turns into an empty text. Two
  // missing tasks before one with ARR give "  ARR", so the spaces in expected texts count.
  const tasks = ids.split(' ').map((id) => taskLevels.map((level) => maps[level][id]).find((task) => task));
  return tasks.map((task) => task?.currentStatus.value).join(' ');
}

const countAddInfos = async () => (await repository.select(sql`SELECT id FROM add_info`)).length;

beforeEach(async () => {
  plugin = createSqlitePlugin();
  repository = await startRepository(plugin);
  registrationId = await repository.saveRegistration(new Registration());
  // One tour T1 with two stops: S1 has job J1 with units U1 and U2, and S2 has job J2 with unit
  // U3.
  set = makeSet(['T1-S1', 'T1-S2', 'S1-J1', 'S2-J2', 'J1-U1', 'J1-U2', 'J2-U3']);
  await store(set);
});

test('a status that is saved again has one row with its latest values', async () => {
  const id = await begin();
  const addInfo = Object.assign(new AddInfo(), { refId: 'A', signerName: 'Smith', signatureData: 'data:,' });
  const photo = Object.assign(new Image(), { id: 'photo' });
  await report('J1 U1', 'DEL', id, { addInfo, remark: 'x', image: [photo], groupFlags: ['INTERNAL'] });
  const { currentStatus } = find('J1');
  const reason = Object.assign(new ReasonCode(), { code: '7' });
  // The status object is changed in place and not assigned to the task again, so the task is
  // marked as changed by hand.
  Object.assign(currentStatus, { remark: '', image: [], reasonCode: [reason], groupFlags: [] });
  find('J1').changed = true;
  // Meanwhile, an update of the back-end changes the current status.
  await repository.write(
    sql`UPDATE task_job SET current_status_id = target_status_id WHERE task_ref_id = 'J1'`,
  );
  // Saving must also make this status the current one again, as the statement above has set the
  // planned one.
  await save(id);
  // U1 gets a new status object within the same processing, and DMG takes the place of DEL. The
  // cloned add info has the same `refId`, so no second row is made for it.
  await report('U1', 'DMG', id, { addInfo: addInfo.clone() });

  expect(await statusesOf(id)).toBe('J1 DEL, U1 DMG');
  expect(await loadCurrent('J1 U1')).toBe('DEL DMG');
  const { J1 } = (await repository.loadGroupageData('job')).getIdMap().job;
  expect(J1.currentStatus).toMatchObject({
    remark: '',
    image: [],
    reasonCode: [{ code: '7' }],
    groupFlags: [],
  });
  expect(J1.currentStatus.addInfo).toMatchObject({ signerName: 'Smith', signatureData: 'data:,' });
  expect(await countAddInfos()).toBe(1);
});

test('statuses of inner work replace earlier ones, and are sent with the outer work', async () => {
  const outer = await begin();
  const addInfo = Object.assign(new AddInfo(), { refId: 'A', signerName: 'Smith' });
  await report('J1 J2 S1', 'ARR', outer);
  const inner = await begin(outer);
  const innermost = await begin(inner);
  await report('J1', 'DEL', inner, { addInfo });
  await report('S1', 'CHO', inner, { groupFlags: ['NOT_CURRENT'] });
  expect(await repository.endProcessing(inner, outer, SEND_STATE_TO_BE_SENT)).toMatchObject({
    job: [find('J1').dbTaskId],
  });
  // DEL of J1 has replaced ARR from the outer work. S1 keeps both, because its CHO is marked as
  // not current and so does not supersede ARR.
  expect(await statusesOf(outer)).toBe('S1 ARR, S1 CHO, J2 ARR, J1 DEL');

  const second = await begin(outer);
  await report('J1 J2', 'DMG', second);
  // With the last argument, earlier statuses are kept: J1 has DEL and DMG afterwards, and J2 has
  // ARR and DMG.
  await repository.endProcessing(second, outer, SEND_STATE_TO_BE_SENT, null, false, true);
  expect(await statusesOf(outer)).toBe('S1 ARR, S1 CHO, J2 ARR, J1 DEL, J1 DMG, J2 DMG');
  // Both ended processings are gone. The innermost one is still open and has moved up to the outer
  // one, so that its parent exists.
  expect(await repository.select(sql`SELECT id, parent_id FROM processing ORDER BY id`)).toEqual([
    { id: outer, parent_id: null },
    { id: innermost, parent_id: outer },
  ]);
  // This processing has no statuses. It is ended for sending like the outer one, yet only the
  // outer one is listed as to be sent.
  await repository.endProcessing(innermost, null, SEND_STATE_TO_BE_SENT);
  await repository.endProcessing(outer, null, SEND_STATE_TO_BE_SENT, null, false, false, { interface: 'X' });
  expect(await repository.getProcessingsBySendState(SEND_STATE_TO_BE_SENT)).toEqual([outer]);
  expect(await loadCurrent('S1 J1 J2')).toBe('ARR DMG DMG');
  const [unsent] = await repository.loadUnsentGroupageData(SEND_STATE_TO_BE_SENT, () => null);
  expect(unsent).toMatchObject({ processingRefId: `P${outer}`, processingProcess: { interface: 'X' } });
  await repository.saveWebserviceTasks([], repository.changeSendStateSql([`P${outer}`]));
  expect(await repository.loadUnsentGroupageData(SEND_STATE_TO_BE_SENT, () => null)).toEqual([]);
});

test('a later status of outer work stays the current one when inner work ends', async () => {
  const outer = await begin();
  const inner = await begin(outer);
  await report('J1', 'ARR', inner);
  await report('J1', 'DEL', outer);
  await repository.endProcessing(inner, outer, SEND_STATE_TO_BE_SENT);
  // The row of ARR is older than that of DEL. Here, ending the inner work neither replaces a
  // status nor changes the current one, although the inner work ends last.
  expect(await statusesOf(outer)).toBe('J1 ARR, J1 DEL');
  expect(await loadCurrent('J1')).toBe('DEL');
});

test('a task gets its last entered status back, not a newer plan', async () => {
  const { J1 } = set.getIdMap().job;
  J1.target = J1.createStatus(moment(), 'ADD');
  // The update stores a new planned status, but no current one. Its row is newer than that of ACP,
  // so a search for just the latest row would give J1 the wrong status back.
  Object.assign(J1.meta.repository, { add: false, insertCurrentStatus: false, update: true });
  const update = new GroupageSet();
  update.addJob(J1, true).meta = J1.meta;
  await repository.updateServerData(update, registrationId, 'plan');
  const id = await begin();
  await report('J1', 'DEL', id);
  await repository.abortProcessing(id);
  expect(await loadCurrent('J1')).toBe('ACP');
});

test('statuses that must not become current are sent, and the tasks get their former ones back', async () => {
  const first = await begin();
  await report('J1', 'ARR', first);
  await repository.endProcessing(first, null, SEND_STATE_TO_BE_SENT);
  const second = await begin();
  await report('J1 J2', 'DEL', second);
  // The fifth argument keeps the statuses from becoming current. J1 returns to ARR from the first
  // work, and J2, which had no earlier work, to ACP.
  await repository.endProcessing(second, null, SEND_STATE_TO_BE_SENT, null, true);
  expect(await statusesOf(second)).toBe('J1 DEL, J2 DEL');
  expect(await loadCurrent('J1 J2')).toBe('ARR ACP');
});

test('aborted work leaves no trace: new tasks are deleted, and all others get their former status back', async () => {
  const first = await begin();
  const addInfo = Object.assign(new AddInfo(), { refId: 'A', signerName: 'Smith' });
  await report('J1', 'ARR', first, { addInfo });
  await repository.endProcessing(first, null, SEND_STATE_TO_BE_SENT);
  // Another task refers to the same row of `job` as the new one.
  await repository.write(sql`UPDATE job SET ref_id = 'RJ9' WHERE ref_id = 'RJ2'`);
  const second = await begin();
  const made = makeSet(['S1-J9', 'J9-U9', 'J9-U1']);
  // S1 and U1 are stored already and serve only to build the relations of J9. Without them,
  // `store` creates just J9 and U9 within the second processing.
  for (const id of ['S1', 'U1']) made.removeItem(made.getIdMap()[id === 'S1' ? 'tra' : 'uni'][id]!);
  await store(made, second);
  // The clone has the `refId` of the add info that ARR of J1 uses. Both statuses share one row,
  // which has to survive when only the second processing is aborted.
  await report('J1 U1', 'DEL', second, { addInfo: find('J1').currentStatus.addInfo.clone() });
  expect(await loadCurrent('J9 U9 J1')).toBe('ACP ACP DEL');

  // Only tasks that get a status back are returned. J9 and U9 were made within this processing and
  // are deleted instead. J2 must keep its row of `job`, which has the reference RJ9 as well.
  const restored = await repository.abortProcessing(second);
  expect(restored).toEqual({ pro: [], tra: [], job: [find('J1').dbTaskId], uni: [find('U1').dbTaskId] });
  expect(await loadCurrent('J9 U9 J1 U1 J2')).toBe('  ARR ACP ACP');
  expect(await countAddInfos()).toBe(1);
  // The driver enters the status again, with the signature that the screen still has.
  await repository.deleteGroupageDataTasks({ job: ['J1'] });
  expect(await countAddInfos()).toBe(0);
  const third = await begin();
  // This object was saved once before, but its row is gone since J1 was deleted. It must be
  // inserted again and not be taken for stored.
  await report('J2', 'DEL', third, { addInfo });
  expect(await repository.select(sql`SELECT signer_name FROM add_info`)).toEqual([{ signer_name: 'Smith' }]);
});

test('preliminary work is sent when its tasks are confirmed, and the rest is still held back', async () => {
  const held = await begin(undefined, true);
  const [one, two] = ['A', 'B'].map((refId) => Object.assign(new AddInfo(), { refId, signerName: refId }));
  await report('J1', 'ARR', held, { addInfo: one });
  await report('J2', 'ARR', held, { addInfo: two });
  await repository.endProcessing(held, null, SEND_STATE_PRELIMINARY);
  const other = await begin(undefined, true);
  await report('U3', 'ARR', other);
  await repository.endProcessing(other, null, SEND_STATE_PRELIMINARY);

  const confirming = await begin();
  await report('J1', 'DEL', confirming);
  const followUp = await begin(undefined, true);
  // Confirming J1 releases `held` with the status of J1. The statuses of J2 and U3 are not
  // confirmed, and go to the follow-up processing, including the one from `other`.
  await repository.endProcessing(confirming, null, SEND_STATE_TO_BE_SENT, followUp);
  expect(await repository.getProcessingsBySendState(SEND_STATE_TO_BE_SENT)).toEqual([confirming, held]);
  expect(await statusesOf(followUp)).toBe('J2 ARR, U3 ARR');
  // Neither abort may touch what was moved: J2 and U3 keep ARR, and add info B now belongs to the
  // follow-up. Add info A goes with the status of J1 in `held`, while J1 itself keeps the later
  // DEL.
  await repository.abortProcessing(other);
  await repository.abortProcessing(held);
  expect(await repository.select(sql`SELECT processing_id, signer_name FROM add_info`)).toEqual([
    { processing_id: followUp, signer_name: 'B' },
  ]);
  expect(await loadCurrent('J1 J2 U3')).toBe('DEL ARR ARR');
});

test('paused work is continued with its stops, unless its tasks have changed since', async () => {
  const ids: number[] = [];
  for (const tasks of ['U1', 'J2', 'T1']) {
    const id = await begin();
    ids.push(id);
    await report(tasks, 'ARR', id, {
      addInfo: Object.assign(new AddInfo(), { refId: tasks, signerName: 'x' }),
    });
    await repository.updateProcessingSendStateByPrcId(id, SEND_STATE_PAUSED);
  }
  const next = await begin();
  await report('S1', 'ARR', next);
  const { ids: open, former } = await repository.loadUnfinishedWork(true);
  expect(Array.from(open)).toEqual([...ids, next]);
  // `former` covers only paused work. The work on S1 is open, so there is nothing for the stops.
  expect([former.uni.U1, former.tra]).toMatchObject([{ value: 'ACP', orderState: 0 }, {}]);
  // Work on other tasks or on the tour does not count, nor do statuses of open work or statuses that are not current.
  const work = async (task: string, isNotCurrent = false) => {
    const id = await begin();
    await report(task, 'DEL', id);
    // While the new work is open, its statuses do not count as newer ones, so nothing is overtaken
    // until it ends.
    expect((await repository.loadOvertakenStatuses()).size).toBe(0);
    await repository.endProcessing(id, null, SEND_STATE_TO_BE_SENT, null, isNotCurrent);
    return Array.from((await repository.loadOvertakenStatuses()).values());
  };
  // The three calls run one after another and build on each other. Only the last one gives J2 a
  // current status outside of open and paused work, which outdates the paused ARR in `ids[1]`.
  expect([await work('S1 U2 T1'), await work('J2', true), await work('J2')]).toEqual([[], [], [ids[1]]]);

  const none = { pro: {}, tra: {}, job: {}, uni: {} };
  expect(await repository.continueProcessing(next, [])).toEqual(none);
  // From S1, the move reaches the tour T1 above and the unit U1 below. J2 belongs to S2 and stays
  // paused. S1 itself is not returned, because its status was in this processing already.
  expect(await repository.continueProcessing(next, ['S1'])).toEqual({
    ...none,
    pro: { T1: ids[2] },
    uni: { U1: ids[0] },
  });
  expect(await statusesOf(next)).toBe('T1 ARR, S1 ARR, U1 ARR');
  expect(await repository.getProcessingsBySendState(SEND_STATE_PAUSED)).toEqual([ids[1]]);
  // T1 has got DEL since it was paused. Moving its older ARR to another processing does not make
  // that status current again.
  expect(await loadCurrent('T1 U1 J2')).toBe('DEL ARR DEL');
});

test('open work is still there after a restart, even if its screen cannot continue it', async () => {
  const outer = await begin(undefined, true);
  const inner = await begin(outer);
  const done = moment('2026-03-01T12:00:00.000Z');
  await report('J1', 'ARR', outer);
  await report('J1', 'DEL', inner, { done });
  await repository.write(sql`UPDATE processing SET resume_data = '{' WHERE id = ${inner}`);
  // The resume data of the inner work is no valid JSON. This work is listed nevertheless, with
  // null in its place. Each processing shows its own status of J1: ARR in the outer one, DEL in
  // the inner one.
  const [first, second] = await repository.loadUnfinishedProcessings();
  expect(first).toMatchObject({
    prcId: outer,
    parentPrcId: null,
    preliminary: true,
    resumeData: { id: outer },
    tasks: { J1: { value: 'ARR' } },
  });
  expect(second).toMatchObject({ prcId: inner, parentPrcId: outer, resumeData: null });
  expect(second.tasks.J1).toMatchObject({
    level: 'job',
    refId: 'RJ1',
    checkpoint: 'NEUTRAL',
    value: 'DEL',
    orderState: 1090,
  });
  expect(done.isSame(second.tasks.J1.done as typeof done)).toBe(true);
  // An empty list disables nothing, while a call without a list disables all. The outer work
  // therefore keeps its resume data until the last call.
  await repository.disableResumeProcessing([]);
  await repository.disableResumeProcessing([inner]);
  expect((await repository.loadUnfinishedProcessings())[0].resumeData).toEqual({ id: outer });
  await repository.disableResumeProcessing();
  expect((await repository.loadUnfinishedProcessings())[0].resumeData).toBeNull();
});

test('a tour is stored with whether the back-end has opened it and whether it is being transferred', async () => {
  await repository.write(sql`UPDATE status_pro SET ref_id_label = '4711'`);
  await repository.saveServerProcessingOpened([{ refId: 'RT1', serverProcessingOpened: true }]);
  // The tour is found here by the label of its status, and above by its reference RT1. A label
  // that no tour has is passed over.
  await repository.saveProcessActiveForTransfer(['4711', 'unknown'], true);
  const { T1 } = (await repository.loadGroupageData('pro')).getIdMap().pro;
  expect(T1).toMatchObject({ serverProcessingOpened: true, activeForTransfer: true });
});

test('tasks that were done long ago are deleted with everything that belongs only to them', async () => {
  const [done, now] = [moment('2026-03-01T12:00:00.000Z'), moment('2026-03-01T13:00:00.000Z')];
  const [first, second] = [await begin(), await begin()];
  await report('S1 J1 U1', 'DEL', first, { done, addInfo: Object.assign(new AddInfo(), { refId: 'A' }) });
  await report('S2', 'DEL', second, { done: now });
  await repository.endProcessing(first, null, SEND_STATE_TO_BE_SENT);
  const none = { pro: [], tra: [], job: [], uni: [] };
  // S1, J1 and U1 were done an hour before `now`, but their work has not been sent yet. Until it
  // has, they must not be offered for deletion.
  expect(await repository.getDoneGroupageDataTaskRefIdList(now)).toEqual(none);
  await repository.updateProcessingSendState([`P${first}`]);
  const found = await repository.getDoneGroupageDataTaskRefIdList(now);
  expect(found).toEqual({ ...none, tra: ['S1'], job: ['J1'], uni: ['U1'] });

  await store(makeSet(['S3-J3']));
  // Deleting S1 takes J1, U1 and also U2 along, though U2 was never done. S3 and J3 have no tour
  // and must stay, now and when T1 is deleted.
  await repository.deleteGroupageDataTasks({ tra: found.tra });
  expect(await loadCurrent('T1 S1 J1 U1 U2 S2 J2 U3 J3')).toBe('ACP     DEL ACP ACP ACP');
  const tables = [
    'tra',
    'job',
    'uni',
    'rel_pro_tra',
    'rel_tra_job',
    'rel_job_uni',
    'addr',
    'add_info',
    'processing',
  ];
  const counts = await Promise.all(
    tables.map((table) => repository.select(rawSql(`SELECT id FROM ${table}`))),
  );
  // S2 and S3 remain with their jobs J2 and J3 and the unit U3. The one processing left is the
  // second, which still holds the status of S2; the first lost its last status and went too.
  expect(counts.map((rows) => rows.length)).toEqual([2, 2, 1, 1, 2, 1, 2, 0, 1]);
  // The empty list for units selects nothing. S2 goes because it belongs to T1.
  await repository.deleteGroupageDataTasks({ pro: ['T1'], uni: [] });
  expect(await loadCurrent('T1 S2 S3 J3')).toBe('  ACP ACP');
});
