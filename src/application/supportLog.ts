import { Container } from '../core/dependencyInjection';
import { readableErrors } from '../device/logRecord';
import { Reporting, ReportingLevel } from '../device/reporting';

export const toJsonText = (value: unknown): string => JSON.stringify(value, readableErrors);

/**
 * Writes an answer to remote support into the log.
 *
 * @param topic is added to the tags of the log record
 */
export function logSupportAnswer(
  text: string,
  values: Record<string, unknown>,
  functionName = '_initializeEventRouting',
  topic?: string,
): void {
  Container.get(Reporting).report(
    ReportingLevel.IMPORTANT,
    ['application', 'communication', ...(topic ? [topic] : [])],
    'application/application',
    functionName,
    text,
    Object.entries(values),
  );
}
