import { Reporting, ReportingLevel } from '../device/reporting';
import { type Evaluator, evaluateExpression } from './codeBinder';
import { Container } from './dependencyInjection';

/** Describes the code that evaluates an expression, for the log record of a failure. */
export interface ExpressionReader {
  tags: string | readonly string[];
  module: string;
  functionName: string;
  /** The name of the setting, if the log record is to contain it. */
  setting?: string;
  /** The text before the error's own message. The default contains the name of the setting. */
  fault?: string;
  /** Whether the log record contains the stack of the error. */
  withStack?: boolean;
}

/**
 * Returns the value of a setting's expression, which can use the keys of `inputs` as variables. If the expression
 * fails, logs the error and returns `fallback`.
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
