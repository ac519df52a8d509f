import { type HostLevel, type HostTask, type HostTours, hostLists, hostTours } from './hostTours';
import { Refusal } from './operations';
import { dayTour, type PlannedTour } from './tours';

/** From above. */
const levels = Object.keys(hostLists) as HostLevel[];

export interface Search {
  level: HostLevel;
  isWanted: (task: HostTask) => boolean;
  /** From this level on, everything that belongs to what was found comes with it; otherwise from its own. */
  completeLevel?: HostLevel;
  /** "2026-12-24"; today without it. */
  day?: string;
}

/** Plans the tours, and knows where every task of them stands. */
export class Dispatcher {
  /** Every day is planned alike, and with the same ids. */
  tours: readonly PlannedTour[] = [dayTour];

  planFor(day?: string): HostTours {
    return hostTours(this.tours, day ? new Date(`${day}T00:00`) : new Date());
  }

  /** Gives the tasks with the way up to their tours. */
  find({ level, isWanted, completeLevel = level, day }: Search): HostTours {
    for (const name of [level, completeLevel])
      if (!levels.includes(name)) throw new Refusal('InvalidData', `There is no level ${name}`);
    const all = this.planFor(day);
    const [parents, children] = [new Map<string, string[]>(), new Map<string, string[]>()];
    for (const { Parent, Child } of all.MappingElementList) {
      parents.set(Child.MappingId, [...(parents.get(Child.MappingId) ?? []), Parent.MappingId]);
      const siblings = children.get(Parent.MappingId);
      if (siblings) siblings.push(Child.MappingId);
      else children.set(Parent.MappingId, [Child.MappingId]);
    }
    const levelsUp = levels.indexOf(level) - levels.indexOf(completeLevel);

    const found = new Set<string>();
    const follow = (ids: string[], next: Map<string, string[]>) => {
      for (const id of ids) {
        found.add(id);
        follow(next.get(id) ?? [], next);
      }
    };
    let ids = all[hostLists[level]].filter(isWanted).map((task) => task.MappingId);
    follow(ids, parents);
    for (let up = 0; up < levelsUp; up += 1) ids = ids.flatMap((id) => parents.get(id) ?? []);
    follow(ids, children);

    const isFound = ({ MappingId }: { MappingId: string }) => found.has(MappingId);
    return {
      ProcessElementList: all.ProcessElementList.filter(isFound),
      TransactionElementList: all.TransactionElementList.filter(isFound),
      JobElementList: all.JobElementList.filter(isFound),
      UnitElementList: all.UnitElementList.filter(isFound),
      MappingElementList: all.MappingElementList.filter(
        ({ Parent, Child }) => isFound(Parent) && isFound(Child),
      ),
    };
  }
}
