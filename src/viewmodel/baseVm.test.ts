// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { BusyItem, BusyItemType } from '../core/busyItem';
import { BusyStack } from '../core/busyStack';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { Mdm } from '../device/mdm';
import { MdSettings } from '../masterData/mdSettings';
import { ThemeModule } from '../model/appearance/themeModule';
import { Model } from '../model/model';
import { faults } from './testing/faults';
import { clearPages, openPage } from './testing/openPage';

const settings = Container.get(MdSettings);
const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockImplementation(() => undefined);

beforeEach(() => {
  clearPages();
  settings.setTemporarySettings({});
  vi.clearAllMocks();
});

test('members of a workflow become members of its view model, and later ones replace them', () => {
  const { vm } = openPage('', {
    callParams: { plate: 'AB-C 1' },
    members: {
      count: observable(1),
      get next() {
        return (this as unknown as { count(): number }).count() + 1;
      },
      getPlate() {
        return (this as unknown as { callParams: { plate: string } }).callParams.plate;
      },
    },
  });
  const extended = vm as unknown as { count(value?: number): number; next: number; getPlate(): string };
  extended.count(4);
  expect([extended.next, extended.getPlate()]).toEqual([5, 'AB-C 1']);
  vm.extend({ next: 'replaced' });
  expect(extended.next).toBe('replaced');
});

test('a workflow is notified of changed settings when its view model has the new ones', () => {
  const seen: unknown[] = [];
  const { vm } = openPage('', {
    settings: 'check',
    members: {
      onSettingsChanged(this: typeof vm) {
        seen.push(this.settings());
      },
    },
  });
  settings.setTemporarySettings({ check: { list: 'truck' } });
  expect(seen).toEqual([{ list: 'truck' }]);
  vm.module.destroy();
  settings.setTemporarySettings({});
  expect(seen).toHaveLength(1);
});

test('a module that ends removes its busy markers and listeners, and those of its children', () => {
  const { event } = Container.get(BusyStack);
  const { timeChangedEvent, trainingModeChangedEvent } = Container.get(Model);
  const countListeners = () =>
    [event, timeChangedEvent, trainingModeChangedEvent].map((signal) => signal.getNumListeners());
  const before = countListeners();
  const foreign = new BusyItem(BusyItemType.BACKGROUND, true);
  const { vm, module } = openPage('{{ $root.device.timeSinceLastBootAsString }}');
  expect(vm.popBusyItem()).toBe(false);
  vm.pushBusyItem();
  expect([vm.busy(), vm.busySync(), vm.busyBackground()]).toEqual([true, true, true]);
  module.destroy();
  expect(Container.get(BusyStack).items).toEqual([foreign]);
  expect(countListeners()).toEqual(before);
  // Work that the module has begun may create a child after the module's end.
  expect(vm.software.trainingModeEnabled()).toBe(false);
  expect(countListeners()).toEqual(before);
  foreign.remove();
});

test('children that have to act before their first use are created with the module', async () => {
  const { platform, plugins } = createTestPlatform({ Mdm: {} });
  await Container.get(Mdm).initialize(platform._mdm);
  const onHardwareKeyEvent = vi.fn();
  const { vm } = openPage('', {
    callParams: { processingRef: {}, plate: 'AB-C 1' },
    members: { onHardwareKeyEvent },
  });
  plugins.Mdm.emit('hwKey', { keyCode: 27 });
  expect(onHardwareKeyEvent).toHaveBeenCalledOnce();
  expect(vm.callParams).toEqual({ plate: 'AB-C 1' });
});

test('valid font sizes and brightnesses are applied when a page writes them', () => {
  const theme = Container.get(ThemeModule);
  vi.spyOn(Container.get(Model), 'savePersistantData').mockResolvedValue();
  const { vm } = openPage('');
  for (const size of ['75', 151, 150, '74']) vm.fontSize(size);
  expect([theme.getSize(), vm.fontSize()]).toEqual([150, '74']);
  for (const level of ['1000', 1001, '']) vm.screenBrightness(level);
  expect(theme.getBrightnessLevel()).toBe(1000);
});

