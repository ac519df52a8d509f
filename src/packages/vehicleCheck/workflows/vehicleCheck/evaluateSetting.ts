import { type ExpressionReader, evaluateSetting } from '../../../../core/settingsExpression';
import type { BaseVm } from '../../../../viewmodel/baseVm';

/**
 * Evaluates an expression of the check's settings. If that fails, the error is logged, and `fallback` is returned.
 *
 * @param functionName the member that reads the setting
 * @param inputs names that the expression can use in addition to `self`
 */
export const evaluate = (
  viewmodel: BaseVm,
  text: string,
  functionName: string,
  reader: Partial<ExpressionReader> = {},
  fallback?: unknown,
  inputs?: Record<string, unknown>,
) =>
  evaluateSetting(
    text,
    { self: viewmodel, ...inputs },
    { tags: 'workflow', module: 'vehicleCheck', functionName, ...reader },
    fallback,
  );
