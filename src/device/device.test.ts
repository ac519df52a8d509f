import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { mox } from '../contracts/mox';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { Battery } from './battery';
import { Device } from './device';
import { Mdm } from './mdm';
import { Reporting } from './reporting';

const settings = Container.get(MdSettings);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function start(info: object = {}) {
  const { platform, plugins } = createTestPlatform({ App: {}, Device: { getDeviceInfo: info } });
  const device = new Device();
  await device.initialize(platform.app, platform.device);
  const calls = plugins.Device.calls;
  /** Returns the arguments of the latest calls of an operation. */
  const takeCalls = async (operation: string) => {
    await vi.advanceTimersByTimeAsync(0);
    return calls.splice(0).flatMap((call) => (call.operation === operation ? Object.values(call.args) : []));
  };
  return { device, plugins, takeCalls };
}

test.each([
  [26 * 3600 + 3 * 60 + 4, '26:3:4'],
  [5 * 3600 + 7 * 60 + 8, '5:7:8'],
  [undefined, ''],
])('%i seconds after the boot the device shows "%s"', async (secondsSinceBoot, text) => {
  const { device } = await start({ secondsSinceBoot });
  vi.advanceTimersByTime(900);
  expect(device.getTimeSinceLastBootAsString()).toBe(text);
});

test('the start waits for the agent to report the id of the device, but ten seconds at most', async () => {
  const { platform, plugins } = createTestPlatform({ Mdm: { getState: { installed: true } } });
  await Container.get(Mdm).initialize(platform._mdm);
  const { device } = await start({ uniqueDeviceNo: 'D1' });
  const onChange = vi.fn(() => device.getUniqueDeviceId());
  device.addDeviceIdsChangeListener(onChange);
  const done = vi.fn();

  device.waitForDeviceIds().then(done);
  await vi.advanceTimersByTimeAsync(9_999);
  expect(done).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(done).toHaveBeenCalled();
  expect(onChange).not.toHaveBeenCalled();

  const waiting = device.waitForDeviceIds();
  plugins.Mdm.emit('deviceInfo', { uniqueDeviceNo: 'A1' });
  await waiting;
  device.setUniqueDeviceId('A1');
  expect(onChange.mock.results.map(({ value }) => value)).toEqual(['A1']);
});

test('the settings decide whether the screen stays on', async () => {
  const { platform, plugins } = createTestPlatform({ Battery: { getState: { plugged: 'unknown' } } });
  await Container.get(Battery).initialize(platform.battery);
  const { takeCalls } = await start();
  const keepAlwaysOn = async (value: number) => {
    settings.setTemporarySettings({ core: { screen: { autooff: { keepAlwaysOn: value } } } });
    return takeCalls('setKeepScreenOnEnabled');
  };
  const plug = async (plugged: string) => {
    plugins.Battery.emit('state', { plugged });
    return takeCalls('setKeepScreenOnEnabled');
  };
  expect(await keepAlwaysOn(5)).toEqual([]);
  expect(await plug('usb')).toEqual([true]);
  expect(await plug('not-plugged')).toEqual([false]);
  expect(await keepAlwaysOn(1)).toEqual([true]);
  expect(await keepAlwaysOn(1)).toEqual([]);
  expect(await plug('not-plugged')).toEqual([]);
  expect(await keepAlwaysOn(2)).toEqual([false]);
  expect(await keepAlwaysOn(0)).toEqual([false]);
});

test('the orientation of the settings applies again after a screen has requested another one', async () => {
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  const { device, takeCalls } = await start({ deviceDescription: 'TC57' });
  report.mockClear();
  const turn = async (defaultOrientation: string) => {
    settings.setTemporarySettings({ core: { screen: { orientation: { defaultOrientation } } } });
    return takeCalls('setScreenOrientation');
  };
  expect(await turn("deviceName === 'TC57' ? 1 : 0")).toEqual([1]);
  expect(await turn('1')).toEqual([]);
  await device.setRequestedScreenOrientation(10);
  expect(await turn('1')).toEqual([10, 1]);
  expect(await turn('15')).toEqual([-1]);
  expect(report).not.toHaveBeenCalled();
  expect(await turn('unknown.name')).toEqual([]);
  const [level, , , , text] = report.mock.lastCall!;
  expect([level, text]).toEqual([
    8,
    'core/screen/orientation/defaultOrientation Error: unknown is not defined',
  ]);
});

test('only listeners with exclusive input get the back button', async () => {
  const { device, plugins } = await start();
  const [onBack, onInput] = [vi.fn(), vi.fn()];
  device.addBackButtonListener(onBack);
  device.requestInputExclusive(onInput);
  plugins.App.emit('goBack');
  device.releaseInputExclusive(onInput);
  plugins.App.emit('goBack');
  expect([onInput.mock.calls, onBack.mock.calls]).toEqual([[['back']], [[]]]);
});

test('listeners get the events of the device until they are removed', async () => {
  const { device, plugins } = await start();
  const tell = (id: string) => {
    device.setUniqueDeviceId(id);
    plugins.Device.emit('timeChanged');
    plugins.Device.emit('userPresent');
    plugins.App.emit('resumed');
  };
  const listener = vi.fn();
  device.addDeviceIdsChangeListener(listener);
  device.addSystemClockChangedListener(listener);
  device.addUserPresentChangedListener(listener);
  device.addOnResumeListener(listener);
  tell('D1');
  expect(listener.mock.calls).toEqual([[], [], [true], []]);
  device.removeDeviceIdsChangeListener(listener);
  device.removeSystemClockChangedListener(listener);
  device.removeUserPresentChangedListener(listener);
  device.removeOnResumeListener(listener);
  tell('D2');
  expect(listener).toHaveBeenCalledTimes(4);
});

test('without plugins the getters work, and debugging still writes to the console', async () => {
  const device = new Device();
  await device.initialize();
  expect([device.getActivityState(), device.getUniqueDeviceId()]).toEqual([-1, '']);
  const onChange = vi.fn();
  device.onDebuggingModeEnabledChanged(onChange);
  await expect(device.setDebuggingModeEnabled(true)).rejects.toThrow('Plugin not available');
  expect([onChange.mock.calls, mox.reportToConsole]).toEqual([[[true]], true]);
  mox.reportToConsole = false;
});

test('the failed launch of another app is logged at the normal level', async () => {
  const { device, plugins } = await start();
  plugins.Device.answers.launchPackage = () => {
    throw { message: 'not installed' };
  };
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  await expect(device.launchApplicationByPackageName(['a', 'b'])).rejects.toThrow('not installed');
  expect(plugins.Device.calls.at(-1)?.args).toEqual({ packageName: 'a', packageNames: ['a', 'b'] });
  expect(report.mock.calls[0]?.slice(0, 5)).toEqual([
    4,
    'software',
    'device/device',
    'launchApplicationByPackageName',
    'error while launching application',
  ]);
});