test('the actions of a button run one after the other, even if some of them fail', async () => {
  const { vm, end } = openPage('');
  vm.initKeyValuePairs([{ target: 'trip', keyValuePairs: {} }]);
  const pair = { keyValuePairTarget: 'trip', keyValuePairKey: 'weight' };
  await vm.executeViewActions([
    { type: 'unknown' },
    { type: 'kvpStopTimer', attributes: null },
    { type: 'executeScript', attributes: { script: 'throw new Error("broken")' } },
    { type: 'kvpSetDecimal', attributes: { ...pair, content: 12 } },
    {
      type: 'executeScript',
      attributes: {
        script: `return Promise.resolve().then(function () {
          self.step('weight', $root.getKeyValuePairs('trip').weight.value);
        });`,
      },
    },
    { type: 'kvpDelete', attributes: { keyValuePairTarget: 'trip' } },
  ]);
  expect(await end).toEqual({ result: 'weight', addInfo: 12 });
  expect(vm.getAllKeyValuePairs()).toEqual({});
  expect(faults()).toEqual(['Unknown view action type: unknown']);
  expect(notifyError.mock.calls).toEqual([[expect.objectContaining({ message: 'broken' })]]);
});

test('a text template can contain translated texts, and times in any format', async () => {
  const { vm } = openPage('');
  const template =
    '{{#i18n}}{{key}}{{/i18n}}: {{#formatDateTime}}{{time}}|DD.MM.YYYY{{/formatDateTime}} {{#formatDateTime}}{{ms}}|YYYY{{/formatDateTime}}';
  settings.setTemporarySettings({ masterData: { templates: { mail: template } } });
  vi.spyOn(vm.languageModule, 'translate').mockImplementation((key) => `<${key}>`);
  const data = { key: 'arrival', time: '2024-05-06T07:08', ms: 1_000_000_000_000 };
  expect(await vm.renderTemplate('mail', 'mustache', data)).toBe('<arrival>: 06.05.2024 2001');
  expect(await vm.renderTemplate('missing', 'mustache')).toBe('');
});

test('conditions of the settings get their arguments; a broken one is logged', () => {
  const { vm } = openPage('');
  settings.setTemporarySettings({
    globalConditions: { isHeavy: 'args[0] > 12 && self.busy() === false', broken: '1 +' },
  });
  expect(vm.checkGlobalCondition('isHeavy', 13)).toBe(true);
  expect(vm.checkGlobalCondition('missing')).toBeUndefined();
  expect(faults()).toEqual([]);
  expect(vm.checkGlobalCondition('broken')).toBeUndefined();
  expect(faults()).toEqual([expect.stringMatching(/^Configuration error in 'broken': /)]);
});

test('an observer never runs twice at the same time, but again if something has changed meanwhile', async () => {
  const { vm } = openPage('');
  const value = observable(1);
  const ends: (() => void)[] = [];
  const seen: number[] = [];
  vm.createObserver(() => {
    seen.push(value());
    return new Promise<void>((resolve) => ends.push(resolve));
  });
  value(2);
  value(3);
  await expect.poll(() => seen).toEqual([1]);
  ends[0]();
  await expect.poll(() => seen).toEqual([1, 3]);
});

test('objects are equivalent if their fields are equal, and so are two empty values', () => {
  const { vm } = openPage('');
  const address = { city: 'Ulm', lines: ['a'], phone: observable('1') };
  expect(vm.isEquivalent(observable(address), { city: 'Ulm', lines: ['a'], phone: '1' })).toBe(true);
  expect(vm.isEquivalent(address, { ...address, extra: undefined })).toBe(false);
  expect([vm.isEquivalent('', null), vm.isEquivalent([], []), vm.isEquivalent(1, 2)]).toEqual([
    true,
    true,
    false,
  ]);
});

test('expressions can read lists, split texts and compare times with the present', () => {
  const { vm } = openPage('');
  const units = [
    { no: 1, load: { weight: 5 } },
    { no: 2, load: { weight: 7 } },
  ];
  expect([vm.count(units, ({ no }) => no > 1), vm.add(units, ({ load }) => load.weight)]).toEqual([1, 12]);
  expect(vm.pluckArray(units, 'load.weight')).toEqual([5, 7]);
  expect(vm.pluckAttrFromArrayItem(units, { no: 2 }, 'load.weight')).toBe(7);
  expect(vm.pluckAttrFromArrayItem(units, ({ no }) => no > 2, 'no')).toBe('');
  expect([vm.splitString(' a, b '), vm.splitString(['a, b']), vm.splitString(3)]).toEqual([
    ['a', 'b'],
    ['a, b'],
    [],
  ]);
  expect([1, -1].map((minutes) => vm.compareTimeWithNow(moment().add(minutes, 'minutes')))).toEqual([1, -1]);
});
