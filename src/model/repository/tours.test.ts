/** The database and the cache get the same updates in any order: after every one they hold the same tours. */
import { afterEach, expect, test, vi } from 'vitest';
import { makeDepot } from '../../../backend/tours';
import { moment } from '../../core/date';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/tasks';
import { Registration } from '../data/registration';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import { Relation } from '../data/task/relation';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import { makeTourTasks } from '../data/testing/tourTasks';
import { GroupageCache } from '../groupageCache';
import { getParentLevel } from '../utils/groupage';
import type { Repository } from './repository';
import { rawSql, sql } from './sql';
import { startRepository } from './testing/startRepository';

/** A row of numbers from 0 to below 1 that is the same for the same seed. */
function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

const plain = (value: unknown) => JSON.parse(JSON.stringify(value));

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

function describeTours(set: GroupageSet): Record<string, unknown> {
  const tours: Record<string, unknown> = {};
  set.forEachItem((task, level) => {
    tours[`${level} ${task.taskRefId}`] = describeTask(task);
  });
  return plain(tours);
}

class Device {
  readonly cache = new GroupageCache();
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

  pick<Element>(list: readonly Element[]): Element | undefined {
    return list[Math.floor(this.random() * list.length)];
  }

  makeId = (name: string) => `${name} ${++this.count}`;
  now = () => this.time.add(1, 'minute').clone();

  async update(set: GroupageSet): Promise<void> {
    const stored = this.repository.updateServerData(set, this.registrationId, this.makeId('processing'));
    this.cache.updateData(set);
    await stored;
    this.cache.updateDbIds(set);
  }

  live(set: GroupageSet, level: TaskLevel): Task[] {
    return (set[level]() as Task[]).filter((task) => !task.toTime && !task.meta?.repository?.markDeleted);
  }

  act(task: Task, actions: Partial<GroupageDataAddRepositoryMeta>): void {
    task.meta ??= {};
    task.meta.repository = Object.assign(
      task.meta.repository ?? new GroupageDataAddRepositoryMeta(),
      actions,
    );
  }

  /** Takes its place in a set, below some of the tasks of the level above. */
  add(set: GroupageSet, task: Task): void {
    const level = task.getLevel();
    set.addItem(task);
    this.act(task, { add: true, insertCurrentStatus: true });
    const parentLevel = getParentLevel(level);
    const parents = parentLevel ? this.live(set, parentLevel) : [];
    for (const parent of [this.pick(parents), this.random() < 0.3 ? this.pick(parents) : undefined])
      if (parent) set.addRel(new Relation(parent.getId(), task.getId()), parentLevel);
  }

  copyTask(source: Task): Task {
    const taskRefId = this.makeId(source.getLevel());
    const ids = { _id: taskRefId, taskRefId, hostTaskRefId: taskRefId, dbTaskId: 0, dbInserted: false };
    const copy = Object.assign(source.clone(), ids) as Task;
    const target = copy.createStatus(this.now(), 'ADD');
    target.refIdLabel = `label ${taskRefId}`;
    copy.target = target as never;
    return copy;
  }

  /** What the back-end may change of one task. */
  readonly changes: Record<string, (task: Task, set: GroupageSet) => void> = {
    newTask: (task, set) => {
      const added = this.copyTask(task);
      this.add(set, Object.assign(added, { refId: this.makeId('R'), taskGroupId: this.makeId('G') }));
    },
    newVersion: (task, set) => {
      const version = this.copyTask(task);
      this.add(set, version);
      version.meta.activeTask = task;
      this.act(version, { remapChilds: true });
      this.act(task, { markDeleted: true, toTime: this.now() });
    },
    /** A version that was deleted counts again. */
    revival: (task, set) => {
      const level = task.getLevel();
      const versions = (set[level]() as Task[]).filter((version) => version.taskGroupId === task.taskGroupId);
      const revived = this.pick(versions.filter(({ toTime }) => toTime));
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

  async receive(): Promise<void> {
    const set = this.cache._data.clone();
    for (let change = 0; change < 4; change++) {
      const task = this.pick(this.live(set, this.pick(taskLevels)!));
      if (task && !task.meta) this.changes[this.pick(Object.keys(this.changes))!]!(task, set);
    }
    await this.update(set);
  }

  async end(): Promise<void> {
    const level = this.pick(taskLevels)!;
    const ids = [this.pick(this.live(this.cache._data, level)), this.pick(this.live(this.cache._data, level))]
      .filter((task) => task !== undefined)
      .map(({ taskRefId }) => taskRefId);
    const time = this.now();
    const filter = this.repository.qb.filterTaskRefId(level, ids);
    const stored = this.repository.markGroupageDataAsDeleted({ [level]: filter }, time);
    this.cache.markTasksAsDeleted({ [level]: ids }, time);
    await stored;
  }

  async check(): Promise<void> {
    expect(await this.repository.select(sql`PRAGMA foreign_key_check`)).toEqual([]);
    for (const table of ['rel_pro_tra', 'rel_tra_job', 'rel_job_uni']) {
      const [parent, child] = table.split('_').slice(1);
      const pairs = `SELECT 1 FROM ${table} GROUP BY task_${parent}_id, task_${child}_id HAVING COUNT(*) > 1`;
      expect(await this.repository.select(rawSql(pairs)), `double in ${table}`).toEqual([]);
    }
    const stored = await this.repository.loadGroupageData(taskLevels);
    stored.forEachItem((task) => {
      expect(task.target.dbId * task.currentStatus.dbId, task.taskRefId).toBeGreaterThan(0);
    });
    expect(describeTours(stored)).toEqual(describeTours(this.cache._data));
  }
}

afterEach(() => {
  vi.useRealTimers();
});

test.each(Array.from({ length: 12 }, (_, seed) => seed))('random day %i', async (seed) => {
  const device = await Device.start(seed);
  const first = makeTourTasks(makeDepot(20));
  first.forEachItem((task) => device.act(task, { add: true, insertCurrentStatus: true }));
  await device.update(first);
  await device.check();
  for (let step = 0; step < 12; step++) {
    await (device.random() < 0.8 ? device.receive() : device.end());
    await device.check();
  }
});
