import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import type { Task } from '../../model/data/groupage/tasks';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import { getParentLevel, isCheckpoint, isLoadingCheckpoint } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { evaluate, reader } from './evaluate';
import type { RegistrationRequest } from './newItems';

/** Expressions, all of which may be missing. */
export interface CopySettings {
  /** Where to, or where from. */
  checkpoint?: string;
  /** What is copied from another checkpoint. */
  copyItemCondition?: string;
  /** Changes the plan of the copy. */
  copyCurrentToTargetStatus?: string;
  newTraRefIdLabel?: string;
  newJobRefIdLabel?: string;
  newUnitRefIdLabel?: string;
}

/** From the top: each pass finds its parents among the copies of the one before. */
const passes = ['tra', 'job', 'uni'] as const;
type CopiedLevel = (typeof passes)[number];

const labelSettings = { tra: 'newTraRefIdLabel', job: 'newJobRefIdLabel', uni: 'newUnitRefIdLabel' } as const;

/** What is copied to a checkpoint. */
type Collected = Record<CopiedLevel, Set<Task>>;

const firstParent = (task: Task): Task | undefined => (task as Job).parent()[0];

const isMoved = ({ currentStatus }: Task): boolean => !!currentStatus.master.server?.flags?.movement;

/** Evaluates a setting for a task. */
type Read = (name: string, text: string | undefined, inputs: object, fallback?: unknown) => unknown;

/** Goods that are to be dealt with at another checkpoint, too, get copies there. */
export const copying = {
  /**
   * Gives whether any stop was missing there.
   *
   * @param toOther from the module's data to other checkpoints, not from those to its own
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

  /** What was loaded there, and what is still to be unloaded. */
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

  /** For what is missing at the checkpoints. Where the task above it is missing, too, there is no parent. */
  _requestCopies(
    level: CopiedLevel,
    collected: ReadonlyMap<string, Collected>,
    settings: CopySettings,
    read: Read,
  ): RegistrationRequest[] {
    const requests: RegistrationRequest[] = [];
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
    // It may hold what stands on a package: placeholders are filled, but nothing is evaluated again.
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

/** Each consignment or package comes with the first ones above it. @param findTarget gives its new checkpoint */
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
