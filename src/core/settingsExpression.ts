import { Reporting, ReportingLevel } from '../device/reporting';
import { type Evaluator, evaluateExpression } from './codeBinder';
import { Container } from './dependencyInjection';

/** Who evaluates an expression, as its log record tells. */
export interface ExpressionReader {
  tags: string | readonly string[];
  module: string;
  functionName: string;
  /** The name of the setting, where the record is to carry it. */
  setting?: string;
  /** What the record says before the error's own message. */
  fault?: string;
  /** The record also tells where the expression has failed. */
  withStack?: boolean;
}

/**
 * The value of a setting's expression, whose free names are the keys of `inputs`. A failing expression is logged,
 * and the reader goes on with `fallback`.
 */
export function evaluateSetting(
  text: string,
  inputs: Record<string, unknown>,
  reader: ExpressionReader,
  fallback?: unknown,
): ReturnType<Evaluator> {
  try {
    return evaluateExpression(text, inputs);
  } catch (error) {
    reportExpression(error, reader);
    return fallback;
  }
}

export function reportExpression(error: unknown, reader: ExpressionReader): void {
  const { tags, module, functionName, setting } = reader;
  const fault = reader.fault ?? `${setting ? `${setting} ` : ''}Syntax: `;
  const { message, stack } = error instanceof Error ? error : { message: String(error) };
  const values = reader.withStack ? Object.entries({ message, stack }) : undefined;
  const text = `${fault}${message}`;
  Container.get(Reporting).report(ReportingLevel.CRITICAL, tags, module, functionName, text, values);
}
