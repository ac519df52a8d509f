/** Changes that a dispatcher makes while the driver is on the road. */
import { invalid, notFound } from './refusal';
import {
  customers,
  type PlannedConsignment,
  type PlannedStop,
  type PlannedTour,
  withoutVersion,
} from './tours';

type Plan = readonly PlannedTour[];

const nextVersion = (id: string): string => `${withoutVersion(id)}@${Number(id.split('@')[1] ?? 1) + 1}`;

interface Planned {
  id: string;
}

/**
 * Changes or removes the task with this id, at any level. An id without a version matches every version of the task.
 */
function changeTask(plan: Plan, id: string, change: <Task extends Planned>(task: Task) => Task | null): Plan {
  let isFound = false;
  const visit = <Task extends Planned>(tasks: readonly Task[], visitChildren: (task: Task) => Task): Task[] =>
    tasks.flatMap((task) => {
      if (task.id !== id && withoutVersion(task.id) !== id) return [visitChildren(task)];
      isFound = true;
      return change(task) ?? [];
    });
  const visitJob = (job: PlannedConsignment) => ({
    ...job,
    packages: visit(job.packages, (unit) => unit),
  });
  const visitStop = (stop: PlannedStop) => ({ ...stop, consignments: visit(stop.consignments, visitJob) });
  const changed = visit(plan, (tour) => ({ ...tour, stops: visit(tour.stops, visitStop) }));
  if (!isFound) throw notFound(`task ${id}`);
  return changed;
}

/**
 * Adds a stop with one package to pick up at the end of the tour.
 *
 * @param earlier all plans of the tour, so that the id of a removed stop is not used again
 */
function addPickup(tour: PlannedTour, earlier: Plan): PlannedTour {
  const numbers = earlier.flatMap(({ stops }) =>
    stops.map(({ id }) => Number(withoutVersion(id).split('-')[1])),
  );
  const position = Math.max(0, ...numbers) + 1;
  const id = `${withoutVersion(tour.id)}-${position}`;
  const label = `${tour.no}${String(position).padStart(2, '0')}01`;
  const packages = [{ id: `${id}-1-1`, label: `${label}001`, packing: 'EP', weight: 80 }];
  const stop: PlannedStop = {
    id,
    checkpoint: 'GROUPAGE_SERVICE_PICKUP',
    place: customers[(tour.stops.length + 1) % customers.length]!,
    arrival: '15:30',
    consignments: [{ id: `${id}-1`, label, packages }],
  };
  return { ...tour, stops: [...tour.stops, stop] };
}

/** The members of a tour, a stop and a consignment that contain the next level. Packages contain nothing. */
const contents = ['stops', 'consignments', 'packages'];

function depthOf(task: Planned): number {
  const depth = contents.findIndex((name) => name in task);
  return depth < 0 ? contents.length : depth;
}

/** @param text such as "T4711-3-1 to T4711-4" */
function move(plan: Plan, text: string): Plan {
  const [id = '', target = ''] = text.split(' to ');
  let moved: Planned | undefined;
  const others = changeTask(plan, id, (task) => {
    moved ??= task;
    return null;
  });
  return changeTask(others, target, (parent) => {
    if (depthOf(moved!) !== depthOf(parent) + 1) throw invalid(`${id} cannot stand below ${target}`);
    const name = contents[depthOf(parent)]!;
    const children = (parent as unknown as Record<string, Planned[]>)[name]!;
    return { ...parent, [name]: [...children, { ...moved, id: nextVersion(moved!.id) }] };
  });
}

/** The changes by their names. All but `move` get the id of a task. */
export const planChanges = {
  /** Gives the task a new version. Everything below it stays the same. */
  renew: (plan: Plan, id: string): Plan =>
    changeTask(plan, id, (task) => ({ ...task, id: nextVersion(task.id) })),
  remove: (plan: Plan, id: string): Plan => changeTask(plan, id, () => null),
  /**
   * Moves a task with everything below it, and gives the task a new version. "T4711-3-1 to T4711-4" moves a consignment
   * from the third stop to the fourth.
   */
  move,
  /** Adds a pickup to the tour with this id. */
  addPickup: (plan: Plan, id: string, allTours: Plan): Plan => {
    const isThis = (tour: Planned) => withoutVersion(tour.id) === withoutVersion(id);
    if (!plan.some(isThis)) throw notFound(`tour ${id}`);
    return plan.map((tour) => (isThis(tour) ? addPickup(tour, allTours.filter(isThis)) : tour));
  },
};

export interface Addressee {
  Branch?: string;
  Tour?: string;
}

/** Moves stops to the tour of an addressee. Creates the tour if there is none. */
export function reroute(plan: Plan, stopIds: readonly string[], { Branch, Tour }: Addressee) {
  const isMoved = ({ id }: Planned) => stopIds.includes(id);
  const source = plan.find(({ stops }) => stops.some(isMoved));
  if (!source) throw notFound('stop to reroute');
  const moved = plan.flatMap(({ stops }) => stops.filter(isMoved));
  const branch = Branch || source.branch;
  const no = Tour || branch;
  const isTarget = (tour: PlannedTour) => tour.no === no && tour.branch === branch;
  const others = plan.map((tour) => ({ ...tour, stops: tour.stops.filter((stop) => !isMoved(stop)) }));
  // Tours of different branches can have the same number.
  const ids = [`T${no}`, `T${branch}.${no}`];
  const id = ids.find((free) => !plan.some((tour) => withoutVersion(tour.id) === free))!;
  const target = others.find(isTarget) ?? { ...source, id, no, branch, stops: [] };
  if (!others.includes(target)) others.push(target);
  target.stops.push(...moved);
  return { tours: others, id: target.id };
}
