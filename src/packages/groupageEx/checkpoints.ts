/*
 * Turns the checkpoint of a task into a code, a template name, a text key or an entry of the
 * settings. The checkpoint comes from the first of the given items or from the first task of a
 * level in the loaded data. Other methods go the opposite way and collect the jobs or ids at a
 * checkpoint. Many methods reach each other, `groupage` and `settings` through `this`, so they
 * have to be called on the combined module.
 */
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import type { GroupageModule } from './groupageEx';
import { distinct, evaluate, type Item, type Items, tasksOf, toItems } from './items';

/** The code of each checkpoint, which is part of the names of templates and texts. */
const codes: Partial<Record<string, string>> = {
  GROUPAGE_SERVICE_PICKUP: '0',
  GROUPAGE_SERVICE_HD_PICKUP: '0',
  GROUPAGE_SERVICE_DELIVERY: '9',
  GROUPAGE_SERVICE_HD_DELIVERY: '9',
  CARGO_PRECARRIER_LOAD: 'N',
  GROUPAGE_SERVICE_HD_PICKUP_RETURNS: 'N',
  CARGO_PRECARRIER_UNLOAD: 'O',
  GROUPAGE_SERVICE_HD_UNLOAD_RETURNS: 'O',
  CARGO_CARRIER_LOAD: 'F',
  CARGO_CARRIER_UNLOAD: 'K',
  GROUPAGE_SERVICE_LOAD: 'B',
  GROUPAGE_SERVICE_HD_LOAD: 'B',
  GROUPAGE_SERVICE_UNLOAD: 'E',
  GROUPAGE_SERVICE_HD_UNLOAD: 'E',
  GROUPAGE_SERVICE_PICKUP_EMPTIES: '4',
  GROUPAGE_SERVICE_DELIVERY_EMPTIES: '4',
  CARGO_CARRIER_LOAD_HUB: 'D',
  CARGO_CARRIER_UNLOAD_HUB: 'P',
  CROSS_DOCKING_HUB: '8',
  INVENTORY_HUB: 'M',
  CARGO_PACKING: '2',
  CARGO_PACKING_HUB: 'C',
  CARGO_UNPACKING_HUB: '7',
  CARGO_REGISTRATION: '1',
  SERVICE: 'X',
};

/**
 * The text for the title of a list ends with the checkpoint's code. For these checkpoints, it ends with another text.
 */
const editTitles: Partial<Record<string, string>> = { GROUPAGE_SERVICE_DELIVERY_EMPTIES: '3', SERVICE: '' };

/** The codes for which there is a menu title. Two checkpoints use the title of another code. */
const menus = '09NOFK4BE';
/**
 * These letters win over `codes`. GROUPAGE_SERVICE_UNLOAD has the code E but gets the title of K,
 * while GROUPAGE_SERVICE_HD_UNLOAD is not listed here and keeps E.
 */
const menuLetters: Partial<Record<string, string>> = {
  GROUPAGE_SERVICE_LOAD: 'F',
  GROUPAGE_SERVICE_UNLOAD: 'K',
};

const updateTypes: Partial<Record<string, string>> = { MDL: 'deleted', MUD: 'updated' };

/**
 * Leads from a level to the one above it. The level "pro" has no entry because nothing is above
 * it.
 */
const parents: Partial<Record<string, string>> = { tra: 'pro', job: 'tra', uni: 'job' };

