import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import type { Device } from '../contracts/device';
import type {
  MasterDataTable,
  MasterDataVersion,
  SettingsRecord,
  SettingsRequests,
} from '../contracts/model';
import { moment } from '../core/date';
import { createMasterDataTable } from './testing/memoryMasterData';

const APP_VERSION = '2.10.0';
const FILE = '/data/settings.json';
const TWIN = '/data/settings.json.installed';
const PUBLIC_FILE = '/sd/Download/QorE/masterData/settings.json';

/** The data that are kept from one start to the next. */
let rows: MasterDataVersion[];
let files: Record<string, string>;

beforeEach(() => {
  rows = [];
  files = {};
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const pathOf = (uri: string) => uri.replace('file://', '');

const filePlugin = {
  getUri: ({ directory }: { directory: string }) => ({
    uri: directory === 'external-storage' ? '/sd' : '/data',
  }),
  stat({ uri }: { uri: string }) {
    if (!(pathOf(uri) in files)) throw 'Not found';
  },
  readFile({ uri }: { uri: string }) {
    if (!(pathOf(uri) in files)) throw 'Not found';
    return { data: files[pathOf(uri)] };
  },
  writeFile({ uri, data }: { uri: string; data: string }) {
    files[pathOf(uri)] = data;
  },
  copy({ fromUri, toUri }: { fromUri: string; toUri: string }) {
    if (!(pathOf(fromUri) in files)) throw 'Not found';
    files[pathOf(toUri)] = files[pathOf(fromUri)];
  },
  delete({ uri }: { uri: string }) {
    delete files[pathOf(uri)];
  },
};

interface Options {
  storeSettings?: object;
  isAgentInstalled?: boolean;
  deviceDescription?: string;
  serverSettings?: SettingsRecord;
  /** Creates a listener that is called before all others. */
  listener?: (settings: { getSettings(path: string): unknown }) => () => void;
}

/** Starts the app again, with new services. */
async function start(options: Options = {}) {
  vi.resetModules();
  const { Container } = await import('../core/dependencyInjection');
  const { MdSettings } = await import('./mdSettings');
  const { MdStorage } = await import('./mdStorage');
  const { File } = await import('../device/file');
  const { Store } = await import('../device/store');
  const { AppInfo } = await import('../core/appInfo');

  const { platform, plugins } = createTestPlatform({
    File: filePlugin,
    Store: { getSettings: options.storeSettings },
  });
  await Container.get(File).initialize(platform.file);
  if (options.storeSettings) Container.get(Store).initialize(platform.store);
  Container.get(AppInfo).version = APP_VERSION;

  const model = {
    ...createMasterDataTable(rows),
    requestSettingsActivated: vi.fn(async () => {}),
    requestCheckSettingsServerData: vi.fn(async () => options.serverSettings ?? null),
    requestSettingsServerData: vi.fn(async () => options.serverSettings ?? null),
  } satisfies MasterDataTable & SettingsRequests;
  const device: Device = {
    getDeviceDescription: () => options.deviceDescription ?? '',
    addSystemClockChangedListener() {},
  };
  const settings = Container.get(MdSettings);
  const changed = vi.fn();
  if (options.listener) settings.addListener(options.listener(settings));
  settings.addListener(changed);
  await Container.get(MdStorage).initialize(model, device);
  await settings.initialize(model, device, { isInstalled: () => !!options.isAgentInstalled });
  const storeCalls = plugins.Store.calls.map(({ operation }) => operation);
  return { settings, model, changed, storeCalls, store: plugins.Store };
}

const configure = (name: string) => ({ site: { name } });
const siteName = 'site.name';

test('without a configuration, the defaults apply and listeners are called', async () => {
  const { settings, changed } = await start();
  expect(settings.getSettings('core.reporting.maxAge')).toBe(14);
  expect(settings.getSettings('core.reporting', true)).toBeUndefined();
  expect(settings.getSettings()).toBe(settings.getSettings(''));
  expect(settings.getSettings(12 as unknown as string)).toBeNull();
  expect(settings.isOutdated()).toBe(true);
  expect(changed).toHaveBeenCalledTimes(1);
});

test('a settings file is applied once and does not replace newer settings', async () => {
  files[FILE] = JSON.stringify(configure('file'));
  const first = await start({ isAgentInstalled: true });
  expect(first.settings.getSettings(siteName)).toBe('file');
  expect(first.settings.getVersion()).toBe('0');
  expect(first.model.requestSettingsActivated).not.toHaveBeenCalled();
  expect(files).toEqual({ [FILE]: files[FILE], [TWIN]: files[FILE] });

  await first.settings.setSettings({ config: configure('editor') });
  expect((await start()).settings.getSettings(siteName)).toBe('editor');

  files[FILE] = JSON.stringify(configure('new file'));
  expect((await start()).settings.getSettings(siteName)).toBe('new file');

  files[FILE] = '{"site":';
  expect((await start()).settings.getSettings(siteName)).toBe('new file');
});

test('a listener that throws blocks neither the other listeners nor later settings', async () => {
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
  files[FILE] = JSON.stringify(configure('bad'));
  const breakOn = (settings: { getSettings(path: string): unknown }) => () => {
    if (settings.getSettings(siteName) === 'bad') throw new Error('unusable');
  };
  await start({ listener: breakOn });
  files[FILE] = JSON.stringify(configure('better'));
  const { settings, changed } = await start({ listener: breakOn });
  expect(settings.getSettings(siteName)).toBe('better');
  expect(changed).toHaveBeenCalledTimes(2);
  expect(reported).toHaveBeenCalledTimes(2);
  reported.mockRestore();
});

test('if nothing is stored, a former settings file is applied again, or its public copy', async () => {
  files[FILE] = files[TWIN] = JSON.stringify(configure('file'));
  expect((await start()).settings.getSettings(siteName)).toBe('file');

  rows = [];
  files = { [PUBLIC_FILE]: JSON.stringify(configure('public')) };
  expect((await start()).settings.getSettings(siteName)).toBeUndefined();
  expect((await start({ isAgentInstalled: true })).settings.getSettings(siteName)).toBe('public');
});

test('the store app provides the settings when there are no others', async () => {
  const storeSettings = configure('store');
  expect((await start({ storeSettings })).settings.getSettings(siteName)).toBe('store');
  const { storeCalls } = await start({ storeSettings });
  expect(storeCalls).toEqual([]);
});

test("the back-end's configuration is reported as active, and copied to the files and the store app", async () => {
  const serverSettings = { config: configure('server'), versionLabel: '7', softwareVersion: APP_VERSION };
  const { settings, model, store } = await start({
    serverSettings,
    storeSettings: configure('store'),
    isAgentInstalled: true,
  });
  files[`${PUBLIC_FILE}.installed`] = 'old';
  await settings.checkForUpdate();
  expect(model.requestCheckSettingsServerData).toHaveBeenCalledWith(APP_VERSION, '0');
  expect(model.requestSettingsActivated).toHaveBeenCalledWith(expect.anything(), APP_VERSION, '7');
  const text = JSON.stringify(serverSettings.config);
  await expect.poll(() => files).toEqual({ [FILE]: text, [TWIN]: text, [PUBLIC_FILE]: text });
  expect(store.calls).toContainEqual({
    operation: 'setSettings',
    args: { settings: serverSettings.config },
  });
  expect(settings.isOutdated()).toBe(false);
  model.requestCheckSettingsServerData.mockResolvedValue(null);
  await settings.checkForUpdate();
  expect(model.requestCheckSettingsServerData).toHaveBeenLastCalledWith(APP_VERSION, '7');

  await settings.deleteSettingsFile();
  expect(files).toEqual({ [TWIN]: text });
});

test('a configuration that waited for this app version keeps its label while its file is being written', async () => {
  const waiting = { softwareVersion: APP_VERSION, version: '7', content: configure('server') };
  const never = { plannedActivationDate: null, activationDate: null };
  rows.push({ id: 1, mdType: 'settings', active: 0, ...waiting, ...never });
  const writeFile = vi.spyOn(filePlugin, 'writeFile').mockImplementation(({ uri, data }) => {
    files[pathOf(uri)] = data;
    return new Promise((resolve) => setTimeout(resolve, 10));
  });
  const { settings } = await start();
  writeFile.mockRestore();
  expect(settings.getVersion()).toBe('7');
});

test('a settings file that cannot be written does not make the old one look new', async () => {
  files[FILE] = files[TWIN] = 'old';
  const { settings } = await start();
  const writeFile = vi.spyOn(filePlugin, 'writeFile').mockImplementationOnce(() => {
    throw 'disk full';
  });
  await settings.saveSettingsFile(configure('new'));
  writeFile.mockRestore();
  expect(files).toEqual({ [FILE]: 'old', [TWIN]: 'old' });
});

test('a planned configuration replaces the temporary one at its time, and overrides apply to both', async () => {
  const { settings, changed } = await start();
  vi.useFakeTimers();
  await settings.setSettings({ config: configure('stored') });
  settings.setTemporarySettings(configure('temporary'));
  expect(settings.getSettings(siteName)).toBe('temporary');
  settings.revertTemporarySettings();
  expect(settings.getSettings(siteName)).toBe('stored');

  settings.overrideSettings({ site: { id: 1 } });
  settings.overrideSettings({ hub: { x: 1 } });
  settings.setTemporarySettings(configure('temporary'));
  expect(settings.getSettings('', true)).toEqual({ site: { name: 'temporary', id: 1 }, hub: { x: 1 } });

  await settings.setSettings({
    config: configure('planned'),
    plannedActivationDate: moment().add(1, 'hour'),
  });
  changed.mockClear();
  await vi.advanceTimersByTimeAsync(3_599_000);
  expect(changed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(changed).toHaveBeenCalledTimes(1);
  expect(settings.getSettings('site')).toEqual({ name: 'planned', id: 1 });
  settings.overrideSettings(null);
  expect(settings.getSettings('site')).toEqual({ name: 'planned' });
});

test('hardware settings for one kind of device replace the general ones completely', async () => {
  const scannerKeys = { keyShortcuts: { F1: 'scan' } };
  const { settings } = await start({ deviceDescription: 'T55' });
  settings.setTemporarySettings({ hardware: { devSpecConfig: { T55: scannerKeys } } });
  expect(settings.getSettings('hardware.config')).toEqual(scannerKeys);
  settings.setTemporarySettings({});
  expect(settings.getSettings('hardware.config.camera.triggerKeys')).toEqual(['Enter']);
});

test('the settings contain master data, even in groups and as text with comments', async () => {
  const { settings } = await start();
  settings.setTemporarySettings({
    masterData: { rules: '// none\n{"a":1}', trainingData: { tours: [1] }, branding: null },
  });
  expect(settings.getMasterData('rules', 'json')).toEqual({ a: 1 });
  expect(settings.getMasterData('rules', 'text', true)).toBe('// none\n{"a":1}');
  expect(settings.getMasterData('trainingData/tours', 'json')).toEqual([1]);
  expect(settings.getMasterData('branding', 'text')).toBeNull();
  expect(settings.getMasterData('status', 'json')).toBeNull();
});

test('a page from the development back-end uses it by default, unless a configuration names another one', async () => {
  vi.stubGlobal('baseConfig', { env: {}, backendUrl: 'http://localhost:8080/DataServices/' });
  const path = 'core.backendCommunication.backendUrl';
  const { settings } = await start();
  expect(settings.getSettings(path)).toBe('http://localhost:8080/DataServices/');
  settings.setTemporarySettings({ core: { backendCommunication: { backendUrl: 'https://host/' } } });
  expect(settings.getSettings(path)).toBe('https://host/');
});
