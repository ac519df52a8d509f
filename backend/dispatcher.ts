import { DeviceAnswers } from './deviceAnswers';
import { type HostLevel, type HostTask, type HostTours, hostLists, hostTours, NEUTRAL } from './hostTours';
import { type Addressee, planChanges, reroute } from './planChanges';
import { invalid, notFound } from './refusal';
import { dayTour, type PlannedTour, withoutVersion } from './tours';

/** All levels, from tours down to packages. */
const levels = Object.keys(hostLists) as HostLevel[];

export interface Search {
  level: HostLevel;
  isWanted: (task: HostTask) => boolean;
  /**
   * The level whose tasks are returned with everything below them. With "JOB", a search for a package returns its whole
   * consignment. The default is `level`.
   */
  completeLevel?: HostLevel;
  /** Such as "2026-12-24"; by default today. */
  day?: string;
  /** Only includes tasks with this checkpoint, and their tours. */
  checkpoint?: string;
}

/** The changes that a device has not answered yet. */
export interface HostUpdate {
  GroupageService: HostTours;
  GroupageServiceDelete: HostTours;
  GroupageServiceReroute: HostTours;
  GroupageServiceStatusSync: HostTours;
}

/**
 * A flag of `State`: the device already has the task. The answer only contains it because new tasks below it refer to
 * it.
 */
const SENT_TO_DEVICE = 8;

const forLists = (tours: HostTours, change: (tasks: HostTask[]) => HostTask[]): HostTours => ({
  ProcessElementList: change(tours.ProcessElementList),
  TransactionElementList: change(tours.TransactionElementList),
  JobElementList: change(tours.JobElementList),
  UnitElementList: change(tours.UnitElementList),
  MappingElementList: tours.MappingElementList,
});

/** Returns the wanted tasks and the relations between them. */
function select(tours: HostTours, isWanted: (task: HostTask) => boolean): HostTours {
  const ids = new Set<string>();
  const selected = forLists(tours, (tasks) => tasks.filter(isWanted));
  for (const level of levels) for (const { MappingId } of selected[hostLists[level]]) ids.add(MappingId);
  return {
    ...selected,
    MappingElementList: tours.MappingElementList.filter(
      ({ Parent, Child }) => ids.has(Parent.MappingId) && ids.has(Child.MappingId),
    ),
  };
}

/** Plans the tours, and knows the state of each task. */
export class Dispatcher {
  /** All plans so far, the current one last. A plan is used for every day, with the same ids. */
  private readonly plans: (readonly PlannedTour[])[] = [[dayTour]];
  private readonly answers = new Map<string, DeviceAnswers>();
  /** Statuses that were not set by the devices, by task id. */
  private readonly statuses = new Map<string, { Value: string; DateTime: string }>();
  /** The last status that a device has reported, by task id. */
  private readonly reported = new Map<string, { value: string; time: string }>();
  /** Called when there is something new for the devices. */
  onChange?: () => void;
  onPlan?: (tours: readonly PlannedTour[]) => void;

  get tours(): readonly PlannedTour[] {
    return this.plans.at(-1)!;
  }

  set tours(tours: readonly PlannedTour[]) {
    this.plans.push(tours);
    this.onPlan?.(tours);
    this.onChange?.();
  }

  /** The tours of all plans, because devices may still have earlier ones. */
  get allTours(): readonly PlannedTour[] {
    return this.plans.flat();
  }

  /** @param change names of changes, each with the id of a task: `{ remove: 'T4711-4-1' }` */
  change(change: { [Name in keyof typeof planChanges]?: string }): void {
    let { tours } = this;
    const changes = Object.entries(change);
    const names = Object.keys(planChanges);
    if (changes.length === 0) throw invalid(`A change is one of ${names.join(', ')}`);
    for (const [name, id] of changes) {
      if (!names.includes(name)) throw notFound(`change ${name}, only ${names.join(', ')}`);
      tours = planChanges[name as keyof typeof planChanges](tours, id, this.allTours);
    }
    this.tours = tours;
  }

  /** Moves stops to the tour of an addressee. Returns the id of that tour. */
  reroute(stopIds: readonly string[], addressee: Addressee): string {
    const { tours, id } = reroute(this.tours, stopIds, addressee);
    this.tours = tours;
    return id;
  }

  /** Stores a status that a device has reported. */
  storeStatus(id: string, value: string, time: string): void {
    this.reported.set(id, { value, time });
  }

  /** Sets a status that the devices do not know yet. */
  report(id: string, Value: string): void {
    this.statuses.set(id, { Value, DateTime: new Date().toISOString() });
    for (const answers of this.answers.values()) answers.forgetStatus(id);
    this.onChange?.();
  }

