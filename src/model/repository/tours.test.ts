/**
 * The back-end, the driver and the deletion of old tours change the tours of a device in random order. After every
 * step, the database has the same tours as the cache. Everything that the driver has finished is sent once.
 */
import { expect, test } from 'vitest';
import { makeDepot } from '../../../backend/tours';
import { moment } from '../../core/date';
import { createRandom } from '../../core/testing/random';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import { Registration } from '../data/registrationRecord';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Relation } from '../data/task/relation';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { makeTourTasks } from '../data/testing/tourTasks';
import { GroupageCache } from '../tourData/groupageCache';
import { getParentLevel } from '../utils/groupage';
import type { Repository } from './repository';
import { SendState } from './sendState';
import { rawSql, sql } from './sql';
import { startRepository } from './testing/startRepository';

/**
 * The round trip through JSON turns times into strings and drops keys that are undefined, so a
 * task read from the database and one from the cache compare by content.
 */
const plain = (value: unknown) => JSON.parse(JSON.stringify(value));

/**
 * The parents are sorted because the two sides may hold the relations in a different order. With
 * the `dbId`s of both statuses, the comparison also fails if the cache points to another status
 * row than the database.
 */
function describeTask(task: Task) {
  const { hostTaskRefId, refId, taskGroupId, checkpoint, toTime, target, currentStatus } = task;
  const parents = (task.parentRelation ?? []).map(({ parent }) => parent?.taskRefId).sort();
  const statuses = [target, currentStatus].map(({ dbId, value, orderState, refIdLabel, remark }) => ({
    dbId,
    value,
    orderState,
    refIdLabel,
    remark,
  }));
  return { hostTaskRefId, refId, taskGroupId, checkpoint, toTime, parents, statuses };
}

/**
 * The level is part of the key, so equal ids on two levels would not hide each other.
 */
function describeTours(set: GroupageSet): Record<string, unknown> {
  const tours: Record<string, unknown> = {};
  set.forEachItem((task, level) => {
    tours[`${level} ${task.taskRefId}`] = describeTask(task);
  });
  return plain(tours);
}

/** Whether the back-end knows a task. */
const isKnown = (task: Task) => task.hostTaskRefId !== '';

/**
 * Work that was begun and has neither ended nor been aborted. A parent is open as well, which
 * `close` ensures.
 */
interface OpenProcessing {
  id: number;
  parent?: OpenProcessing;
}

/**
 * Applies each random step to the repository and to the cache, so that `check` can compare the
 * two. The methods named in `actions` are the steps; they take their choices from `random` and
 * their times from `now`.
 */
class Device {
  readonly cache = new GroupageCache();
  private open: OpenProcessing[] = [];
  /** Statuses that were sent. */
  private readonly sent = new Set<string>();
  /**
   * Shared by `makeId` and the status values in `work`, so a number is not used twice on one
   * device.
   */
  private count = 0;
  private time = moment('2026-03-01T12:00:00.000Z');

  constructor(
    readonly repository: Repository,
    private readonly registrationId: number,
    readonly random: () => number,
  ) {}

  static async start(seed: number): Promise<Device> {
    const repository = await startRepository();
    const registrationId = await repository.saveRegistration(new Registration());
    return new Device(repository, registrationId, createRandom(seed));
  }

  /**
   * An empty list gives index 0 and thus `undefined`, which callers have to handle. An element
   * that is listed twice is twice as likely.
   */
  pick<Element>(list: readonly Element[]): Element | undefined {
    return list[Math.floor(this.random() * list.length)];
  }

  makeId = (name: string) => `${name} ${++this.count}`;
  /**
   * `add` changes the moment itself. Without the clone, times that were handed out earlier would
   * move along with the clock.
   */
  now = () => this.time.add(1, 'minute').clone();

  /**
   * The cache takes the set while the write is still pending, and the ids follow when it has
   * ended. They can't come earlier, because `insertTask` sets `dbTaskId` only once its row is
   * inserted.
   */
  async update(set: GroupageSet): Promise<void> {
    const stored = this.repository.updateServerData(set, this.registrationId, this.makeId('processing'));
    this.cache.updateData(set);
    await stored;
    this.cache.updateDbIds(set);
  }

  /**
   * Tasks that were marked in the same round count as deleted, even before the set is stored.
   */
  live(set: GroupageSet, level: TaskLevel): Task[] {
    return (set[level]() as Task[]).filter((task) => !task.toTime && !task.meta?.repository?.markDeleted);
  }

