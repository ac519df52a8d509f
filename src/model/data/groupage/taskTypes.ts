import { type ObservableArray, observableArray } from 'knockout';
import type { Job } from '../task/job';
import type { Process } from '../task/process';
import type { Transaction } from '../task/transaction';
import type { Unit } from '../task/unit';

export interface TasksByLevel {
  pro: Process;
  tra: Transaction;
  job: Job;
  uni: Unit;
}

export type Task = TasksByLevel[keyof TasksByLevel];
export type ParentLevel = Exclude<keyof TasksByLevel, 'uni'>;
export type ParentTask = Process | Transaction | Job;
export type ChildTask = Transaction | Job | Unit;

/** An observable list. Calling it returns a collection, which has further methods. */
export type TaskList<List extends unknown[]> = { (): List; peek(): List } & ObservableArray<List[number]>;

export const makeList = <List extends unknown[]>(list: List): TaskList<List> =>
  observableArray(list) as unknown as TaskList<List>;

/** The tasks of each level by their ids. */
export type IdMap = { [Level in keyof TasksByLevel]: Record<string, TasksByLevel[Level]> };

/** The same as `IdMap`, but levels may be missing. */
export type ChangedMap = { [Level in keyof TasksByLevel]?: Record<string, TasksByLevel[Level]> };

/** Makes maps without a prototype, because an id can be any text. */
export const makeIdMap = (): IdMap => ({
  pro: Object.create(null),
  tra: Object.create(null),
  job: Object.create(null),
  uni: Object.create(null),
});
