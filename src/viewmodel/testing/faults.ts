import { vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../device/reporting';

const report = vi.spyOn(Container.get(Reporting), 'report').mockImplementation(() => undefined);

/** Returns the texts of all critical log records since the mocks were cleared. */
export const faults = (): (string | undefined)[] =>
  report.mock.calls.flatMap(([level, , , , text]) => (level === ReportingLevel.CRITICAL ? [text] : []));