  /**
   * Flags add up over several calls: `newVersion` sets `remapChilds` on a task that already got
   * `add` and `insertCurrentStatus` from `add`.
   */
  act(task: Task, actions: Partial<GroupageDataAddRepositoryMeta>): void {
    task.meta ??= {};
    task.meta.repository = Object.assign(
      task.meta.repository ?? new GroupageDataAddRepositoryMeta(),
      actions,
    );
  }

  /** Adds a task to a set, below random tasks of the next higher level. */
  add(set: GroupageSet, task: Task): void {
    const level = task.getLevel();
    set.addItem(task);
    this.act(task, { add: true, insertCurrentStatus: true });
    const parentLevel = getParentLevel(level);
    // Tasks that the driver has added don't become parents, because the back-end does not know
    // them.
    const parents = parentLevel ? this.live(set, parentLevel).filter(isKnown) : [];
    // In about 30 % of the cases a second parent is picked. It may be the same as the first;
    // `check` then still expects a single row for the pair.
    for (const parent of [this.pick(parents), this.random() < 0.3 ? this.pick(parents) : undefined])
      if (parent) set.addRel(new Relation(parent.getId(), task.getId()), parentLevel);
  }

  /**
   * The copy keeps `refId` and `taskGroupId` of its source, so without further changes it is
   * another version of the same task. `dbTaskId` and `dbInserted` are reset because the copy has
   * no row yet.
   */
  copyTask(source: Task): Task {
    const taskRefId = this.makeId(source.getLevel());
    const ids = { _id: taskRefId, taskRefId, hostTaskRefId: taskRefId, dbTaskId: 0, dbInserted: false };
    const copy = Object.assign(source.clone(), ids) as Task;
    const target = copy.createStatus(this.now(), 'ADD');
    target.refIdLabel = `label ${taskRefId}`;
    copy.target = target as never;
    return copy;
  }

  /** The changes that the back-end may make to a task. */
  readonly changes: Record<string, (task: Task, set: GroupageSet) => void> = {
    // A `refId` and a group of its own make the copy an independent task instead of a version.
    newTask: (task, set) => {
      const added = this.copyTask(task);
      this.add(set, Object.assign(added, { refId: this.makeId('R'), taskGroupId: this.makeId('G') }));
    },
    // `add` has to run first, because it creates the `meta` in which `activeTask` is stored.
    newVersion: (task, set) => {
      const version = this.copyTask(task);
      this.add(set, version);
      version.meta.activeTask = task;
      this.act(version, { remapChilds: true });
      this.act(task, { markDeleted: true, toTime: this.now() });
    },
    /** Brings back a deleted version. */
    revival: (task, set) => {
      const level = task.getLevel();
      const versions = (set[level]() as Task[]).filter((version) => version.taskGroupId === task.taskGroupId);
      const revived = this.pick(versions.filter(({ toTime }) => toTime));
      // A version that already has `meta` was changed earlier in this round, and a second change
      // would mix the flags of both.
      if (!revived || revived.meta) return;
      this.act(revived, { removeDelete: true, remapChilds: true });
      revived.meta.activeTask = task;
      this.act(task, { markDeleted: true, toTime: this.now() });
    },
    newPlan: (task) => {
      task.target = task.createStatus(this.now(), 'ADD') as never;
      task.checkpoint = this.pick(['NEUTRAL', 'SERVICE'])!;
      this.act(task, { update: true });
    },
    newStatus: (task) => {
      task._currentStatus(task.createStatus(this.now(), 'SYNC', 1090));
      this.act(task, { insertCurrentStatus: true, transmitCurrentStatus: this.random() < 0.5 });
    },
    end: (task) => {
      this.act(task, { markDeleted: true, markChildrenDeleted: true, toTime: this.now() });
    },
  };

  /** Returns a random level, mostly that of packages. If whole tours ended as often, no tasks would be left soon. */
  pickEndingLevel = () => taskLevels[Math.floor(4 * Math.sqrt(Math.sqrt(this.random())))]!;

