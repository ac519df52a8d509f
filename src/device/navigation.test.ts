import { beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { LanguageModule } from '../contracts/languageModule';
import { MdVehicle } from '../contracts/mdVehicle';
import { Registration, type RegistrationChanges } from '../contracts/registration';
import { Container } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { MdSettings } from '../masterData/mdSettings';
import { Navigation } from './navigation';

const registrationChangedEvent = new Signal<[RegistrationChanges, unknown]>();
const filterByKeyValue = vi.fn(() => [{ No: '7', Height: 4 }]);
let deviceNo = '';
Container.provide(Registration, () => ({
  getDeviceId: () => deviceNo,
  getVehicleNo: () => '7',
  getBranch: () => '',
  getRegistrationId: () => 0,
  registrationChangedEvent,
}));
Container.provide(MdVehicle, () => ({ changedEvent: new Signal(), filterByKeyValue }));
Container.provide(
  LanguageModule,
  () => ({ getUserLang: () => 'de', addUserListener: () => undefined }) as unknown as LanguageModule,
);
const settings = Container.get(MdSettings);

beforeEach(() => {
  deviceNo = '';
});

function start() {
  const { platform, plugins } = createTestPlatform({
    Navigation: { getPackageInfo: { packageName: 'nav', versionName: '9.1' } },
  });
  const navigation = new Navigation();
  navigation.initialize(platform.navigation);
  const { calls, answers, emit } = plugins.Navigation;
  /** Registers the device, and returns the configurations that were sent because of it. */
  const register = async (number: string) => {
    deviceNo = number;
    registrationChangedEvent.dispatch({}, undefined);
    await new Promise((resolve) => setTimeout(resolve));
    return calls.splice(0).flatMap(({ operation, args }) => (operation === 'configure' ? [args] : []));
  };
  return { navigation, answers, emit, register };
}

test('the navigation app gets a changed configuration, and gets it again after a failure', async () => {
  const { navigation, answers, register } = start();
  expect(navigation.getPackageInfo()).toBeUndefined();
  const configuration = {
    api: '',
    packageName: 'com.ptvag.navigation.app',
    iosApplication: '',
    deviceNo: '1',
    language: 'de',
    vehicleData: { No: '7', Height: 4 },
  };
  expect(await register('1')).toEqual([configuration]);
  expect(filterByKeyValue).toHaveBeenCalledWith('No', '7', true);
  expect(navigation.getPackageInfo()).toEqual({ packageName: 'nav', versionName: '9.1' });

  settings.setTemporarySettings({ core: { overlay: { enabled: true } } });
  expect(await register('1')).toEqual([]);
  answers.configure = () => {
    throw { message: 'busy' };
  };
  expect(await register('2')).toHaveLength(1);
  answers.configure = undefined;
  expect(await register('2')).toEqual([{ ...configuration, deviceNo: '2' }]);
});

test('a licence is reported once, an arrival each time', () => {
  const { navigation, emit } = start();
  const [onLicense, onArrival] = [vi.fn(), vi.fn()];
  navigation.onLicenseChanged(onLicense);
  navigation.onDestinationReached(onArrival);
  for (const id of ['A', 'A', 'B']) emit('license', { navigationDeviceId: id });
  emit('destinationReached');
  emit('destinationReached');
  expect(onLicense.mock.calls).toEqual([['A'], ['B']]);
  expect(onArrival).toHaveBeenCalledTimes(2);
});
