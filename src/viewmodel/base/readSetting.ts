import { Container } from '../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../device/reporting';

/**
 * Evaluates or parses a setting. If that fails, it is logged and undefined is returned, so that the screen works
 * without the setting.
 *
 * @param describe returns the text of the log record for an error message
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
