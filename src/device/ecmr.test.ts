/*
 * Runs `ECMR` on a test platform and checks its results, the calls that reach the plugin and the
 * arguments of the first report.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { ECMR } from './ecmr';
import { Reporting } from './reporting';

test('a consignment note is shown directly or as PDF, and gets its times in UTC', async () => {
  // Replaces the method on the container's instance, so that nothing is really reported and the
  // arguments can be read below.
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  const { platform, plugins } = createTestPlatform({ Ecmr: { show: { result: 'shown' } } });
  const ecmr = new ECMR();
  ecmr.initialize(platform._ecmr);
  expect(await ecmr.showECMR('1', false)).toBe('shown');
  expect(await ecmr.showECMR('1', true)).toBeUndefined();
  // The offset is one hour, so 10:12 local time must reach the plugin as 09:12 in UTC.
  await ecmr.updateECMRArrivalTime('1', true, moment.parseZone('2025-03-19T10:12:47.049+01:00'));
  expect(plugins.Ecmr.calls).toEqual([
    { operation: 'show', args: { documentId: '1' } },
    { operation: 'showPDF', args: { documentId: '1' } },
    {
      operation: 'updateArrivalTime',
      args: { documentId: '1', isLoading: true, arrivalTime: '2025-03-19T09:12:47.049Z' },
    },
  ]);
  // Skips the first three arguments. In the values, the result comes before the parameters of the
  // call.
  expect(report.mock.calls[0].slice(3)).toEqual([
    'showECMR',
    'showECMR successful',
    [
      ['message', 'shown'],
      ['documentId', '1'],
      ['showAsPDF', false],
    ],
  ]);
});
