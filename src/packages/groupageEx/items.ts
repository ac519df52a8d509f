import { listOf } from '../../core/oneOrMore';
import { evaluateSetting } from '../../core/settingsExpression';
import type { Job } from '../../model/data/task/job';
import type { TaskLevel } from '../../model/data/taskLevel';

/**
 * A stop, a consignment or a package. All have the type of a consignment, which has the most fields. Some of them are
 * undefined for stops and packages.
 */
export type Item = Job;

/** A single task, or the set of a module. `owner.job()` returns its consignments, and so on for each level. */
interface Owner {
  readonly [level: string]: unknown;
}

export type Items = Item | readonly Item[] | null | undefined;

export const toItems = (items: Items): readonly Item[] => (items ? listOf(items) : []);

const isLevel = (level: unknown): level is TaskLevel =>
  level === 'pro' || level === 'tra' || level === 'job' || level === 'uni';

/**
 * Returns the tasks of a level that belong to an owner. If the owner is a task of this level itself, returns only the
 * owner.
 */
export function tasksOf(owner: object, level: string): readonly Item[] {
  const list = isLevel(level) ? (owner as Owner)[level] : undefined;
  return typeof list === 'function' ? list() : [];
}

/** Returns all tasks of a level that belong to the given tasks or set. Without a level, returns the given tasks. */
export function visit(items: Items | object, level?: string): readonly Item[] {
  const owners = toItems(items as Items);
  if (!level) return owners;
  const found: Item[] = [];
  for (const owner of owners) for (const item of tasksOf(owner, level)) found.push(item);
  return found;
}

export const orderStateOf = ({ currentStatus }: Item): number => currentStatus.orderState;

export const distinct = <T>(list: Iterable<T>): T[] => [...new Set(list)];

/**
 * Evaluates an expression of the settings. If it fails, the error is logged after the text `fault`, and `fallback` is
 * returned.
 */
export const evaluate = (
  text: string | null | undefined,
  inputs: Record<string, unknown>,
  functionName: string,
  fault: string,
  fallback?: unknown,
  // biome-ignore lint/suspicious/noExplicitAny: the caller knows the type of the result
): any =>
  text
    ? evaluateSetting(text, inputs, { tags: 'workflow', module: 'groupageEx', functionName, fault }, fallback)
    : undefined;
