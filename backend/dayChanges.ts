/** What a dispatcher changes while the driver is on his way. */
import { Refusal } from './refusal';
import { customers, itemOf, type PlannedConsignment, type PlannedStop, type PlannedTour } from './tours';

type Plan = readonly PlannedTour[];

const nextVersion = (id: string): string => `${itemOf(id)}@${Number(id.split('@')[1] ?? 1) + 1}`;

interface Planned {
  id: string;
}

/** Changes the one task with the id, or leaves it out, wherever it stands. */
function changeTask(plan: Plan, id: string, change: <Task extends Planned>(task: Task) => Task | null): Plan {
  let isFound = false;
  const visit = <Task extends Planned>(tasks: readonly Task[], visitChildren: (task: Task) => Task): Task[] =>
    tasks.flatMap((task) => {
      if (task.id !== id) return [visitChildren(task)];
      isFound = true;
      return change(task) ?? [];
    });
  const visitJob = (job: PlannedConsignment) => ({
    ...job,
    packages: visit(job.packages, (unit) => unit),
  });
  const visitStop = (stop: PlannedStop) => ({ ...stop, consignments: visit(stop.consignments, visitJob) });
  const changed = visit(plan, (tour) => ({ ...tour, stops: visit(tour.stops, visitStop) }));
  if (!isFound) throw new Refusal('InvalidData', `There is no task ${id}`);
  return changed;
}

/** A new stop at the end of the tour, where one package is to be picked up. */
function addPickup(tour: PlannedTour): PlannedTour {
  const position = tour.stops.length + 1;
  const id = `${tour.id}-${position}`;
  const label = `${tour.no}${String(position).padStart(2, '0')}01`;
  const packages = [{ id: `${id}-1-1`, label: `${label}001`, packing: 'EP', weight: 80 }];
  const stop: PlannedStop = {
    id,
    checkpoint: 'GROUPAGE_SERVICE_PICKUP',
    place: customers[position % customers.length]!,
    arrival: '15:30',
    consignments: [{ id: `${id}-1`, label, packages }],
  };
  return { ...tour, stops: [...tour.stops, stop] };
}

/** By their names in a request of people, each with the id of a task. */
export const dayChanges = {
  /** The plan of the task is another one now. All below it stays with it. */
  renew: (plan: Plan, id: string): Plan =>
    changeTask(plan, id, (task) => ({ ...task, id: nextVersion(task.id) })),
  remove: (plan: Plan, id: string): Plan => changeTask(plan, id, () => null),
  /** To a tour. */
  addPickup: (plan: Plan, id: string): Plan => plan.map((tour) => (tour.id === id ? addPickup(tour) : tour)),
};
