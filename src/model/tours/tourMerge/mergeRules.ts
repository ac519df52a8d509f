import { compileExpression, type Evaluator } from '../../../core/codeBinder';
import type { LevelRules } from '../../../settings/builders/levels';
import type { groupage } from '../../../settings/core/groupage';
import { forLevels, type TaskLevel } from '../../data/taskLevel';

type Settings = typeof groupage;

/** One rule for each level; undefined if the settings have none. */
export type CompiledRules = Record<TaskLevel, Evaluator | undefined>;

/** The rules of the settings for updates of the back-end. Compiling them throws if a rule is not a valid expression. */
export type MergeRules = ReturnType<typeof compileMergeRules>;

export function compileMergeRules(settings: Settings) {
  const compile = (rules: LevelRules, ...names: string[]): CompiledRules =>
    forLevels((level) => (rules[level] ? compileExpression(rules[level], names) : undefined));
  const compileAnswers = ({ acknowledge, notAcknowledge }: Settings['addAcknowledgeStatusRule']) => ({
    accepted: compile(acknowledge, 'item'),
    refused: compile(notAcknowledge, 'item'),
  });
  return {
    /** Whether the plan of a known task is replaced. */
    updateUnchangedTask: compile(settings.updateUnchangedTaskRule, 'item'),
    silentUpdate: compile(settings.silentUpdateRule, 'item'),
    allowUpdate: compile(settings.allowUpdateRule, 'item'),
    allowAdd: compile(settings.allowAddRule, 'item', 'parentAllowsUpdate', 'dataSet'),
    /** Whether a new task begins with the last status that a device has reported for it. */
    allowLastStatus: compile(settings.allowUpdateStatusRule, 'item', 'self', 'master', 'lastValue'),
    /** Returns the task that a new one replaces. */
    replace: compile(settings.updateReplaceRule, 'item', 'items'),
    answerToUpdate: compileAnswers(settings.updateAcknowledgeStatusRule),
    answerToAdd: compileAnswers(settings.addAcknowledgeStatusRule),
  };
}

type Item = { getLevel(): TaskLevel };

/** Whether the rule for the item's level is true. Without a rule, it is false. */
export const holds = (rules: CompiledRules, item: Item, ...others: unknown[]): boolean =>
  !!rules[item.getLevel()]?.(item, ...others);

/** Whether the rule for the item's level allows it. Without a rule, everything is allowed. */
export const allows = (rules: CompiledRules, item: Item, ...others: unknown[]): boolean =>
  !rules[item.getLevel()] || holds(rules, item, ...others);
