import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import { getParentLevel, isCheckpoint, isLoadingCheckpoint } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { evaluate, reader } from './evaluate';
import type { NewItemRequest } from './newItems';

/** The settings for copying: expressions, all of which may be missing. */
export interface CopySettings {
  /** The checkpoint to copy to, or the checkpoints to copy from. */
  checkpoint?: string;
  /** Whether a task is copied from another checkpoint. */
  copyItemCondition?: string;
  /** Changes the target of the copy. */
  copyCurrentToTargetStatus?: string;
  newTraRefIdLabel?: string;
  newJobRefIdLabel?: string;
  newUnitRefIdLabel?: string;
}

/** The levels in the order of copying: each task finds its parent among the copies of the level above. */
const passes = ['tra', 'job', 'uni'] as const;
type CopiedLevel = (typeof passes)[number];

const labelSettings = { tra: 'newTraRefIdLabel', job: 'newJobRefIdLabel', uni: 'newUnitRefIdLabel' } as const;

/** The tasks to copy to a checkpoint. */
type Collected = Record<CopiedLevel, Set<Task>>;

const firstParent = (task: Task): Task | undefined => (task as Job).parent()[0];

const isMoved = ({ currentStatus }: Task): boolean => !!currentStatus.master.server?.flags?.movement;

/** Evaluates a setting for a task. */
type Read = (name: string, text: string | undefined, inputs: object, fallback?: unknown) => unknown;

