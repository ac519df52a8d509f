import { evaluateSetting } from '../../core/settingsExpression';

export const reader = { tags: 'application', module: 'viewmodel/groupageVm' };

/**
 * The value of an expression from the settings of tours. An empty one gives nothing. One that fails is
 * logged, and gives the fallback.
 *
 * @param fault what the log record says before the error's own message
 */
export const evaluate = (
  text: string | null | undefined,
  inputs: Record<string, unknown>,
  functionName: string,
  fault: string,
  fallback?: unknown,
  // biome-ignore lint/suspicious/noExplicitAny: the reader knows what the setting gives
): any => (text ? evaluateSetting(text, inputs, { ...reader, functionName, fault }, fallback) : undefined);
