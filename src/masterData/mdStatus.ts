import { CodeBinder, nameBinding } from '../core/codeBinder';
import { Inject, Service } from '../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../device/reporting';
import type { TaskLevel } from '../model/data/taskLevel';
import { FLAG } from './mdCheckStatus';
import { MdSettingsManager } from './mdSettingsManager';
import { createStatusCounter, type StatusCounter } from './mdStatusCounter';
import { completeStatus, type StatusProps } from './mdStatusProps';
import { type FollowUpRule, type StatusLevel, type StatusMasterData, StatusTable } from './mdStatusTable';
import { type StepButton, stepButton } from './stepButton';

/** The names of the task levels in the master data. */
export const LEVELS = { pro: 'PROCESS', tra: 'TRANSACTION', job: 'JOB', uni: 'UNIT' } as const;
export type LevelName = (typeof LEVELS)[TaskLevel];
export const LEVELS_R = { PROCESS: 'pro', TRANSACTION: 'tra', JOB: 'job', UNIT: 'uni' } as const;

const toLevelName = (level: TaskLevel | LevelName): string => LEVELS[level as TaskLevel] ?? level;

const isMasterData = (data: unknown): data is StatusMasterData =>
  typeof data === 'object' && data !== null && !Array.isArray(data);

type Condition = (counter: StatusCounter) => unknown;

/** The statuses that tours, stops, consignments and packages can have at each checkpoint. */
@Service()
export class MdStatus extends MdSettingsManager {
  @Inject(() => CodeBinder) private readonly codeBinder!: CodeBinder;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  readonly FLAG = FLAG;
  readonly LEVELS = LEVELS;
  readonly LEVELS_R = LEVELS_R;

  private configured: StatusMasterData = {};
  private foreign: StatusMasterData = {};
  /** Created when it is first needed, because a start without tours does not need it. */
  private table?: StatusTable;
  private readonly conditions = new WeakMap<FollowUpRule, Condition>();

  /** Replaces the statuses of the configuration. Anything that is not master data is ignored. */
  setData(data: unknown): void {
    if (!isMasterData(data)) return;
    this.configured = data;
    this.table = undefined;
  }

  /** Replaces the statuses that the back-end has for a partner's tour. */
  addStatus(data: unknown): void {
    if (!isMasterData(data)) return;
    this.foreign = data;
    this.table = undefined;
  }

  getStatus(checkpoint: string, level: TaskLevel | LevelName, value: string): StatusProps | null {
    return this.find(checkpoint, toLevelName(level))?.statuses.get(String(value)) ?? null;
  }

  /**
   * A task can pass its status on to the tasks below it. Returns the expressions that determine their statuses, by the
   * level of these tasks. "PUN" is for packages that represent load carriers.
   */
  getInheritance(
    checkpoint: string,
    level: TaskLevel | LevelName,
    value: string,
  ): Partial<Record<TaskLevel | 'PUN', string>> {
    const inheritance: Record<string, string> = {};
    for (const [name, rule] of Object.entries(this.getStatus(checkpoint, level, value)?.inheritance ?? {}))
      inheritance[LEVELS_R[name as LevelName] ?? name] = rule;
    return inheritance;
  }

  /**
   * Finds the first follow-up rule whose condition is true for the counter. Returns the statuses that the task may
   * keep, and as `def` the status that it gets if it has another one.
   */
  getStatusGroupRule(
    checkpoint: string,
    level: TaskLevel,
    counter: StatusCounter,
  ): { status: string[]; def: string } | null {
    const known = this.find(checkpoint, LEVELS[level]);
    if (!known) return null;
    try {
      if (!known.followUpRules) throw new Error(`${checkpoint} has no rules for ${LEVELS[level]}`);
      const counts = createStatusCounter(counter);
      const rule = known.followUpRules.find((candidate) => this.conditionOf(candidate)(counts));
      return rule ? { status: rule.status ?? [], def: rule.def ?? '' } : null;
    } catch (error) {
      const { message, stack } = error as Error;
      this.reporting.report(
        ReportingLevel.CRITICAL,
        'application',
        'application/mdStatus',
        'getStatusGroupRule',
        `followUpRules Error: ${message}`,
        [
          ['message', message],
          ['stack', stack],
        ],
      );
      return null;
    }
  }

  getDefaultScanStatus(checkpoint: string, level: LevelName): string | null {
    const statuses = [...(this.find(checkpoint, level)?.statuses ?? [])];
    return statuses.find(([, { isDefaultStatus }]) => isDefaultStatus)?.[0] ?? null;
  }

  /** Returns a menu of the statuses that the back-end has added. */
  getDynamicStatusButtons(checkpoint: string, level: LevelName, forAll = false): { entries: StepButton[] } {
    const levelText = level.charAt(0).toUpperCase() + level.slice(1).toLowerCase();
    const result = `${forAll ? 'setAll' : 'set'}${levelText}Status`;
    const statuses = [...(this.find(checkpoint, level)?.statuses ?? [])];
    const foreign = statuses.filter(([, { isForeignStatus }]) => isForeignStatus);
    return {
      entries: foreign.map(([status, { buttonCaption, text }]) =>
        stepButton(buttonCaption || text, result, { status }),
      ),
    };
  }

  /** Returns the properties of a status that is missing in the master data. */
  getEmptyStatusProps(): StatusProps {
    return completeStatus();
  }

  /**
   * Returns a counter with the count 0 for each follow-up group, to which the statuses of this level belong. The
   * follow-up rules determine the parent's status by these counts.
   */
  getEmptyStatusCounter(level: TaskLevel): StatusCounter {
    const counts: StatusCounter = { items: 0, actual: 0, target: 0, movement: 0 };
    for (const group of this.getTable().getGroups(LEVELS[level])) counts[group] = 0;
    return createStatusCounter(counts);
  }

  getEmptyStatusFlagCounter() {
    return { items: 0, no: 0, optional: 0, call: 0, mandatory: 0 };
  }

  protected update(): void {
    this.setData(this.mdSettings.getMasterData('status', 'json'));
    // The table is created again even if there are no new statuses, because it also contains settings for photos.
    this.table = undefined;
  }

  private getTable(): StatusTable {
    const findImageRule = (checkpoint: string) =>
      this.mdSettings.getSettings<string | undefined>(
        `processingProcess.${checkpoint}.directHostInterfaceImageRule`,
      );
    this.table ??= new StatusTable(this.configured, this.foreign, findImageRule);
    return this.table;
  }

  private find(checkpoint: string, levelName: string): StatusLevel | undefined {
    return this.getTable().find(checkpoint, levelName);
  }

  private conditionOf(rule: FollowUpRule): Condition {
    const condition = this.conditions.get(rule) ?? this.compile(rule.rule);
    this.conditions.set(rule, condition);
    return condition;
  }

  /** Compiles the condition of a rule. An invalid condition is reported, and its rule never applies. */
  private compile(text: string): Condition {
    try {
      const bind = this.codeBinder.createBindingFunction(text, [], true, ['counter']);
      return (counter) => bind(counter)();
    } catch (error) {
      nameBinding(error, text, 'followUpRules');
      this.errorHandler.notifyError(error as Error);
      return () => false;
    }
  }
}
