// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { Model } from '../../contracts/model';
import { Container } from '../../core/dependencyInjection';
import { ErrorHandler } from '../../core/errorHandler';
import { Device } from '../../device/device';
import { Mdm } from '../../device/mdm';
import { Reporting } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { ThemeModule } from './themeModule';

/**
 * Starts a new module on a test platform. `stored` stands for the persistent storage: saving
 * writes into the same object, so passing it to a second call acts as a restart that finds the
 * driver's earlier choices.
 */
async function start(stored: Record<string, string> = {}) {
  const { platform, plugins } = createTestPlatform({ App: {}, Device: {} });
  await Container.get(Device).initialize(platform.app, platform.device);
  const model = {
    loadPersistantData: async (name: string) => stored[name],
    savePersistantData: async (name: string, text: string) => void Object.assign(stored, { [name]: text }),
  };
  Container.provide(Model, () => model as unknown as Model);
  const theme = new ThemeModule();
  await theme.initialize();
  // Waits for one timer turn first, so that promise steps still pending have reached the plugin.
  // Gives the arguments of the latest call, or undefined if there was none.
  const brightness = async () => {
    await new Promise((resolve) => setTimeout(resolve));
    return plugins.Device.calls.filter((call) => call.operation === 'setScreenBrightnessLevel').at(-1)?.args;
  };
  return { theme, stored, brightness };
}

test('the theme, size and brightness that the driver has chosen apply at once, and again after a restart', async () => {
  // The two theme classes must both disappear, even the one that the module never set, while
  // "other" must survive.
  document.body.className = 'other mox-theme-a mox-theme-x';
  const { theme, stored, brightness } = await start();
  const listener = vi.fn();
  theme.addListener(listener);
  theme.setTheme('mox-theme-b');
  theme.setSize(120);
  // The same size again must neither save nor notify, which the count of four below proves.
  theme.setSize(120);
  // The level reaches the window only in manual mode. In automatic mode the window would get -1
  // instead of 300.
  theme.setBrightnessMode(false);
  theme.setBrightnessLevel(300);
  expect(document.body.className).toBe('other mox-theme-b');
  expect(document.documentElement.style.fontSize).toBe('120%');
  expect(await brightness()).toEqual({ level: 300 });
  // The listener was added after the start, so only the theme, the first size, the mode and the
  // level count.
  expect(listener.mock.calls).toHaveLength(4);

  const next = await start(stored);
  const settings = Container.get(MdSettings);
  settings.setTemporarySettings({ core: { theme: { defaultTheme: 'mox-theme-a', defaultSize: 80 } } });
  // The settings listener loads the stored choice asynchronously, so the defaults could only win
  // after this wait.
  await new Promise((resolve) => setTimeout(resolve));
  expect([next.theme.getTheme(), next.theme.getSize(), next.theme.getBrightnessLevel()]).toEqual([
    'mox-theme-b',
    120,
    300,
  ]);
  settings.revertTemporarySettings();
});

test('an unusable theme or group of settings counts as missing, and is logged once', async () => {
  const settings = Container.get(MdSettings);
  const report = vi.spyOn(Container.get(Reporting), 'report').mockImplementation(() => undefined);
  // The blank at the end makes the theme unusable, so the module keeps its initial one. The size
  // beside it still applies.
  settings.setTemporarySettings({ core: { theme: { defaultTheme: 'mox-theme-b ', defaultSize: 80 } } });
  const { theme } = await start();
  expect([theme.getTheme(), theme.getSize()]).toEqual(['mox-theme-a', 80]);
  settings.setTemporarySettings({ core: { theme: null } });
  await start();
  // The new module begins with its own 95, because the 80 was held by the earlier instance.
  expect(document.documentElement.style.fontSize).toBe('95%');
  const texts = report.mock.calls.map(([, , , , text]) => text);
  // The list is exact, so a repeated message would fail too. The null group gives two messages,
  // because the module reads the group and then the theme inside it.
  expect(texts.filter((text) => text?.includes('cannot be used'))).toEqual([
    'The setting core.theme.defaultTheme cannot be used: "mox-theme-b "',
    'The setting core.theme cannot be used: null',
    'The setting core.theme.defaultTheme cannot be used: null',
  ]);
  report.mockRestore();
  settings.revertTemporarySettings();
});

test('without a readable choice the settings apply, and the agent sets the brightness if it is installed', async () => {
  const mdm = Container.get(Mdm);
  const calls = [
    vi.spyOn(mdm, 'isInstalled').mockReturnValue(true),
    vi.spyOn(mdm, 'setScreenBrightnessLevel').mockResolvedValue(),
    vi.spyOn(mdm, 'setScreenAutoBrightnessEnabled').mockResolvedValue(),
  ];
  const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockImplementation(() => {});
  // The cut-off JSON makes the parser throw. The module reports that once and goes on as if
  // nothing were stored.
  const { theme, brightness } = await start({ theme: '{"theme":' });
  expect(notifyError).toHaveBeenCalledTimes(1);
  expect([theme.getTheme(), document.documentElement.style.fontSize]).toEqual(['mox-theme-a', '95%']);
  theme.setBrightnessLevel(700);
  const [, level, automatic] = calls.map((call) => call.mock.calls);
  // The 500 comes from the start and the 700 from the setter. The mode is sent only at the start,
  // because a new level does not touch it.
  expect([level, automatic]).toEqual([[[500], [700]], [[true]]]);
  // The app's window does not override the brightness.
  expect(await brightness()).toEqual({ level: -1 });
  for (const call of [...calls, notifyError]) call.mockRestore();
});
