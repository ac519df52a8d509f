// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { ChangeMap } from '../model/registration/registrationItems';
import type { CheckParent } from './check/checkParent';
import type { RegistrationParent } from './registration/registrationParent';
import { clearPages, openPage } from './testing/openPage';

test('pages, labels and workflows of a module have the present registration of the device', async () => {
  clearPages();
  const onRegistrationChanged = vi.fn<(changes: ChangeMap) => void>();
  const page = openPage('<b data-bind="text: registration.vehicleNo"></b>', {
    members: { onRegistrationChanged },
  });
  // Compiles only if the view model has the members that its children need.
  const vm: RegistrationParent & CheckParent & typeof page.vm = page.vm;
  const service = page.vm.registration.registration;
  service.getVehicle().vehicleNo = 'V1';
  // The map only says how the number changed. The value "V1" reaches the page through the record
  // that the view model's listener gets as its second argument.
  service._signalRegistrationChange({ vehicleNo: 'registered' });
  await expect.poll(() => page.find('b').textContent).toBe('V1');
  // The hub has no value here, so its placeholder becomes an empty text and only the hyphen
  // follows "V1".
  expect(vm.generateIdFromTemplate('$VEHICLEID$-$HUBID$')).toBe('V1-');
  expect(onRegistrationChanged.mock.calls[0][0]).toEqual({ vehicleNo: 'registered' });
  page.vm.module.destroy();
  // The constructor subscribes on behalf of the module, so destroying the module has to remove the
  // listener from the registration.
  expect(service.registrationChangedEvent.getNumListeners()).toBe(0);
});
