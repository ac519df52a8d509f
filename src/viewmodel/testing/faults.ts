import { vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../device/reporting';

const report = vi.spyOn(Container.get(Reporting), 'report').mockImplementation(() => undefined);

/** What the log says is wrong, since the mocks were cleared. */
export const faults = (): (string | undefined)[] =>
  report.mock.calls.flatMap(([level, , , , text]) => (level === ReportingLevel.CRITICAL ? [text] : []));
