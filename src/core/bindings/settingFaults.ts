import { Reporting, ReportingLevel } from '../../device/reporting';
import { Container } from '../dependencyInjection';

const reported = new Set<string>();

/**
 * Bindings whose texts stand in the settings fail alone: one typing error must not cost a driver the whole page. Each
 * is reported once, however often the page asks for its value.
 *
 * @param place says which text is wrong
 */
export function reportSettingFault(error: unknown, ...place: string[]): void {
  const key = place.join('\n');
  if (reported.has(key)) return;
  reported.add(key);
  // A new one: anything can be thrown, and some errors of the browser keep their text.
  const fault = new Error(`${key}\nMessage: ${error instanceof Error ? error.message : error}`);
  console.error(fault);
  const { CRITICAL } = ReportingLevel;
  Container.get(Reporting).report(
    CRITICAL,
    'application',
    'core/bindings',
    'reportSettingFault',
    fault.message,
  );
}