/** Copies goods to another checkpoint if they have to be processed there, too. */
export const copying = {
  /**
   * Creates the copies that are still missing. Returns whether any stop was missing.
   *
   * @param toOther true: copies the module's data to other checkpoints; false: copies the data of other checkpoints to
   * `checkpoint`
   */
  async copyGroupageData(
    checkpoint: string,
    toOther: boolean,
    settings: CopySettings | null | undefined,
    skip?: boolean,
    append?: boolean,
  ): Promise<boolean> {
    if (skip || !settings?.checkpoint || !isCheckpoint(checkpoint)) return false;
    const direction = toOther ? 'copyDataToCheckpoint' : 'copyDataFromCheckpoint';
    const read: Read = (name, text, inputs, fallback) =>
      evaluate(
        text,
        { self: this.baseVm, ...inputs },
        'copyGroupageData',
        `${direction}${name} Syntax`,
        fallback,
      );
    const collected = toOther
      ? this._collectForOthers(checkpoint, settings, read)
      : this._collectFromOthers(checkpoint, settings, read);
    if (collected.size === 0) return false;

    const missing = { tra: 0, job: 0, uni: 0 };
    await this.beginProcessing();
    try {
      for (const level of passes) {
        const requests = this._requestCopies(level, collected, settings, read);
        missing[level] = requests.length;
        await this.registerNewItems(
          requests.filter(({ parent }) => parent),
          append,
        );
      }
      await this.endProcessing(undefined, undefined, undefined, { forcePositionUpdate: true });
    } catch (error) {
      await this.abortProcessing().catch(ignoreError);
      throw error;
    }
    const text = `Tra:${missing.tra}/Job:${missing.job}/Uni:${missing.uni}`;
    this.reporting.report(ReportingLevel.NORMAL, reader.tags, reader.module, 'copyGroupageData', text);
    return missing.tra > 0;
  },

  _collectForOthers(own: string, settings: CopySettings, read: Read): Map<string, Collected> {
    const set = this.data();
    return collect([...set.uni(), ...set.job()], (item) => {
      const checkpoint = isMoved(item) ? read('.checkpoint', settings.checkpoint, { item }) : undefined;
      return checkpoint === own ? undefined : checkpoint;
    });
  },

  /**
   * Collects the goods on the vehicle: those that were loaded at other checkpoints, or are still to be unloaded there.
   */
  _collectFromOthers(own: string, settings: CopySettings, read: Read): Map<string, Collected> {
    const list = read('.checkpoint', settings.checkpoint, { item: null }) as string | string[] | undefined;
    if (!list?.length) return new Map();
    const options = { checkpoint: { level: 'tra', list } } as const;
    const set = this.model.getGroupageDataForTasks('tra', null, taskLevels, null, false, options);
    const isCopied = (item: Task) =>
      isCheckpoint(item.checkpoint) &&
      isLoadingCheckpoint(item.checkpoint) === isMoved(item) &&
      read('.copyItemCondition', settings.copyItemCondition, { item }, true);
    return collect([...set.uni(), ...set.job()], (item) => (isCopied(item) ? own : undefined));
  },

  /**
   * Returns a request for each copy of this level that a checkpoint still lacks. Its `parent` is the copy of the task
   * above, or undefined if the checkpoint lacks that copy, too. Stops are copied within their tour.
   */
  _requestCopies(
    level: CopiedLevel,
    collected: ReadonlyMap<string, Collected>,
    settings: CopySettings,
    read: Read,
  ): NewItemRequest[] {
    const requests: NewItemRequest[] = [];
    const labelOf = (item: Task) => this._labelCopy(item, settings, read);
    const find = (checkpoint: string, label: string, at: TaskLevel) =>
      label ? this._findStored(at, [at], { barcode: label, checkpoint })?.getDataForLevel(at)[0] : undefined;
    for (const [checkpoint, tasks] of collected) {
      const labels = new Set<string>();
      for (const item of tasks[level]) {
        const label = labelOf(item);
        if (labels.has(label) || find(checkpoint, label, level)) continue;
        labels.add(label);
        const above = firstParent(item);
        const parent =
          level === 'tra' || !above ? above : find(checkpoint, labelOf(above), getParentLevel(level)!);
        const target = { [level]: this._planCopy(item, label, settings, read) };
        requests.push({ level, refIdLabel: label, orderCode: item.orderCode, checkpoint, target, parent });
      }
    }
    return requests;
  },

  _labelCopy(item: Task, settings: CopySettings, read: Read): string {
    const level = item.getLevel() as CopiedLevel;
    const { refIdLabel } = item.target;
    const template = read(` getRefIdLabel[${level}]`, settings[labelSettings[level]], { item });
    // The result may contain a text from a package. So its placeholders are filled, but it is not evaluated again.
    const label = typeof template === 'string' ? this.baseVm._fillPlaceholders(template, refIdLabel) : '';
    return label || refIdLabel;
  },

  _planCopy(item: Task, label: string, settings: CopySettings, read: Read): Task['target'] {
    const target = item.target.clone();
    target.refIdLabel = label;
    target.flagList.push('IS_COPIED');
    const current = item.currentStatus;
    const { planningTimeOfDay } = current as Partial<JobStatus>;
    if (planningTimeOfDay) Object.assign(target, { planningTimeOfDay });
    const name = ` copyCurrentToTargetStatus[${item.getLevel()}]`;
    read(name, settings.copyCurrentToTargetStatus, { item, target, current });
    return target;
  },
} satisfies ThisType<GroupageVm>;

/**
 * Groups consignments and packages by their new checkpoint. Each group also contains the consignments and stops above
 * them.
 *
 * @param findTarget returns the new checkpoint
 */
function collect(
  items: readonly (Job | Unit)[],
  findTarget: (item: Task) => unknown,
): Map<string, Collected> {
  const collected = new Map<string, Collected>();
  for (const item of items) {
    const checkpoint = findTarget(item);
    if (typeof checkpoint !== 'string' || !isCheckpoint(checkpoint)) continue;
    const tasks = collected.get(checkpoint) ?? { tra: new Set(), job: new Set(), uni: new Set() };
    collected.set(checkpoint, tasks);
    for (let each: Task | undefined = item; each && each.getLevel() !== 'pro'; each = firstParent(each))
      tasks[each.getLevel() as CopiedLevel].add(each);
  }
  return collected;
}
