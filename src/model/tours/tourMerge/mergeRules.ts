import { compileExpression, type Evaluator } from '../../../core/codeBinder';
import type { groupage } from '../../../settings/core/groupage';
import type { LevelRules } from '../../../settings/forms/levels';
import { forLevels, type TaskLevel } from '../../data/taskLevel';

type Settings = typeof groupage;

/** One rule for each level; missing where the settings have none. */
export type CompiledRules = Record<TaskLevel, Evaluator | undefined>;

/** What the settings say about updates of the back-end. A text that is no expression fails. */
export type MergeRules = ReturnType<typeof compileMergeRules>;

export function compileMergeRules(settings: Settings) {
  const compile = (rules: LevelRules, ...names: string[]): CompiledRules =>
    forLevels((level) => (rules[level] ? compileExpression(rules[level], names) : undefined));
  const compileAnswers = ({ acknowledge, notAcknowledge }: Settings['addAcknowledgeStatusRule']) => ({
    accepted: compile(acknowledge, 'item'),
    refused: compile(notAcknowledge, 'item'),
  });
  return {
    /** The plan of a task that is known already is replaced. */
    updateUnchangedTask: compile(settings.updateUnchangedTaskRule, 'item'),
    silentUpdate: compile(settings.silentUpdateRule, 'item'),
    allowUpdate: compile(settings.allowUpdateRule, 'item'),
    allowAdd: compile(settings.allowAddRule, 'item', 'parentAllowsUpdate', 'dataSet'),
    /** A new task takes over the last status that a device has reported of it. */
    allowLastStatus: compile(settings.allowUpdateStatusRule, 'item', 'self', 'master', 'lastValue'),
    /** Gives the task in whose place a new one comes. */
    replace: compile(settings.updateReplaceRule, 'item', 'items'),
    answerToUpdate: compileAnswers(settings.updateAcknowledgeStatusRule),
    answerToAdd: compileAnswers(settings.addAcknowledgeStatusRule),
  };
}

type Item = { getLevel(): TaskLevel };

/** Without a rule it does not hold. */
export const holds = (rules: CompiledRules, item: Item, ...others: unknown[]): boolean =>
  !!rules[item.getLevel()]?.(item, ...others);

/** Without a rule all is allowed. */
export const allows = (rules: CompiledRules, item: Item, ...others: unknown[]): boolean =>
  !rules[item.getLevel()] || holds(rules, item, ...others);