  async receive(): Promise<void> {
    // The changes are made to a clone, so the cache stays as it was until `update` hands the set
    // to both sides.
    const set = this.cache._data.clone();
    for (let change = 0; change < 4; change++) {
      // `newTask` fills three of the eight entries, to make up for tasks that end.
      const name = this.pick(['newTask', 'newTask', ...Object.keys(this.changes)])!;
      // For `end`, a random value of 0.5 has the fourth root 0.84; times 4 this is 3.36, so index
      // 3, the last level. The first level needs a value below 0.004.
      const level = name === 'end' ? this.pickEndingLevel() : this.pick(taskLevels)!;
      const task = this.pick(this.live(set, level).filter(isKnown));
      // A task is changed at most once per round, so a round may have fewer than four changes.
      if (task && !task.meta) this.changes[name]!(task, set);
    }
    await this.update(set);
  }

  async markDeleted(): Promise<void> {
    const level = this.pickEndingLevel();
    // Both picks may give the same task or none, so the filter also gets duplicate and empty
    // lists.
    const ids = [this.pick(this.live(this.cache._data, level)), this.pick(this.live(this.cache._data, level))]
      .filter((task) => task !== undefined)
      .map(({ taskRefId }) => taskRefId);
    // Both sides need the same time, since `describeTask` compares `toTime`.
    const time = this.now();
    const filter = this.repository.qb.filterTaskRefId(level, ids);
    const stored = this.repository.markGroupageDataAsDeleted({ [level]: filter }, time);
    this.cache.markTasksAsDeleted({ [level]: ids }, time);
    await stored;
  }

  async begin(): Promise<void> {
    const id = this.repository.nextAutoId('processing');
    const parent = this.random() < 0.3 ? this.pick(this.open) : undefined;
    this.open.push({ id, parent });
    await this.repository.beginProcessing(id, this.registrationId, `P${id}`, null, false, parent?.id);
  }

  /** Enters statuses, and sometimes adds a task that the back-end does not know. */
  async work(): Promise<void> {
    const processing = this.pick(this.open);
    // Statuses need an open processing, so without one this step begins it instead.
    if (!processing) return this.begin();
    const set = this.cache._data.clone();
    if (this.random() < 0.2) {
      const model = this.pick(this.live(set, this.pick(taskLevels)!));
      if (!model) return;
      // The empty `hostTaskRefId` makes `isKnown` false, which keeps `receive` from changing the
      // task.
      const task = Object.assign(this.copyTask(model), { hostTaskRefId: '', taskGroupId: '' });
      this.add(set, task);
      this.act(task, { targetProcessing: processing.id });
      task.target.value = 'REG';
      task.target.groupFlags = ['INTERNAL', 'NOT_CURRENT', 'MULTIPLE'];
      task.currentStatus.groupFlags = ['INTERNAL'];
      return this.update(set);
    }
    for (let count = 0; count < 3; count++) {
      const task = this.pick(this.live(set, this.pick(taskLevels)!));
      if (!task) continue;
      // Each value is unique, so a mixed-up status shows in the comparison.
      const status = task.createStatus(this.now(), `S${this.count++}`, 1090);
      if (this.random() < 0.5) status.done = status.datetime;
      if (this.random() < 0.3) status.addInfo.refId = this.makeId('info');
      task.currentStatus = status as never;
    }
    const stored = this.repository.addStatusWithinProcessing(set, processing.id);
    this.cache.cloneChanges(set.getChangedIdMap(true));
    await stored;
  }

  /** Loads tasks that have got their former statuses back. */
  private async reload(ids: Record<TaskLevel, number[]>): Promise<void> {
    const filters = forLevels((level) => this.repository.qb.filterTaskId(level, ids[level], 500));
    const set = await this.repository.loadGroupageData(taskLevels, filters);
    this.cache.cloneChanges(set.getIdMap());
  }

  /**
   * Inner work moves up to the parent of the closed one. If 3 is in 2 and 2 is in 1, closing 2
   * puts 3 into 1.
   */
  private close(processing: OpenProcessing): void {
    this.open = this.open.filter((other) => other !== processing);
    for (const other of this.open) if (other.parent === processing) other.parent = processing.parent;
  }

  async endWork(): Promise<void> {
    const processing = this.pick(this.open);
    if (!processing) return;
    const { id, parent } = processing;
    this.close(processing);
    // Only outermost work can end this way. The tasks then get former statuses back, which the
    // cache reads from the database by `reload`.
    const isNotCurrent = !parent && this.random() < 0.3;
    if (parent) this.cache.moveProcessingStatus(id, parent.id);
    const state = SendState.SEND_STATE_TO_BE_SENT;
    const ids = await this.repository.endProcessing(id, parent?.id, state, null, isNotCurrent);
    if (isNotCurrent) await this.reload(ids);
  }

