import { expect, vi } from 'vitest';
import { withoutVersion } from '../../../backend/tours';
import type { GroupageSet } from '../data/groupage/groupageSet';
import { parentsOf, withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/taskTypes';
import type { Processing } from '../data/task/processing';
import { taskLevels } from '../data/taskLevel';
import { SendState } from '../repository/sendState';
import type { startDay } from './startDay';
import { enterStatuses } from './workAtStop';

interface Work {
  processing: Processing;
  /** The id of the stop, without its version. */
  stop: string;
  /** The ids of the tasks by the numbers of the entries. Each new entry has a higher number. */
  entries: Map<number, string>;
  /** The data of the screen. Missing after a restart, until a screen continues the work. */
  set?: GroupageSet;
  outer?: Work;
}

/** Adds entries of inner work. They replace earlier ones for the same tasks. */
function enter(entries: Map<number, string>, later: ReadonlyMap<number, string>): void {
  const isOvertaken = (entry: number, id: string) =>
    Array.from(later).some(([other, otherId]) => otherId === id && other > entry);
  for (const [entry, id] of entries) if (isOvertaken(entry, id)) entries.delete(entry);
  for (const [entry, id] of later) entries.set(entry, id);
}

/** Lets a driver and a dispatcher act at random, and notes what the back-end must know at the end of the day. */
export class WorkingDay {
  private open: Work[] = [];
  private paused: Work[] = [];
  private ended: number[] = [];
  /** Statuses that finish a task. */
  private readonly final = new Set<string>();
  /** Ids, without version, of tasks that have been finished at some time. */
  private readonly finished = new Set<string>();
  private count = 0;
  private updates = 0;
  private readonly received: string[] = [];

  constructor(
    private readonly day: Awaited<ReturnType<typeof startDay>>,
    private readonly random: () => number,
  ) {}

  pick<Element>(list: readonly Element[]): Element | undefined {
    return list[Math.floor(this.random() * list.length)];
  }

  private live(set = this.day.model.groupageCache._data): Task[] {
    return [...set.tra(), ...set.job(), ...set.uni()].filter(({ toTime }) => !toTime);
  }

  private pickStop = () => this.pick(this.live().filter((task) => task.getLevel() === 'tra'));

  private findInnermost(): Work | undefined {
    const outer = new Set(this.open.map((work) => work.outer));
    return this.pick(this.open.filter((work) => !outer.has(work)));
  }

  private show(work: Work): GroupageSet {
    const { model } = this.day;
    const ids = this.live().filter(({ taskRefId }) => withoutVersion(taskRefId) === work.stop);
    work.set = model.getGroupageDataForTasks('tra', ids.length ? [ids[0]!.taskRefId] : ['none'], taskLevels);
    work.set.processingRef = work.processing;
    model.subscribeForChanges(work.set);
    return work.set;
  }

  private close(work: Work): void {
    if (work.set) this.day.model.unsubscribeForChanges(work.set);
    this.open = this.open.filter((other) => other !== work);
  }

  async begin(stop = this.pickStop()): Promise<Work | undefined> {
    if (!stop) return undefined;
    const outer = this.random() < 0.4 ? this.findInnermost() : undefined;
    const processing = await this.day.model.beginProcessing(
      !outer && this.random() < 0.3,
      false,
      outer?.processing,
      this.random() < 0.6 ? {} : undefined,
    );
    const work: Work = { processing, outer, stop: withoutVersion(stop.taskRefId), entries: new Map() };
    this.show(work);
    this.open.push(work);
    return work;
  }

  async report(): Promise<void> {
    const work = this.findInnermost() ?? (await this.begin());
    if (!work) return;
    const set = work.set ?? this.show(work);
    const values: Record<string, string> = {};
    // Prefers consignments to packages.
    const tasks = this.live(set).filter((task) => task.getLevel() !== 'uni' || this.random() < 0.3);
    for (const task of [this.pick(tasks), this.pick(tasks)]) {
      if (!task) continue;
      values[task.taskRefId] = `S${++this.count}`;
      enter(work.entries, new Map([[this.count, task.taskRefId]]));
    }
    const orderState = this.random() < 0.6 ? 1050 : 1100;
    if (orderState === 1100) for (const value of Object.values(values)) this.final.add(value);
    enterStatuses(set, values, orderState);
    await this.day.model.saveStatusWithinProcessing(set, work.processing);
  }

  async end(): Promise<void> {
    const work = this.findInnermost();
    if (!work) return;
    const { processing } = work;
    await this.day.model.endProcessing(processing, !processing.preliminary && this.random() < 0.5);
    this.noteEnd(work);
  }

  private noteEnd(work: Work): void {
    const { outer, entries } = work;
    this.close(work);
    if (outer) {
      enter(outer.entries, entries);
      return;
    }
    this.ended.push(...entries.keys());
    const ended = Array.from(entries);
    for (const [entry, id] of ended) if (this.final.has(`S${entry}`)) this.finished.add(withoutVersion(id));
    this.dropPaused((id, entry) => ended.some(([later, other]) => other === id && later > entry));
  }

  async abort(): Promise<void> {
    const work = this.findInnermost();
    if (!work) return;
    await this.day.model.abortProcessing(work.processing);
    this.close(work);
  }

  async pause(): Promise<void> {
    const work = this.findInnermost();
    if (!work || work.outer) return;
    // Work on deleted or newly planned tasks is not paused.
    const versions = this.listVersions();
    if (Object.keys(work.processing.tasks).some((id) => versions.get(withoutVersion(id)) !== id)) return;
    await this.day.model.pauseProcessing(work.processing);
    this.close(work);
    if (work.entries.size > 0) this.paused.push(work);
  }

  async goOn(stop = this.pickStop()): Promise<void> {
    const work = await this.begin(stop);
    if (!work) return;
    await this.day.model.continueProcessing(work.processing, [stop!.taskRefId]);
    // Includes tasks that the back-end has not sent again after the tour was deleted and loaded again.
    const [held] = this.day.model.groupageCache._findTasks({ tra: [stop!.taskRefId] });
    const atStop = new Set(Array.from(withDescendants([held!]), ({ taskRefId }) => taskRefId));
    for (const { entries } of this.paused)
      for (const [entry, id] of entries)
        if (atStop.has(id)) {
          entries.delete(entry);
          work.entries.set(entry, id);
        }
    this.paused = this.paused.filter(({ entries }) => entries.size > 0);
  }

  /** Forgets paused work whose tasks have changed, because the app aborts all of this work. */
  private dropPaused(isOvertaken: (id: string, entry: number) => boolean): void {
    this.paused = this.paused.filter(
      ({ entries }) => !Array.from(entries).some(([entry, id]) => isOvertaken(id, entry)),
    );
  }

  async sort(): Promise<void> {
    const { model } = this.day;
    await model.saveTraPositionNo(model.getGroupageDataForTasks('tra', [], ['tra']), true);
  }

  /** @param push happens before the driver continues any work */
  async restart(push = () => this.replan()): Promise<void> {
    const before = this.open;
    await this.day.restart();
    this.open = [];
    const take = (processing: Processing): Work => {
      const known = this.open.find((work) => work.processing === processing);
      if (known) return known;
      const { stop, entries } = before.find((work) => work.processing.prcId === processing.prcId)!;
      const outer = processing.parentPrcRef && take(processing.parentPrcRef);
      const work = { processing, stop, entries, outer };
      this.open.push(work);
      return work;
    };
    const { model } = this.day;
    const left = model.getResumableProcessings().map(({ prcRef }) => take(prcRef));
    // Ends some of the work without a screen.
    for (const work of this.random() < 0.3 ? left : []) {
      await model.endResumableProcessing(work.processing);
      let ended: Work | undefined = work;
      while (ended && !this.open.some(({ outer }) => outer === ended)) {
        this.noteEnd(ended);
        ended = ended.outer;
      }
    }
    await push();
  }

  async replan(): Promise<void> {
    this.changePlan();
    await this.update();
  }

  /**
   * Registers another vehicle, which fails at first. The device gets no tours until the back-end has accepted the
   * vehicle.
   */
  async changeLorry(): Promise<void> {
    const { backend, model } = this.day;
    backend.prepare('RegisterToDevice', { statusName: 'InternalError' }, 2);
    const other = model.registration.getVehicleNo() === 'V1' ? 'V2' : 'V1';
    await expect(model.registration.setVehicleNo(other, '')).rejects.toThrow();
    this.changePlan();
    await expect(this.day.update()).rejects.toThrow();
    vi.advanceTimersByTime(5 * 60_000);
    await this.update();
  }

  private changePlan(): void {
    const { dispatcher, addConsignment } = this.day;
    const stops = dispatcher.tours.flatMap((tour) => tour.stops);
    // Prefers tasks on which the driver works.
    const touched = new Set(
      [...this.open, ...this.paused].flatMap(({ entries }) => Array.from(entries.values(), withoutVersion)),
    );
    const isTouched = ({ id }: { id: string }) => touched.has(withoutVersion(id));
    const stop = this.pick(stops.filter((each) => each.consignments.some(isTouched))) ?? this.pick(stops)!;
    const job = this.pick(stop.consignments.filter(isTouched)) ?? this.pick(stop.consignments);
    const next = `T4711-${stops.length + 1}`;
    const changes = [
      // The id of the new stop follows from the number of stops. The id of a deleted stop must not be used again.
      () =>
        dispatcher.allTours.some((tour) => tour.stops.some(({ id }) => withoutVersion(id) === next)) ||
        dispatcher.change({ addPickup: 'T4711' }),
      () => addConsignment(stop.id, `${withoutVersion(stop.id)}-9${this.count++}`),
      () => dispatcher.change({ renew: stop.id }),
      () => job && dispatcher.change({ renew: job.id }),
      () => job && dispatcher.change({ remove: job.id }),
      () => {
        const target = this.pick(stops.filter((other) => other !== stop))!;
        const unit = this.pick(job?.packages ?? []);
        const other = this.pick(target.consignments);
        if (unit && other && this.random() < 0.4) dispatcher.change({ move: `${unit.id} to ${other.id}` });
        else if (job) dispatcher.change({ move: `${job.id} to ${target.id}` });
      },
      () => stops.length > 3 && dispatcher.change({ remove: stop.id }),
    ];
    this.pick(changes)!();
  }

  private listVersions(): Map<string, string> {
    return new Map(this.live().map(({ taskRefId }) => [withoutVersion(taskRefId), taskRefId]));
  }

  /** Deletes the tour and loads it again. */
  async reload(): Promise<void> {
    const { model } = this.day;
    const before = this.listVersions();
    if (this.random() < 0.5) await model.deleteGroupageData();
    else await model.deleteGroupageDataByCheckpoint('GROUPAGE_SERVICE_DELIVERY');
    const kept = this.listVersions();
    const push = async () => {
      this.changePlan();
      await this.day.update();
    };
    const gaps = [push, () => this.restart(push), () => this.day.holdAnswer(push), () => undefined];
    await this.pick(gaps)!();
    await model.requestGroupageServerData();
    await model.triggerDataTransmission();
    // The back-end does not always send a task again that it has sent before. Paused work on such a task stays paused,
    // so the task must not look like a changed one.
    const after = this.listVersions();
    const paused = await model.repository.getProcessingsBySendState(SendState.SEND_STATE_PAUSED);
    for (const { processing, entries } of this.paused)
      for (const id of paused.includes(processing.prcId) ? entries.values() : [])
        if (!after.has(withoutVersion(id))) before.delete(withoutVersion(id));
    this.follow(before, kept);
  }

  private async update(): Promise<void> {
    const before = this.listVersions();
    const { enablePausedProcessing } = this.day.model.mdSettings.getSettings('core.groupage');
    const steps = ['begin', 'report', 'end', 'abort', enablePausedProcessing ? 'pause' : 'report'] as const;
    // The driver continues to work while the app waits for the answer.
    if (this.random() < 0.3) this.day.holdAnswer(() => this[this.pick(steps)!]());
    await this.day.update();
    this.follow(before);
  }

  /**
   * Updates the expected work when tasks have got a new version. A silent update moves the work to the new version.
   * Otherwise, the work stays with the old version, and is aborted if it was paused.
   *
   * @param kept the versions that were still there when the new ones came
   */
  private follow(before: Map<string, string>, kept = before): void {
    const after = this.listVersions();
    const { silentUpdateRule } = this.day.model.mdSettings.getSettings('core.groupage');
    const isMoved = (item: string) => silentUpdateRule.job === 'true' && kept.has(item) && after.has(item);
    this.dropPaused(
      (id) =>
        before.get(withoutVersion(id)) !== after.get(withoutVersion(id)) && !isMoved(withoutVersion(id)),
    );
    for (const { entries } of [...this.open, ...this.paused])
      for (const [entry, id] of entries)
        if (id === before.get(withoutVersion(id)) && isMoved(withoutVersion(id)))
          entries.set(entry, after.get(withoutVersion(id))!);
  }

  /**
   * Checks the state after each step: deferred updates are applied, and paused work is still there unless its tasks
   * have changed.
   */
  async check(): Promise<void> {
    const waiting = this.day.routes().filter((route) => route === 'tourTriggerUpdate').length;
    if (waiting > this.updates) {
      this.updates = waiting;
      await this.update();
    }
    const paused = await this.day.model.repository.getProcessingsBySendState(SendState.SEND_STATE_PAUSED);
    expect(this.paused.map(({ processing }) => processing.prcId).sort()).toEqual(paused.sort());
    await this.day.readStatuses(...this.live().map(({ taskRefId }) => taskRefId));
    this.collectStatuses();
  }

  /**
   * Collects the statuses that the back-end has received. Expects that no stop with accepted consignments is closed,
   * unless other consignments may have replaced them.
   */
  private collectStatuses(): void {
    const { dispatcher, model } = this.day;
    const { statuses } = this.day.takeReports();
    this.received.push(...statuses);
    if (model.mdSettings.getSettings('core.groupage').updateReplaceRule.job) return;
    const answers = dispatcher.answersOf('');
    const stops = dispatcher.tours.flatMap((tour) => tour.stops);
    const full = stops.filter((stop) => stop.consignments.some(({ id }) => answers.last(id) === 'MAD'));
    expect(full.filter(({ id }) => statuses.includes(`${id} ATCL`)).map(({ id }) => id)).toEqual([]);
  }

  /** Ends all work. */
  async finish(): Promise<void> {
    while (this.open.length > 0) await this.end();
    await this.check();
    for (const stop of this.live().filter((task) => task.getLevel() === 'tra')) {
      await this.goOn(stop);
      while (this.open.length > 0) await this.end();
    }
    await this.check();
    await this.update();
    this.comparePlans();
    // The database must have the same tours.
    await this.day.restart();
    this.comparePlans();
    // Confirms all preliminary work.
    const { model } = this.day;
    const set = model.getGroupageDataForTasks('tra', [], taskLevels);
    const values: Record<string, string> = {};
    for (const { taskRefId } of this.live(set)) values[taskRefId] = 'END';
    const processing = await model.beginProcessing();
    enterStatuses(set, values, 1100);
    await model.saveStatusWithinProcessing(set, processing);
    await model.endProcessing(processing, true);
    await model.triggerDataTransmission();
  }

  /**
   * Compares the tours of the device with the plan. Deleted consignments are left only if the driver has finished them,
   * and all accepted ones are there.
   */
  private comparePlans(): void {
    const { dispatcher, model } = this.day;
    const stops = dispatcher.tours.flatMap((tour) => tour.stops);
    const jobs = stops.flatMap((stop) => stop.consignments);
    const planned = new Set(jobs.map(({ id }) => withoutVersion(id)));
    const left = this.live().filter((task) => task.getLevel() === 'job');
    // A task that has replaced another one has the status of that one.
    const isFinished = ({ taskRefId, currentStatus: { value } }: Task) =>
      this.finished.has(withoutVersion(taskRefId)) ||
      (this.final.has(value) && this.ended.includes(Number(value.slice(1))));
    const lost = left.filter((task) => !planned.has(withoutVersion(task.taskRefId)) && !isFinished(task));
    expect(lost.map(({ taskRefId }) => taskRefId)).toEqual([]);
    const answers = dispatcher.answersOf('');
    const { updateReplaceRule } = model.mdSettings.getSettings('core.groupage');
    const held = model.groupageCache._data.getIdMap();
    const check = (task: Task | undefined, id: string, parent: string) => {
      if (answers.last(id) !== 'MAD' || (updateReplaceRule.job && task?.toTime)) return;
      const places = parentsOf(task!).filter(({ toTime }) => !toTime);
      expect([id, ...places.map(({ taskRefId }) => withoutVersion(taskRefId))]).toEqual([
        id,
        withoutVersion(parent),
      ]);
      expect([id, task!.toTime]).toEqual([id, null]);
    };
    for (const stop of stops) for (const { id } of stop.consignments) check(held.job[id], id, stop.id);
    // Packages of a refused consignment belong to its former version.
    for (const job of jobs.filter(({ id }) => answers.last(id) === 'MAD'))
      for (const { id } of job.packages) check(held.uni[id], id, job.id);
  }

  compare(): void {
    this.collectStatuses();
    const received = this.received.filter((line) => / S\d+$/.test(line));
    expect(new Set(received).size).toBe(received.length);
    const entries = new Set(received.map((line) => Number(line.split(' S')[1])));
    const sort = (list: Iterable<number>) => Array.from(list).sort((a, b) => a - b);
    expect(sort(entries)).toEqual(sort(this.ended));
  }
}
