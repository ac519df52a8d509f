import { isAnswer } from './deviceAnswers';
import type { Dispatcher } from './dispatcher';
import { type HostLevel, hostLists, idsOf } from './hostTours';
import { notFound } from './refusal';
import type { TourFileWriter } from './tourFileWriter';

interface StatusDetails {
  ContainerRefId?: string;
  Remark?: string;
  Signer?: { Name?: string };
}

/** A task that the app adds or reports on. */
interface HostElement {
  /** Identifies the task within the request. */
  MappingId?: string | null;
  TaskId?: string | null;
  AddInfoHost?: { RefIdLabel?: string; StopAddress?: { Name1?: string } };
  ComObj?: { Tour?: string };
  Status?: { Value: string; DateTime: string; StatusAddInfo: StatusDetails };
}

type HostElements = { [List in (typeof hostLists)[HostLevel]]?: HostElement[] };

export interface HostAdditions extends HostElements {
  MappingElementList: { Parent: { MappingId: string }; Child: { MappingId: string } }[];
}

export interface HostStatuses extends HostElements {
  /** Data that several statuses have in common. */
  ContainerElementList?: { StatusAddInfo: StatusDetails }[];
}

/** A task with a readable name and the number of its tour. */
interface KnownTask {
  id: string;
  name: string;
  tour: string;
}

export interface ReportedStatus extends KnownTask {
  value: string;
  time: string;
  remark?: string;
  signer?: string;
}

/** A processing. `refId` is the `RefId` of its tour, or null if the processing has ended. */
export type ProcessingState = [identifier: string, refId: string | null];

/** The new tasks and statuses of a request. */
export interface Report {
  device: string;
  added: readonly KnownTask[];
  statuses: readonly ReportedStatus[];
}

const levels = Object.keys(hostLists) as HostLevel[];

const elementsOf = (tasks: HostElements): HostElement[] =>
  levels.flatMap((level) => tasks[hostLists[level]] ?? []);

/** The back-end gives added tasks new ids, so that tests notice an app that still uses its own ones. */
const ADDED = 'ADDED-';

type KnownTasks = ReadonlyMap<string | null | undefined, KnownTask>;

/** Returns the added tasks by their mapping ids, together with the known tasks to which they were added. */
function placeTasks(additions: HostAdditions, known: KnownTasks): KnownTasks {
  const parents = new Map<string, string>();
  for (const { Parent, Child } of additions.MappingElementList)
    parents.set(Child.MappingId, Parent.MappingId);
  const placed = new Map<string, KnownTask>();
  for (const { MappingId, TaskId, AddInfoHost, ComObj } of elementsOf(additions)) {
    if (!MappingId) throw notFound('mapping id');
    const { RefIdLabel = '', StopAddress } = AddInfoHost ?? {};
    const tour = placed.get(parents.get(MappingId) ?? '')?.tour ?? ComObj?.Tour ?? RefIdLabel;
    const added = { id: ADDED + MappingId, name: `New: ${StopAddress?.Name1 || RefIdLabel}`, tour };
    const task = TaskId ? known.get(TaskId) : added;
    if (!task) throw notFound(`task ${TaskId}`);
    placed.set(MappingId, task);
  }
  for (const id of [...parents.keys(), ...parents.values()])
    if (!placed.has(id)) throw notFound(`element with the mapping id ${id}`);
  return placed;
}

/**
 * Returns each status with the record that is stored for it. If several statuses share their details and pictures, only
 * the first record contains these.
 */
