/*
 * Answers questions about task levels and checkpoints. The order of taskLevels is the hierarchy:
 * the entry after a level is its child, the entry before it its parent. Names may be unknown, so
 * they are checked against the list or the table first, and an unknown one has no relatives and
 * loads nothing.
 */
import { type TaskLevel, taskLevels } from '../data/taskLevel';

type Leveled = { getLevel(): string };

export const isLevel = (name: unknown): name is TaskLevel => taskLevels.includes(name as TaskLevel);

/**
 * For the last level the index lies past the end of the list, so the result is undefined, just as
 * for an unknown name.
 */
export const getChildLevel = (name: unknown): TaskLevel | undefined =>
  isLevel(name) ? taskLevels[taskLevels.indexOf(name) + 1] : undefined;

/**
 * For the first level the index is -1, which an array answers with undefined.
 */
export const getParentLevel = (name: unknown): TaskLevel | undefined =>
  isLevel(name) ? taskLevels[taskLevels.indexOf(name) - 1] : undefined;

/**
 * Null and undefined give false instead of an error, and getLevel is not called before it is known
 * to be a function.
 */
export const isTask = (item: unknown): item is { getLevel(): TaskLevel } =>
  typeof (item as Partial<Leveled> | null)?.getLevel === 'function' && isLevel((item as Leveled).getLevel());

export const isParentTask = (task: Leveled): boolean => getChildLevel(task.getLevel()) !== undefined;
export const isChildTask = (task: Leveled): boolean => getParentLevel(task.getLevel()) !== undefined;

/** All checkpoints, which are the kinds of work at a stop or with a tour. True if goods are loaded. */
const checkpoints: Record<string, boolean> = {
  CARGO_CARRIER_LOAD: true,
  CARGO_CARRIER_UNLOAD: false,
  GROUPAGE_SERVICE_LOAD: true,
  GROUPAGE_SERVICE_PICKUP: true,
  GROUPAGE_SERVICE_PICKUP_EMPTIES: true,
  GROUPAGE_SERVICE_DELIVERY: false,
  GROUPAGE_SERVICE_DELIVERY_EMPTIES: false,
  GROUPAGE_SERVICE_UNLOAD: false,
  CARGO_REGISTRATION: true,
  CARGO_PACKING: true,
  CARGO_CARRIER_UNLOAD_HUB: false,
  CARGO_UNPACKING_HUB: false,
  CARGO_PACKING_HUB: true,
  CARGO_CARRIER_LOAD_HUB: true,
  CARGO_PRECARRIER_LOAD: true,
  CARGO_PRECARRIER_UNLOAD: false,
  GROUPAGE_SERVICE_HD_LOAD: true,
  GROUPAGE_SERVICE_HD_DELIVERY: false,
  GROUPAGE_SERVICE_HD_PICKUP: true,
  GROUPAGE_SERVICE_HD_PICKUP_RETURNS: true,
  GROUPAGE_SERVICE_HD_UNLOAD: false,
  GROUPAGE_SERVICE_HD_UNLOAD_RETURNS: false,
  CROSS_DOCKING_HUB: false,
  CROSS_DOCKING_RETURN: false,
  CROSS_DOCKING_RETOURE: false,
  CROSS_DOCKING_REJECTED: false,
  INVENTORY_HUB: false,
  NEUTRAL: false,
  SERVICE: false,
  DOCUMENTATION: false,
  HUB_POOL: false,
  DELIVERY_NOTE: false,
};

/**
 * Looks at the table's own keys, because a plain lookup would also find inherited names such as
 * toString.
 */
export const isCheckpoint = (name: string): boolean => Object.keys(checkpoints).includes(name);
export const isLoadingCheckpoint = (name: string): boolean => isCheckpoint(name) && !!checkpoints[name];
