/*
 * Runs HardwareCheckVm against a simulated network, with the log, the settings and the model spied
 * on. Time is faked, so a network test starts a check, moves the clock and only then awaits the
 * result. Those tests cover the switching of Wi-Fi, the wait for a connection and the retries of
 * the request; the last test walks through the selection and order of the table.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import { AppInfo } from '../core/appInfo';
import { Container } from '../core/dependencyInjection';
import { WebServiceError, WebServiceErrorType } from '../core/errors';
import { Reporting } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { api } from '../model/webservice/api';
import { HardwareCheckVm } from './hardwareCheckVm';

provideServices();
/**
 * The log is silenced, while the two spies below call the real methods until a test gives them an
 * answer.
 */
const report = vi.spyOn(Container.get(Reporting), 'report').mockImplementation(() => undefined);
const checkForUpdate = vi.spyOn(Container.get(MdSettings), 'checkForUpdate');
const heartbeat = vi.spyOn(Container.get(Model), 'heartbeat');
const app = Container.get(AppInfo);

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  app.type = 'ENTERPRISE';
});

/** Creates a device that is connected after the given number of seconds. */
function start(wifiPowerState: string, seconds = 0) {
  const since = Date.now();
  // Date.now() is faked too. The last look at the connection happens at 60 s, so a device
  // connected after 61 s is too late.
  const state = () => (Date.now() - since >= seconds * 1000 ? 'connected' : 'disconnected');
  const switched: string[] = [];
  const vm = new HardwareCheckVm({
    playAudio: async () => undefined,
    network: {
      wifiPowerState: () => wifiPowerState,
      wifiConnectedState: state,
      phoneDataConnectionState: state,
      turnWifiOn: () => switched.push('on'),
      turnWifiOff: () => switched.push('off'),
    },
  });
  vm.initialize();
  return { vm, switched };
}

const refused = new WebServiceError(WebServiceErrorType.AjaxError, api.Auth.Heartbeat, {});

test.each([
  ['wlanTest', 'disabled', 60, [], 'pass', 'on off', 'test passed'],
  ['wlanTest', 'enabled', 0, [refused, refused, refused], 'pass', '', 'test passed'],
  ['wlanTest', 'disabled', 61, [], 'fail', 'on off', 'test failed, connection to server failed'],
  ['wwanTest', 'enabled', 0, [], 'pass', 'off on', 'test passed'],
  ['wwanTest', 'disabled', 0, [], 'pass', '', 'test passed'],
  [
    ...(['wwanTest', 'enabled', 0, [refused, refused, new Error('disk full'), refused]] as const),
    ...(['fail', 'off on', 'test failed, web request failed 3 times'] as const),
  ],
] as const)(
  'a test of the network needs a connection and an answer: %s, Wi-Fi %s, connected after %d s',
  async (name, wifi, seconds, errors, result, switches, text) => {
    checkForUpdate.mockReset().mockResolvedValue();
    // These errors are used up before the default success: after three, the fourth and last
    // attempt passes; four make the test fail.
    for (const error of errors) checkForUpdate.mockRejectedValueOnce(error);
    const { vm, switched } = start(wifi, seconds);
    const test = vm.callTestFunction(name);
    // Covers the longest case, 60 s for the connection and 3 s for the retries. Awaiting the
    // result before this would hang, because the retries wait for the faked clock.
    await vi.advanceTimersByTimeAsync(70_000);
    expect([await test, switched.join(' ')]).toEqual([result, switches]);
    expect(report.mock.lastCall?.slice(3)).toEqual([name, text]);
  },
);

test('an app without settings from the back-end tests the connection by a heartbeat', async () => {
  app.type = 'VEHICLECHECK';
  heartbeat.mockRejectedValue(refused);
  const test = start('enabled').vm.wifiTest();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await test).toBe('fail');
  // One attempt and three retries, at 0, 1, 2 and 3 s.
  expect(heartbeat).toHaveBeenCalledTimes(4);
});

test('the selected tests follow one another', () => {
  const { vm } = start('');
  for (const { checked } of vm.testTable().slice(0, 5)) checked(false);
  // Only 3 of 8 tests are selected, less than half, so this selects all.
  vm.toggleTableEntryMarks();
  expect(vm.isTestTableEntryMarked()).toBe(true);
  for (const { checked } of vm.testTable().slice(0, 3)) checked(false);
  expect(vm.getNextActiveTest(true)).toBe('wwanTest');
  expect(vm.getWorkflowByTestname('batteryTest')).toBe('hardwareCheck/hwCheckBatteryWf');
  // The lookup of batteryTest made index 6 the active one, so gpsTest at index 7 follows. Running
  // it moves the index to the end of the table.
  expect([vm.getNextActiveTest(), vm.callTestFunction('gpsTest'), vm.getNextActiveTest()]).toEqual([
    'gpsTest',
    'fail',
    '',
  ]);
  // An unknown name leaves the index alone, so the failure is stored for gpsTest, the last row.
  expect([vm.callTestFunction('noseTest'), vm.lastTestPassed(false)]).toEqual(['unknownTest', true]);
  expect(vm.testTable().map(({ passed }) => vm.getTestResultIcon(passed()))).toEqual([
    ...Array(7).fill('mox_icons_negativ'),
    'mox_icons_cancel mox-red',
  ]);
  // Now 5 of 8 are selected, so this clears them all.
  vm.toggleTableEntryMarks();
  expect(vm.isTestTableEntryMarked()).toBe(false);
});
