// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import { BusyStack } from '../core/busyStack';
import { Container } from '../core/dependencyInjection';
import { Device } from '../device/device';
import { File } from '../device/file';
import { LocationManager } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { MdMiscItem } from '../masterData/mdMiscItem';
import { MdSettings } from '../masterData/mdSettings';
import { MdStorage } from '../masterData/mdStorage';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import * as transport from '../model/webservice/transport';
import { SoftwareVm } from './softwareVm';

provideServices();
const settings = Container.get(MdSettings);
const parent = { subscriptions: [], branch: '46' };
const open = () => new SoftwareVm(parent);

beforeEach(() => void settings.setTemporarySettings({}));
afterEach(() => void vi.restoreAllMocks());

test('addresses are opened in the apps that the settings name', () => {
  const device = Container.get(Device);
  const opened: unknown[] = [];
  for (const name of [
    'launchApplicationByUri',
    'launchSpecificApplicationByUri',
    'launchQorBrowser',
  ] as const)
    vi.spyOn(device, name).mockImplementation(async (...values: unknown[]) => void opened.push(values));
  const vm = open();
  const browser = 'de.moxgmbh.karvel.mobile.browser';
  vm.launchApplicationByUri('tel:  0731 123');
  vm.launchApplicationByUri('https://a.example/list', 'application/pdf');
  settings.setTemporarySettings({
    core: { defaultApplications: { browser: ' one,, two ', email: browser, phone: null } },
  });
  vm.launchApplicationByUri('https://a.example/');
  vm.launchApplicationByUri('mailto:a@a.example');
  vm.launchApplicationByUri('tel:0731');
  expect(opened).toEqual([
    ['tel:0731 123', undefined],
    [['com.google.android.apps.pdfviewer'], 'https://a.example/list', 'application/pdf'],
    [['one', 'two'], 'https://a.example/', undefined],
    ['', 'mailto:a@a.example', settings.getSettings('core.browser.default')],
    ['tel:0731', undefined],
  ]);
});

test('pages list the versions of master data, and the state of the agent in words', () => {
  const versions = ['driver', 'status', 'settings', 'branches'].map((mdType) => ({ mdType, version: '1' }));
  vi.spyOn(Container.get(MdStorage), 'getVersions').mockReturnValue(versions as never);
  const vm = open();
  expect(vm.mdVersions().map(({ type }) => type)).toEqual(['settings', 'status', 'branches', 'driver']);
  expect([vm.mobileAgentEnabledStatus(), vm.mobileAgentConnectionStatus()]).toEqual(['unknown', 'unknown']);
  expect([-2, 0, 4, 7].map(vm.mobileAgentConnectionIndication)).toEqual([
    'unknown',
    'offline',
    'online',
    'unknown',
  ]);
  expect(vm.mobileAgentAccessibilityServiceStatusIndication(0)).toBe('disabled');
});

test('the settings filter the items that are requested, and a faulty filter requests all', async () => {
  const check = vi.spyOn(Container.get(MdMiscItem), 'checkForUpdate').mockResolvedValue();
  const byBranch = '{ branchFilter: [self.baseVm.branch] }';
  const byMasterData = '{ vehicles: self.mdVehicle.getData().length }';
  const byDevice = '{ typeFilter: [self.registration.getDeviceId()] }';
  for (const filter of [byDevice, byBranch, byMasterData, 'self.unknown()']) {
    settings.setTemporarySettings({ core: { masterData: { miscItems: { filter } } } });
    await open().requestMiscItemMasterData(true);
  }
  const deviceId = Container.get(Registration).getDeviceId();
  expect(check.mock.calls).toEqual([
    [{ typeFilter: [deviceId] }, true],
    [{ branchFilter: ['46'] }, true],
    [{ vehicles: 0 }, true],
    [{}, true],
  ]);
});

test('expressions can repair and move the agent, and get the result', async () => {
  const mdm = Container.get(Mdm);
  const fix = vi.spyOn(mdm, 'fixConfiguration').mockResolvedValue();
  vi.spyOn(mdm, 'moveToOtherServer').mockImplementation(async (url, isTestRun) => [url, isTestRun]);
  vi.spyOn(mdm, 'setMsRdcAutoFillInPassword').mockRejectedValue(new Error('refused'));
  const vm = open();
  await vm.fixAgentConfigurationParameters({ group: 'A' });
  expect(fix).toHaveBeenCalledWith({ group: 'A' });
  expect(await vm.moveMobileAgentToOtherServer('https://a.example', true)).toEqual([
    'https://a.example',
    true,
  ]);
  await expect(vm.setAgentRdpAutofillPassword('secret')).rejects.toThrow('refused');
});

test('a clicked restart passes nothing on, and a change of the server only the device number', async () => {
  const steps: unknown[] = [];
  const model = Container.get(Model);
  Container.get(Registration).getRegistration().deviceId = 'D7';
  vi.spyOn(settings, 'saveSettingsFile').mockImplementation(async (config) => void steps.push(config));
  vi.spyOn(model, 'deleteDatabase').mockImplementation(async () => void steps.push('deleted'));
  vi.spyOn(Container.get(LocationManager), 'reloadWebApp').mockImplementation((parameters) => {
    steps.push(parameters);
  });
  const vm = open();
  const onClick: (entry: object) => unknown = vm.reloadWebApp;
  onClick.call(vm, { caption: 'Restart' });
  vm.switchServer({ core: {} });
  await expect.poll(() => steps).toEqual([undefined, { core: {} }, 'deleted', { deviceNo: 'D7' }]);
  for (const item of Container.get(BusyStack).items.slice()) item.remove();
});

test('a download is written to a file in its folder, or rejects', async () => {
  const file = Container.get(File);
  const written: unknown[] = [];
  vi.spyOn(file, 'writeFile').mockImplementation(async (uri, content) => void written.push([uri, content]));
  const answer = { outcome: 'done', readyState: 4, status: 200, statusText: 'OK' } as const;
  const response = new Uint8Array([1, 2]).buffer;
  const send = vi.spyOn(transport, 'sendFromPage').mockResolvedValue({ ...answer, response });
  const vm = open();
  const path = 'file:///data/list.pdf';
  expect(await vm.downloadFile('https://a.example/list', 'file:///data', 'list.pdf')).toBe(path);
  expect(written).toEqual([[path, new Uint8Array([1, 2])]]);
  expect(await vm.downloadFile('https://a.example/list', 'file:///data', '')).toBe(
    'file:///data/qore-download.tmp',
  );

  await expect(
    vm.downloadFile('https://a.example/list', 'file:///data', '../settings.json'),
  ).rejects.toThrow();
  send.mockResolvedValue({ ...answer, status: 404, response });
  const failure = vm.downloadFile('https://a.example/list', 'file:///data');
  await expect(failure).rejects.toMatchObject({ info: { statusName: '404' } });
  expect([written.length, Container.get(BusyStack).items.length]).toEqual([2, 0]);
});
