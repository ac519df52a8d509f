import { beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { provideServices } from '../application/providedServices';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { PlatformError } from '../core/errors';
import { Device } from '../device/device';
import { Mdm } from '../device/mdm';
import { Notification } from '../device/notification';
import { MdSettings } from '../masterData/mdSettings';
import { DeviceVm } from './deviceVm';

provideServices();
const device = Container.get(Device);
const mdm = Container.get(Mdm);

beforeEach(() => void vi.restoreAllMocks());

test('memory sizes are cut to three decimals, not rounded', () => {
  vi.spyOn(device, 'getMemorySize').mockReturnValue(1_000_000);
  vi.spyOn(device, 'getStorageSize').mockReturnValue(64 * 2 ** 30);
  vi.spyOn(device, 'getMaximumCpuFrequency').mockReturnValue(2_016_000_000);
  const vm = new DeviceVm({ subscriptions: [] });
  expect([vm.memoryRamTotalSize(), vm.memoryIntStorageTotalSize(), vm.maximumCpuFrequency]).toEqual([
    0.953, 65536, 2.016,
  ]);
});

test('an action returns at once, even if the device fails', () => {
  const vibrate = vi.spyOn(device, 'vibrate').mockRejectedValue(new PlatformError('no motor'));
  const setMode = vi.spyOn(mdm, 'setTouchscreenActionMode').mockResolvedValue();
  const vm = new DeviceVm({ subscriptions: [] });
  expect([vm.vibrate(0, 300), vm.vibrate(50, 128)]).toEqual([true, true]);
  expect(vibrate.mock.calls).toEqual([
    [200, undefined],
    [50, 128],
  ]);
  expect([vm.setTouchActionModeFingerOnly(), vm.openSystemWifiSettings()]).toEqual([true, true]);
  expect(setMode.mock.calls).toEqual([[5, -1]]);
});

test('the device shares its connection only with a key', async () => {
  const setTethering = vi.spyOn(mdm, 'setWifiTethering').mockResolvedValue();
  const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockReturnValue();
  const vm = new DeviceVm({ subscriptions: [] });
  vm.wifiTetheringOn();
  await expect.poll(() => notifyError).toHaveBeenCalled();
  Container.get(MdSettings).setTemporarySettings({ core: { radio: { tethering: { key: '12345678' } } } });
  vm.wifiTetheringOn();
  await expect.poll(() => setTethering.mock.calls).toEqual([[true, 'QorE-Tethering', '12345678']]);
});

test('permissions count as granted only if all of them are', async () => {
  vi.spyOn(device, 'requestAppPermissions').mockResolvedValue({ camera: 'granted', storage: 'denied' });
  const vm = new DeviceVm({ subscriptions: [] });
  expect(await vm.requestPermissions(['camera', 'storage'])).toBe(false);
  expect(await vm.requestPermissions('camera')).toBe(true);
});

test('the driver is notified only while another app is in the foreground', async () => {
  const notification = Container.get(Notification);
  vi.spyOn(notification, 'isAvailable').mockReturnValue(true);
  const show = vi.spyOn(notification, 'showNotification').mockResolvedValue();
  const state = vi.spyOn(device, 'getActivityState').mockReturnValue(1);
  const vm = new DeviceVm({ subscriptions: [] });
  await vm.showBackgroundNotification('ORDER');
  state.mockReturnValue(0);
  await vm.showBackgroundNotification('ORDER');
  const key = 'controlChannel.notifications.ORDER';
  expect(show.mock.calls).toEqual([['ORDER', `${key}.title`, `${key}.message`]]);
});

test('the workflow gets hardware keys as soon as it has a handler for them', async () => {
  const { platform, plugins } = createTestPlatform({ Mdm: {} });
  await mdm.initialize(platform._mdm);
  const parent: ConstructorParameters<typeof DeviceVm>[0] = { subscriptions: [] };
  new DeviceVm(parent);
  const key = {
    ...{ keyCode: 27, keyAction: 0, scanCode: 1, repeatCount: 2, systemTimeInMillis: 3 },
    symbolicKeyName: 'CAMERA',
  };
  plugins.Mdm.emit('hwKey', key);
  parent.onHardwareKeyEvent = vi.fn();
  plugins.Mdm.emit('hwKey', key);
  expect(vi.mocked(parent.onHardwareKeyEvent).mock.calls).toEqual([[27, 0, 1, 2, 3, 'CAMERA']]);
});
