import { Reporting, ReportingLevel } from '../../device/reporting';
import { Container } from '../dependencyInjection';

const reported = new Set<string>();

/**
 * Reports a fault in a binding of the settings. Other bindings still work, because one typing error must not cost the
 * driver the whole page. A fault is reported once, however often the page reads the value.
 *
 * @param place describes which text is wrong
 */
export function reportSettingFault(error: unknown, ...place: string[]): void {
  const key = place.join('\n');
  if (reported.has(key)) return;
  reported.add(key);
  // Reports a new error, because the caught value may be no error, and the message of some browser errors cannot be
  // changed.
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
