import { type ExpressionReader, evaluateSetting } from '../../../../core/settingsExpression';
import type { BaseVm } from '../../../../viewmodel/baseVm';

/**
 * What an expression of the check's settings gives. A fault in it is logged and costs nobody his check.
 *
 * @param functionName the member that reads the setting
 * @param inputs further names that the expression can use beside `self`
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
