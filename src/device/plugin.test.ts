/*
 * Tests the helpers that services use to call a plugin: one logs how a call ended without changing
 * its outcome, the other adds methods to a prototype that look up the plugin at each call.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { PlatformError, requirePlugin } from './error';
import { createOutcomeLog, delegateToPlugin } from './plugin';
import { Reporting } from './reporting';

test('the outcome of a call is logged and passed to the caller', async () => {
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  const logOutcome = createOutcomeLog('device/nfc');
  const values = [['type', 'tag']] as const;
  expect(await logOutcome('enableReader', Promise.resolve(7), values)).toBe(7);
  const missing = new PlatformError('Plugin not available');
  // `requirePlugin` rejects without a plugin, which supplies the failed call.
  await expect(logOutcome('enableReader', requirePlugin(undefined), values)).rejects.toEqual(missing);
  // On failure the error comes before the values of the caller, and the level rises from 4 to 8.
  expect(report.mock.calls).toEqual([
    [4, 'software', 'device/nfc', 'enableReader', 'enableReader successful', values],
    [8, 'software', 'device/nfc', 'enableReader', 'enableReader failed', [['error', missing], ...values]],
  ]);
});

test('an operation that is passed on reaches the plugin of its service', async () => {
  const { platform, plugins } = createTestPlatform({ Printer: {} });
  class Service {
    constructor(readonly plugin = platform._printer) {}
    /**
     * `declare` gives only the type. A real field could hide the method on the prototype with
     * undefined.
     */
    declare print: (uri: string) => Promise<void>;
  }
  delegateToPlugin(Service.prototype, ['print'], (service) => service.plugin);
  await new Service().print('file:///a.pdf');
  expect(plugins.Printer.calls).toEqual([{ operation: 'print', args: { uri: 'file:///a.pdf' } }]);
  // Passes null, because undefined would select the default parameter, the working plugin.
  await expect(new Service(null as never).print('')).rejects.toThrow('Plugin not available');
});
