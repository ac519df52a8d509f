import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Answers, createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { Device } from './device';
import { Reporting } from './reporting';
import { Scanner } from './scanner';

const settings = Container.get(MdSettings);
beforeEach(() => {
  vi.useFakeTimers();
  settings.revertTemporarySettings();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function start(answers: Answers = {}) {
  const { platform, plugins } = createTestPlatform({
    App: {},
    Scanner: { isSupported: { supported: true }, isReady: { ready: true }, ...answers },
  });
  await Container.get(Device).initialize(platform.app);
  const scanner = new Scanner();
  await scanner.initialize(platform.scanner);
  /** Returns the latest calls of the plugin. */
  const takeCalls = async () => {
    await vi.advanceTimersByTimeAsync(0);
    return plugins.Scanner.calls
      .splice(0)
      .map(({ operation, args }) => (args ? [operation, args] : operation));
  };
  return { scanner, takeCalls, emit: plugins.Scanner.emit, app: plugins.App };
}

test('the engine is started step by step, and follows the screens and the settings', async () => {
  const { scanner, takeCalls } = await start();
  const onReady = vi.fn();
  scanner.addScannerReadyStatusListener(onReady);
  expect((await takeCalls()).slice(3)).toEqual([['prepare', { audioFeedbackMode: 0, config: {} }], 'open']);
  expect(onReady).toHaveBeenCalledWith(true);

  scanner.enable(() => undefined);
  scanner.setMultiBarcodeEnabled(true);
  expect(await takeCalls()).toEqual([
    'enable',
    [
      'modifyProfile',
      {
        config: {
          scanning_mode: 3,
          instant_reporting_enable: 'true',
          TRIG_SCAN_MODE: 'continuous',
          DEC_WINDOW_MODE: false,
        },
      },
    ],
  ]);

  settings.setTemporarySettings({
    hardware: { config: { scanner: { config: { TRIG_SCAN_MODE: 'level', beep: 1 } } } },
  });
  const [[operation, { config }]] = (await takeCalls()) as [[string, { config: object }]];
  expect([operation, config]).toEqual([
    'prepare',
    expect.objectContaining({ TRIG_SCAN_MODE: 'continuous', beep: 1 }),
  ]);
  scanner.setMultiBarcodeEnabled(false);
  scanner.disable();
  expect(await takeCalls()).toEqual([
    [
      'modifyProfile',
      {
        config: {
          scanning_mode: 1,
          instant_reporting_enable: 'false',
          TRIG_SCAN_MODE: 'level',
          DEC_WINDOW_MODE: true,
          beep: 1,
        },
      },
    ],
    'disable',
  ]);
  settings.setTemporarySettings({ core: { scanner: { audio: { feedbackmode: 1 } } } });
  expect(await takeCalls()).toEqual([['prepare', { audioFeedbackMode: 1, config: {} }]]);
});

test('a failing step is tried five times, and again after the app or the engine has come back', async () => {
  const open = () => {
    throw { message: 'busy' };
  };
  const { scanner, takeCalls, emit, app } = await start({ open });
  const five = Array(5).fill('open');
  expect((await takeCalls()).slice(4)).toEqual(five);
  scanner.enable(() => undefined);
  expect(await takeCalls()).toEqual([]);
  expect(scanner.isReady()).toBe(false);
  await expect(scanner.startScanning()).rejects.toThrow('Scanner is not enabled');

  app.emit('resumed');
  await vi.advanceTimersByTimeAsync(1999);
  expect(await takeCalls()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(await takeCalls()).toEqual(five);
  emit('providerReady');
  expect(await takeCalls()).toEqual(five);
});

test('only the last caller that enabled the scanner gets the scans', async () => {
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  const { scanner, emit } = await start();
  const [first, second] = [vi.fn(), vi.fn()];
  scanner.enable(first);
  scanner.enable(second, undefined, 'parameters');
  const scan = { type: 'CODE128', data: 'A\0B' };
  emit('scan', scan);
  expect(report.mock.lastCall?.[4]).toBe('scan result: A\\x00B');
  scanner.disable();
  emit('scan', scan);
  expect(first).not.toHaveBeenCalled();
  expect(second.mock.calls).toEqual([[scan, 'parameters']]);
});

test('without an engine the camera still scans', async () => {
  const { scanner, takeCalls, emit } = await start({
    isSupported: { supported: false },
    isReady: { ready: false },
  });
  await takeCalls();
  const onScan = vi.fn();
  scanner.enable(onScan);
  await scanner.startCameraScanner({ orientation: undefined, torchButton: true, torchEnabled: false });
  expect((await takeCalls()).map(([operation]) => operation)).toEqual(['startCameraScanner']);
  emit('scan', { type: 'QR', data: '1' });
  expect(onScan).toHaveBeenCalledTimes(1);
  expect(scanner.isAvailable()).toBe(false);
});
