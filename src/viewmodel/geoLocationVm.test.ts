/*
 * Checks that a refused permission does not stop the watch for positions, and how an address
 * becomes the target of the navigation app. The services are registered once for all tests. The
 * spies sit on instances from the container, which the view model gets injected as well, so they
 * must be in place before its methods are called.
 */
import { expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import { Container } from '../core/dependencyInjection';
import { PlatformError } from '../core/errors';
import { Device } from '../device/device';
import { Navigation } from '../device/navigation';
import { Address } from '../model/data/address';
import { GeoModule } from '../model/positions/geoModule';
import { GeoLocationVm } from './geoLocationVm';

provideServices();

test('positions are watched even if the driver refuses the permission', async () => {
  const device = Container.get(Device);
  vi.spyOn(device, 'requestAppPermissions').mockRejectedValue(new PlatformError('refused'));
  const startWatch = vi.spyOn(Container.get(GeoModule), 'startWatch').mockReturnValue(true);
  await new GeoLocationVm({ subscriptions: [] }).activate();
  expect(startWatch).toHaveBeenCalledOnce();
});

test('the navigation app gets the address, and its position only if that is complete', async () => {
  const startNavigation = vi.spyOn(Container.get(Navigation), 'startNavigation').mockResolvedValue();
  const vm = new GeoLocationVm({ subscriptions: [] });
  const address = new Address();
  Object.assign(address, { name1: 'Depot', name3: 'Gate 2', streetNumber: '7', country: 'D', longitude: 9 });
  // The address has a longitude but no latitude yet, so the target must contain neither. The
  // missing second name must not leave a double space in "Depot Gate 2".
  await vm.startNavigation(address, { provider: 'P', routeReference: 'R' });
  address.latitude = 48;
  await vm.startNavigation(address);
  // Without an address the app is still opened, but with no target.
  await vm.startNavigation();
  const [first, second, third] = startNavigation.mock.calls.map(([target]) => target);
  expect(first).toEqual({
    ...{ name: 'Depot Gate 2', street: '', houseNo: '7', postcode: '', city: '', countryCode: 'D' },
    ...{ addInfoProvider: 'P', addInfoRouteReference: 'R' },
  });
  expect(second).toMatchObject({ latitude: 48, longitude: 9 });
  expect(third).toBeUndefined();
});
