/*
 * Checks when the catalogue of vehicle checks is read and what happens if its configuration is
 * unusable. The first test follows one catalogue from its delayed reading to a broken later
 * configuration. The second creates a catalogue when the configuration is already broken.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { FirstPage } from '../core/firstPage';
import { Signal } from '../core/signal';
import { MdSettings } from './mdSettings';
import { MdStatusVehicleCheck } from './mdStatusVehicleCheck';

test('the first page does not wait for the check catalogue, and an unreadable one replaces nothing', async () => {
  vi.useFakeTimers();
  // This signal is never dispatched, so only the timers can end the wait for the first page.
  Container.get(FirstPage).expect(new Signal<[string]>(), () => undefined);
  const settings = Container.get(MdSettings);
  const read = vi.spyOn(settings, 'getMasterData');
  const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockReturnValue();
  const catalogue = new MdStatusVehicleCheck();
  await catalogue.initialize();
  expect(read).not.toHaveBeenCalled();
  // The catalogue is read even if no page is ever shown.
  vi.runAllTimers();
  expect(read).toHaveBeenCalledOnce();
  // The text is incomplete JSON. The error is reported once, and the data read before stay in use.
  settings.setTemporarySettings({ masterData: { statusVehicleCheck: '[{' } });
  expect(notifyError).toHaveBeenCalledOnce();
  expect(catalogue.checkListAvailable('truck')).toBe(true);
});

test.each(['[{', 7, null, { status: { truck: {} } }])(
  "a device that starts with an unusable check catalogue uses the app's own: %j",
  async (statusVehicleCheck) => {
    vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockReturnValue();
    const settings = Container.get(MdSettings);
    settings.setTemporarySettings({ masterData: { statusVehicleCheck } });
    // The settings object is shared through the container, so each case has to undo its change,
    // even if an expectation fails.
    onTestFinished(() => settings.revertTemporarySettings());
    expect(new MdStatusVehicleCheck().checkListAvailable('truck')).toBe(true);
  },
);
