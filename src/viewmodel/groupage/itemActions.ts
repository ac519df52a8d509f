import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { Task } from '../../model/data/groupage/taskTypes';
import { isTask } from '../../model/utils/groupage';
import type { GroupageVm } from '../groupageVm';
import { evaluate } from './evaluate';

/** The settings of one checkpoint. All members may be missing. */
export type CheckpointSettings = Readonly<Record<string, unknown>>;

type Reaction = readonly [action: string, setting: string];
type Reactions = Partial<Record<string, { open: Reaction; begun: Reaction }>>;

/**
 * For each level, the next step of the workflow after a tap, and the setting that can replace this step. `open` is used
 * for tasks without a status, `begun` for tasks with a status.
 */
const onClick: Reactions = {
  uni: {
    open: ['viewUnitStatusMenu', 'actionForClickUnitWithoutStatus'],
    begun: ['viewUnitMenu', 'actionForClickUnitWithStatus'],
  },
  job: {
    open: ['viewJobStatusMenu', 'actionForClickJobWithoutStatus'],
    begun: ['viewJobMenu', 'actionForClickJobWithStatus'],
  },
};
const onScan: Reactions = {
  uni: {
    open: ['setStatus', 'actionForFirstUnitScan'],
    begun: ['viewUnitMenu', 'actionForSecondUnitScan'],
  },
  job: {
    open: ['viewJobStatusMenu', 'actionForFirstJobScan'],
    begun: ['viewJobMenu', 'actionForSecondJobScan'],
  },
};

/** Determines the step after a tap or a scan, and applies rules of the settings to tasks. */
export const itemActions = {
  getActionForItemClick(level: string, settings?: CheckpointSettings | null): string {
    return this._getAction('getActionForItemClick', onClick[level], level, settings);
  },

  getActionForItemScan(level: string, settings?: CheckpointSettings | null): string {
    return this._getAction('getActionForItemScan', onScan[level], level, settings);
  },

  getActionForMasterScan(expression?: string | null): string {
    return evaluate(expression, { self: this.baseVm }, 'getActionForMasterScan', 'Syntax') || 'setUnitStatus';
  },

  _getAction(
    functionName: string,
    reactions: Reactions[string],
    level: string,
    settings: CheckpointSettings | null | undefined,
  ): string {
    const item = this.activeData();
    const [action, setting] = reactions?.[this.itemHasStatus(item) ? 'begun' : 'open'] ?? ['viewUnitMenu'];
    if (level === 'job') this.getStatusRules('job', 'uni', item, 0);
    const expression = setting && settings?.[setting];
    return evaluate(expression as string, { self: this.baseVm, item }, functionName, 'Syntax') || action;
  },

  /** Applies a rule of the settings to each task. The rule contains the names by which its expression uses `args`. */
  changeDataByRule(ruleName: string, items: OneOrMore<Task>, ...args: unknown[]): true {
    const { rule, addParamNames = [] } =
      this.mdSettings.getSettings('core.groupage.changeData')[ruleName] ?? {};
    if (!rule) return true;
    const scope: { item?: Task } = { item: undefined };
    const change = this.codeBinder.createBinding(rule, this.baseVm, scope, addParamNames, false);
    for (const item of isTask(items) ? [items] : listOf(items)) {
      scope.item = item as Task;
      change(...args);
    }
    return true;
  },
} satisfies ThisType<GroupageVm>;