  async abort(): Promise<void> {
    const processing = this.pick(this.open);
    if (!processing) return;
    this.close(processing);
    await this.reload(await this.repository.abortProcessing(processing.id));
    this.cache.deleteRegisteredTasksOfProcessing(processing.id);
  }

  /** @param isLost the app is killed before the statuses are queued */
  async send(isLost = this.random() < 0.3): Promise<void> {
    const state = SendState.SEND_STATE_TO_BE_SENT;
    const processings = await this.repository.loadUnsentGroupageData(state, () => null);
    // Nothing is noted or updated, so the next `send` has to find the same processings again.
    if (isLost) return;
    // The set merges a status that occurs several times within one load. Only a repetition in a
    // later `send` counts as sent twice.
    const ids = new Set<string>();
    for (const { status, tasks } of processings) {
      for (const set of status)
        set.forEachItem((task, level) => {
          ids.add(`${level} ${task.currentStatus.dbId}`);
        });
      tasks.forEachItem((task, level) => {
        ids.add(`${level} ${task.target.dbId}`);
      });
    }
    for (const id of ids) {
      expect(this.sent, 'sent twice').not.toContain(id);
      this.sent.add(id);
    }
    // Without this, the processings would stay unsent and the next `send` would fail.
    await this.repository.updateProcessingSendState(processings.map((sent) => sent.processingRefId));
  }

  async clearUp(): Promise<void> {
    const ids = await this.repository.getDoneGroupageDataTaskRefIdList(this.now());
    this.cache.deleteDataTasks(ids);
    await this.repository.deleteGroupageDataTasks(ids);
  }

  /** Expects that all statuses and new tasks of ended work were sent, and no others. */
  async checkSent(): Promise<void> {
    await this.send(false);
    for (const level of taskLevels) {
      const rows = await this.repository.select<{ id: number; is_open: number }>(
        sql`SELECT status.id, send_state > 0 AS is_open FROM ${rawSql(`status_${level}`)} AS status
          JOIN processing ON processing.id = processing_id WHERE (group_flags & 4) = 0 OR value = 'REG'`,
      );
      // The id is on both sides only to appear in the message of a failure. Statuses of open work
      // must not have been sent.
      for (const { id, is_open } of rows)
        expect([id, this.sent.has(`${level} ${id}`)]).toEqual([id, !is_open]);
    }
  }

  async check(): Promise<void> {
    expect(await this.repository.select(sql`PRAGMA foreign_key_check`)).toEqual([]);
    for (const table of ['rel_pro_tra', 'rel_tra_job', 'rel_job_uni']) {
      // `rel_pro_tra` gives `pro` and `tra`, and thus the columns `task_pro_id` and `task_tra_id`.
      const [parent, child] = table.split('_').slice(1);
      const pairs = `SELECT 1 FROM ${table} GROUP BY task_${parent}_id, task_${child}_id HAVING COUNT(*) > 1`;
      expect(await this.repository.select(rawSql(pairs)), `double in ${table}`).toEqual([]);
    }
    const stored = await this.repository.loadGroupageData(taskLevels);
    stored.forEachItem((task) => {
      // The product is 0 as soon as one of the two statuses has no row id.
      expect(task.target.dbId * task.currentStatus.dbId, task.taskRefId).toBeGreaterThan(0);
    });
    expect(describeTours(stored)).toEqual(describeTours(this.cache._data));
  }
}

/**
 * Repeated names are more likely: `work` has 3 of 12 entries. Each step is called without
 * arguments, so `send` decides by itself whether it is lost.
 */
const actions = [
  'receive',
  'receive',
  'markDeleted',
  'begin',
  'work',
  'work',
  'work',
  'endWork',
  'endWork',
  'abort',
  'send',
  'clearUp',
] as const;

// Each seed is a test with a database of its own. The check after every step shows which one made
// the two sides differ.
test.each(Array.from({ length: 12 }, (_, seed) => seed))('cache and database agree: day %i', async (seed) => {
  const device = await Device.start(seed);
  const first = makeTourTasks(makeDepot(60));
  first.forEachItem((task) => device.act(task, { add: true, insertCurrentStatus: true }));
  await device.update(first);
  await device.check();
  for (let step = 0; step < 20; step++) {
    const act = device.pick(actions)!;
    await device[act]();
    await device.check();
  }
  await device.checkSent();
});
