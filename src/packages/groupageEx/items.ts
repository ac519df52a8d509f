import { listOf } from '../../core/oneOrMore';
import { evaluateSetting } from '../../core/settingsExpression';
import type { Job } from '../../model/data/task/job';
import type { TaskLevel } from '../../model/data/taskLevel';

/**
 * A stop, a consignment or a package. It has the type of consignments, which know most; what the others lack is unset
 * there.
 */
export type Item = Job;

/** What has tasks of each level: a task, or all that a module works on. */
interface Owner {
  readonly [level: string]: unknown;
}

export type Items = Item | readonly Item[] | null | undefined;

export const toItems = (items: Items): readonly Item[] => (items ? listOf(items) : []);

const isLevel = (level: unknown): level is TaskLevel =>
  level === 'pro' || level === 'tra' || level === 'job' || level === 'uni';

/** A task of the level gives itself. */
export function tasksOf(owner: object, level: string): readonly Item[] {
  const list = isLevel(level) ? (owner as Owner)[level] : undefined;
  return typeof list === 'function' ? list() : [];
}

/** Of tasks, of a list or of a whole set: all tasks of a level. Without a level these themselves. */
export function visit(items: Items | object, level?: string): readonly Item[] {
  const owners = toItems(items as Items);
  if (!level) return owners;
  const found: Item[] = [];
  for (const owner of owners) for (const item of tasksOf(owner, level)) found.push(item);
  return found;
}

export const orderStateOf = ({ currentStatus }: Item): number => currentStatus.orderState;

export const distinct = <T>(list: Iterable<T>): T[] => [...new Set(list)];

/** An expression of the settings. One that fails is logged, with the words before the error's own. */
export const evaluate = (
  text: string | null | undefined,
  inputs: Record<string, unknown>,
  functionName: string,
  fault: string,
  fallback?: unknown,
  // biome-ignore lint/suspicious/noExplicitAny: the reader knows what the setting gives
): any =>
  text
    ? evaluateSetting(text, inputs, { tags: 'workflow', module: 'groupageEx', functionName, fault }, fallback)
    : undefined;
