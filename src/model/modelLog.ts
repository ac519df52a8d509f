import { Container } from '../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../device/reporting';

/** Writes a log record for any part of the model. All of them have the same module name. */
export function logModel(
  functionName: string,
  text: string,
  tags: string | string[] = 'application',
  values: Parameters<Reporting['report']>[5] = [],
  level = ReportingLevel.NORMAL,
): void {
  Container.get(Reporting).report(level, tags, 'model/model', functionName, text, values);
}
