import { evaluateSetting } from '../../core/settingsExpression';

export const reader = { tags: 'application', module: 'viewmodel/groupageVm' };

/**
 * Evaluates an expression from the settings of tours. Returns undefined for an empty one. If an expression fails, that
 * is logged and the fallback is returned.
 *
 * @param fault text of the log record before the message of the error
 */
export const evaluate = (
  text: string | null | undefined,
  inputs: Record<string, unknown>,
  functionName: string,
  fault: string,
  fallback?: unknown,
  // biome-ignore lint/suspicious/noExplicitAny: only the caller knows the type of the result
): any => (text ? evaluateSetting(text, inputs, { ...reader, functionName, fault }, fallback) : undefined);
