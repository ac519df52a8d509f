import { compileExpression } from '../../../core/codeBinder';
import type { ErrorHandler } from '../../../core/errorHandler';
import type { Transaction } from '../task/transaction';

/** Returns whether two stops belong together. */
export type CompiledRule = (stop: Transaction, other: Transaction) => unknown;

export type Rule = CompiledRule | string | null;

/** Compiles a rule. An invalid expression is reported, and undefined is returned. */
export function compileRule(
  rule: Rule | undefined,
  names: readonly [string, string],
  errorHandler: ErrorHandler,
): CompiledRule | undefined {
  if (typeof rule === 'function') return rule;
  if (typeof rule !== 'string' || !rule) return undefined;
  try {
    return compileExpression(rule, names);
  } catch (error) {
    errorHandler.notifyError(error as Error);
    return undefined;
  }
}

/** Whether the rule is true for two stops. If the rule throws, the error is reported, and the result is false. */
export function matchesRule(
  rule: CompiledRule | undefined,
  stop: Transaction,
  other: Transaction | undefined,
  errorHandler: ErrorHandler,
): boolean {
  if (!rule || !other) return false;
  try {
    return !!rule(stop, other);
  } catch (error) {
    errorHandler.notifyError(error as Error);
    return false;
  }
}