  answersOf(device: string): DeviceAnswers {
    const known = this.answers.get(device) ?? new DeviceAnswers();
    this.answers.set(device, known);
    return known;
  }

  /**
   * Returns everything that is new for a device.
   *
   * @param isWanted whether a tour is for this device
   * @param isFull whether to include tasks that the device has already answered
   */
  updateFor(device: string, isWanted: Search['isWanted'], isFull: boolean, day?: string): HostUpdate {
    const answers = this.answersOf(device);
    const planned = this.find({ level: 'PROCESS', isWanted, day });
    const isNew = ({ TaskId }: HostTask) => isFull || !answers.knows(TaskId);
    const named = new Set<string>();
    for (const level of levels)
      for (const task of planned[hostLists[level]]) if (isNew(task)) named.add(task.MappingId);
    // Begins with the lowest level, so that the parents of parents are included, too.
    for (const { Parent, Child } of [...planned.MappingElementList].reverse())
      if (named.has(Child.MappingId)) named.add(Parent.MappingId);

    const items = new Set<string>();
    for (const level of levels)
      for (const { TaskId } of planned[hostLists[level]]) items.add(withoutVersion(TaskId));
    const gone = new Set(answers.findGone(items));
    const others = new Set<string>();
    const current = this.planFor(day);
    for (const level of levels) for (const { TaskId } of current[hostLists[level]]) others.add(TaskId);
    const all = hostTours(this.allTours, new Date());
    return {
      GroupageService: forLists(
        select(planned, ({ MappingId }) => named.has(MappingId)),
        (tasks) =>
          tasks.map((task) => (isNew(task) ? task : { ...task, State: task.State | SENT_TO_DEVICE })),
      ),
      GroupageServiceDelete: select(all, ({ TaskId }) => gone.has(TaskId) && !others.has(TaskId)),
      GroupageServiceReroute: select(all, ({ TaskId }) => gone.has(TaskId) && others.has(TaskId)),
      GroupageServiceStatusSync: forLists(
        select(planned, ({ TaskId }) => this.statuses.has(TaskId) && !answers.knowsStatus(TaskId)),
        (tasks) =>
          tasks.map((task) => ({ ...task, Status: { ...task.Status, ...this.statuses.get(task.TaskId) } })),
      ),
    };
  }

  /**
   * Returns the plan of a day with the statuses that devices have reported on that day. Statuses of other days are left
   * out, because the tasks have the same ids every day.
   */
  planFor(day?: string): HostTours {
    const date = day ? new Date(`${day}T00:00`) : new Date();
    const tours = hostTours(this.tours, date);
    for (const task of levels.flatMap((level) => tours[hostLists[level]])) {
      const { value, time } = this.reported.get(task.TaskId) ?? {};
      if (time && new Date(time).toDateString() === date.toDateString())
        task.LastRelevantDeviceStatus = { Value: value };
    }
    return tours;
  }

  /** Returns the matching tasks with everything above them, up to their tours. */
  find({ level, isWanted, completeLevel = level, day, checkpoint }: Search): HostTours {
    for (const name of [level, completeLevel]) if (!levels.includes(name)) throw notFound(`level ${name}`);
    const all = this.planFor(day);
    const [parents, children] = [new Map<string, string[]>(), new Map<string, string[]>()];
    for (const { Parent, Child } of all.MappingElementList) {
      parents.set(Child.MappingId, [...(parents.get(Child.MappingId) ?? []), Parent.MappingId]);
      const siblings = children.get(Parent.MappingId);
      if (siblings) siblings.push(Child.MappingId);
      else children.set(Parent.MappingId, [Child.MappingId]);
    }
    const isThere = ({ Checkpoint }: HostTask) => !checkpoint || [checkpoint, NEUTRAL].includes(Checkpoint);
    const levelsUp = levels.indexOf(level) - levels.indexOf(completeLevel);

    const found = new Set<string>();
    const follow = (ids: string[], next: Map<string, string[]>) => {
      for (const id of ids) {
        found.add(id);
        follow(next.get(id) ?? [], next);
      }
    };
    let ids = all[hostLists[level]]
      .filter((task) => isThere(task) && isWanted(task))
      .map((task) => task.MappingId);
    follow(ids, parents);
    for (let up = 0; up < levelsUp; up += 1) ids = ids.flatMap((id) => parents.get(id) ?? []);
    follow(ids, children);

    return select(all, (task) => found.has(task.MappingId) && isThere(task));
  }
}
