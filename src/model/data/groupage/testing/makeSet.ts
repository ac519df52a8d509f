import { Job } from '../../task/job';
import { Process } from '../../task/process';
import { Relation } from '../../task/relation';
import { Transaction } from '../../task/transaction';
import { Unit } from '../../task/unit';
import { GroupageSet } from '../groupageSet';
import type { Task } from '../taskTypes';

const levels = {
  T: { type: Process, level: 'pro' },
  S: { type: Transaction, level: 'tra' },
  J: { type: Job, level: 'job' },
  U: { type: Unit, level: 'uni' },
};

const levelOf = (id: string) => levels[id[0] as keyof typeof levels];

/** Makes a task. The first letter of its id determines the level: tour, stop, job or unit. */
export function makeTask(id: string): Task {
  return Object.assign(new (levelOf(id).type)(), { _id: id, taskRefId: id });
}

/** Makes a set of related tasks: "T1-S1" puts the stop S1 into the tour T1. */
export function makeSet(pairs: readonly string[], set = new GroupageSet()): GroupageSet {
  for (const pair of pairs) {
    const [parent, child] = pair.split('-') as [string, string];
    set.addRel(new Relation(parent, child), levelOf(parent).level);
  }
  for (const id of new Set(pairs.flatMap((pair) => pair.split('-')))) set.addItem(makeTask(id));
  return set;
}

export const idsOf = (tasks: Iterable<{ getId(): unknown }>): string =>
  Array.from(tasks, (task) => task.getId()).join(' ');
