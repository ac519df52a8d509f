import { Container } from '../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../device/reporting';

/**
 * Evaluates or parses what a setting holds. A broken setting is logged and gives nothing; the screen goes on without
 * it.
 *
 * @param describe makes the text of the log record
 */
export function readSetting<T>(
  functionName: string,
  read: () => T,
  describe: (message: string) => string,
  module = 'viewmodel/baseVm',
): T | undefined {
  try {
    return read();
  } catch (error) {
    const { message, stack } = error as Error;
    Container.get(Reporting).report(
      ReportingLevel.CRITICAL,
      'application',
      module,
      functionName,
      describe(message),
      Object.entries({ message, stack }),
    );
    return undefined;
  }
}