/** Checkpoints of tasks, and their settings. */
export const checkpoints = {
  // The first item decides for the whole list, so callers should pass items of one checkpoint. An
  // empty list gives undefined.
  getCheckpointFromItem: (items: Items): string | undefined => toItems(items)[0]?.checkpoint,

  // A checkpoint without a code gives an empty string, so a name that is built with it stays as it
  // was.
  getCheckpointCode(items: Items): string {
    return codes[this.getCheckpointFromItem(items) ?? ''] ?? '';
  },

  // If the active data is at CARGO_CARRIER_LOAD, the name "list" becomes "listF".
  getCheckpointTemplate(name: string): string {
    return name + this.getCheckpointCode(this.groupage.activeData() as Items);
  },

  getCheckpointForLevel(level: string, fallback?: string): string | undefined {
    const set = this.groupage.data();
    const [first] = tasksOf(set, level);
    // The level above is asked only if the level itself has no task. If a task is found but has no
    // checkpoint, the fallback is used at once.
    return (first ?? tasksOf(set, parents[level] ?? '')[0])?.checkpoint ?? fallback;
  },

  getCheckpointSettings(level: string, key?: string, fallback?: string): string | undefined {
    // Without a key there is no path, so the tasks are not searched at all.
    const checkpoint = key && this.getCheckpointForLevel(level, fallback);
    return checkpoint ? `${checkpoint}.${key}` : undefined;
  },

  // Without a checkpoint this returns the bare key, whereas `getCheckpointSettings` returns
  // undefined.
  getCheckpointSettingsDirect: (checkpoint: string | undefined, key: string): string =>
    checkpoint ? `${checkpoint}.${key}` : key,

  // biome-ignore lint/suspicious/noExplicitAny: the caller knows the settings of the module
  getSettingsByCheckpoint(checkpoint?: string): any {
    return checkpoint ? this.settings()?.[checkpoint] : undefined;
  },

  // biome-ignore lint/suspicious/noExplicitAny: the caller knows the settings of the module
  getSettingsFromCheckpointByLevel(level: string, items?: Items, fallback?: string): any {
    // The checkpoint of the given items comes first. The loaded data is searched only if they
    // yield none, and the fallback is the last resort.
    return this.getSettingsByCheckpoint(
      this.getCheckpointFromItem(items) ?? this.getCheckpointForLevel(level, fallback),
    );
  },

  isCheckpoint(name: string): boolean {
    return this.groupage.isCheckpoint(name);
  },

  isCheckpointLoading: isLoadingCheckpoint,

  // Looks at this level only, without trying the level above, and returns an empty string instead
  // of undefined if there is no task.
  getCheckpoint(level: string): string {
    return tasksOf(this.groupage.data(), level)[0]?.checkpoint ?? '';
  },

  getCheckpointByLevel(level: string): string {
    return this.getCheckpoint(level);
  },

  getProCheckpoint(): string {
    return this.getCheckpoint('pro');
  },

  getTraCheckpoint(): string {
    return this.getCheckpoint('tra');
  },

  getJobCheckpoint(): string {
    return this.getCheckpoint('job');
  },

  getUniCheckpoint(): string {
    return this.getCheckpoint('uni');
  },

  getJobsForCheckpoint(checkpoint: string): Item[] {
    return this.groupage
      .data()
      .job()
      .filter((job) => job.checkpoint === checkpoint);
  },

  countJobsForCheckpoint(checkpoint: string): number {
    return this.getJobsForCheckpoint(checkpoint).length;
  },

  getIdsForLevelAndCheckpoint(level: string, checkpoint: string): string[] {
    const tasks = tasksOf(this.groupage.data(), level);
    return tasks.filter((task) => task.checkpoint === checkpoint).map(({ taskRefId }) => taskRefId);
  },

  getIdsLevelCheckpointStatus(level: string, checkpoint: string, limit?: number): string[] {
    const ids = new Set(this.getIdsForLevelAndCheckpoint(level, checkpoint));
    // Both conditions must hold: the task is at the checkpoint, and `itemHasStatus` denies a
    // status for the given limit. The ids keep the order of the tasks.
    return this.getIdsWithNoStatus(level, limit).filter((id) => ids.has(id));
  },

  getIdsWithNoStatus(level: string, limit?: number): string[] {
    return tasksOf(this.groupage.data(), level)
      .filter((task) => !this.groupage.itemHasStatus(task, limit))
      .map(({ taskRefId }) => taskRefId);
  },

  // Compares the level of the items themselves and does not descend to their children. A task that
  // is listed twice yields one id.
  getIdsFromArray: (level: string, items: Items): string[] =>
    distinct(
      toItems(items)
        .filter((item) => item.getLevel() === level)
        .map(({ taskRefId }) => taskRefId),
    ),

  /** @param updateType "MDL" (deleted), "MUD" (updated), or any other value for new tasks */
  getUpdateCaption(checkpoint: string, updateType?: string): string {
    const caption = `tourUpdateDataView.${checkpoint}`;
    if (updateType) return `${caption}.${updateTypes[updateType] ?? 'new'}`;
    const letter = menuLetters[checkpoint] ?? codes[checkpoint];
    // CROSS_DOCKING_HUB has the code 8, which is not in `menus`, so it falls back to the caption
    // of the update view. A checkpoint without a code ends there, too.
    return letter && menus.includes(letter) ? `transactionMenu.${letter}.title` : caption;
  },

  getJobEditCaption(checkpoint?: string): string {
    if (!checkpoint) return '';
    const title = this.getSettingsByCheckpoint(checkpoint)?.jobEditList?.title;
    const configured = evaluate(title, { self: this }, 'getJobEditCaption', 'title Syntax: ', '');
    // An empty result of the configured title counts as not configured, so the built-in text key
    // is used.
    if (configured) return configured;
    // The operator must be `??`, because the empty entry for SERVICE has to win over its code X
    // and leave the key without an ending.
    return `jobEditList.title${editTitles[checkpoint] ?? codes[checkpoint] ?? ''}`;
  },
} satisfies ThisType<GroupageModule>;
