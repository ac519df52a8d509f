import { Container } from '../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../device/reporting';

/** What the log says of the model, whichever part of it speaks. */
export function logModel(
  functionName: string,
  text: string,
  tags: string | string[] = 'application',
  values: Parameters<Reporting['report']>[5] = [],
  level = ReportingLevel.NORMAL,
): void {
  Container.get(Reporting).report(level, tags, 'model/model', functionName, text, values);
}