function readStatuses(list: HostStatuses, placed: KnownTasks, known: KnownTasks) {
  const containers = new Map<string | undefined, StatusDetails>();
  for (const { StatusAddInfo } of list.ContainerElementList ?? [])
    containers.set(StatusAddInfo.ContainerRefId, StatusAddInfo);
  const shown = new Set<string>();
  return elementsOf(list).map(({ MappingId, TaskId, Status }): [ReportedStatus, object] => {
    const task = placed.get(MappingId) ?? known.get(TaskId);
    if (!task || !Status) throw notFound(`task ${TaskId ?? MappingId}`);
    const { ContainerRefId = '', Remark: remark } = Status.StatusAddInfo;
    const container = containers.get(ContainerRefId);
    if (ContainerRefId && !container) throw notFound(`container ${ContainerRefId}`);
    const record = shown.has(ContainerRefId) ? [Status] : [Status, container];
    shown.add(ContainerRefId);
    const { Value: value, DateTime: time } = Status;
    return [{ ...task, value, time, remark, signer: container?.Signer?.Name }, record];
  });
}

/** Tasks and statuses from the drivers. If a part of a request is unknown, the whole request is refused. */
export class Reports {
  /** Tasks that drivers have added, in the order of their arrival. */
  readonly added: KnownTask[] = [];
  readonly statuses: ReportedStatus[] = [];
  /** Open processings: the `refId` of the tour, by identifier. */
  readonly processings = new Map<string, string>();
  onReport?: (report: Report) => void;
  onProcessing?: (...processing: ProcessingState) => void;

  constructor(
    private readonly dispatcher: Dispatcher,
    private readonly received?: TourFileWriter,
  ) {}

  /** Stores new tasks and statuses. Returns the added tasks and their parents, with their ids. */
  async take(
    additions?: HostAdditions | null,
    statuses: readonly HostStatuses[] = [],
    device = '',
  ): Promise<HostElements> {
    const known = new Map(this.listTasks().map((task) => [task.id, task]));
    const placed = additions ? placeTasks(additions, known) : new Map<string, KnownTask>();
    const reported = statuses.flatMap((list) => readStatuses(list, placed, known));

    const report = {
      device,
      added: [...placed.values()].filter(({ id }) => !known.has(id)),
      statuses: reported.map(([status]) => status),
    };
    this.addReport(report);
    this.onReport?.(report);
    for (const [status, pictures] of reported)
      if (!isAnswer(status.value)) await this.received?.write(status, pictures);
    const answer: HostElements = {};
    for (const level of levels)
      answer[hostLists[level]] = (additions?.[hostLists[level]] ?? []).map(({ MappingId }) => ({
        MappingId,
        ...idsOf(placed.get(MappingId)!.id),
      }));
    return answer;
  }

  addReport({ device, added, statuses }: Report): void {
    this.added.push(...added);
    for (const status of statuses) {
      const { id, value, time } = status;
      if (isAnswer(value)) this.dispatcher.answersOf(device).add(id, value);
      else {
        this.statuses.push(status);
        this.dispatcher.storeStatus(id, value, time);
      }
    }
  }

  /**
   * Refuses the request if there is no task with one of these ids.
   *
   * @param name the kind of the ids
   */
  check(name: 'TaskId' | 'RefId', ids: readonly string[]): void {
    const known = new Set(this.listTasks().map(({ id }) => idsOf(id)[name]));
    const missing = ids.find((id) => !known.has(id));
    if (missing !== undefined) throw notFound(`task ${missing}`);
  }

  setProcessing(...processing: ProcessingState): void {
    const [identifier, refId] = processing;
    if (refId === null) this.processings.delete(identifier);
    else this.processings.set(identifier, refId);
    this.onProcessing?.(...processing);
  }

  checkProcessing(identifier: string): void {
    if (!this.processings.has(identifier)) throw notFound(`open processing ${identifier}`);
  }

  private listTasks(): KnownTask[] {
    const tasks = [...this.added];
    for (const { id, no: tour, stops } of this.dispatcher.allTours) {
      tasks.push({ id, name: 'Tour', tour });
      for (const { id, place, consignments } of stops) {
        tasks.push({ id, name: place.name, tour });
        for (const { id, label, packages } of consignments) {
          tasks.push({ id, name: `Consignment ${label} for ${place.name}`, tour });
          for (const { id, label } of packages) tasks.push({ id, name: `Package ${label}`, tour });
        }
      }
    }
    return tasks;
  }
}
