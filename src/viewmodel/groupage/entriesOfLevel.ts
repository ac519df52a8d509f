import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { isTask } from '../../model/utils/groupage';
import type { Entry } from './findSuccessor';

type Lists = Partial<Record<string, () => readonly Task[]>>;

/** Returns the relatives of an entry on a level, or undefined if the entry has no list for this level. */
export const tasksOfLevel = (entry: Entry | GroupageSet, level: string): readonly Task[] | undefined =>
  (entry as unknown as Lists)[level]?.();

/** Returns a list of the set by its name: tasks, or stops that are shown as one. */
export const entriesOfLevel = (set: GroupageSet, level: string): readonly Entry[] =>
  tasksOfLevel(set, level) ?? [];

/** Returns the entry if it is a task, or undefined for stops that are shown as one. */
export const taskOf = (entry?: Entry | null): Task | undefined =>
  entry && isTask(entry) ? (entry as Task) : undefined;
