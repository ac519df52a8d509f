// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { AudioManager } from '../../device/audio';
import { MdSettings } from '../../masterData/mdSettings';
import { makeSet } from '../../model/data/groupage/testing/makeSet';
import { Model } from '../../model/model';
import { faults } from '../testing/faults';
import { clearPages, openPage } from '../testing/openPage';

const settings = Container.get(MdSettings);
const model = Container.get(Model);
const saveActivity = vi.spyOn(model.activities, 'report').mockResolvedValue();
const saveVehicle = vi.spyOn(model, 'reportVehicle').mockResolvedValue();

beforeEach(() => {
  clearPages();
  settings.setTemporarySettings({});
  vi.clearAllMocks();
});

test('an activity is sent with the data that the settings add; broken settings are left out', async () => {
  settings.setTemporarySettings({
    core: {
      groupage: {
        anonymousData: {
          weather: { activityAddInfo: { activity: '({ of: status, on: self.callParams.day })' } },
          text: { activityAddInfo: { activity: `'{"a": 1}'` } },
          broken: { activityAddInfo: { activity: '1 +' } },
          noJson: { activityAddInfo: { activity: "'{'" } },
          off: null,
        },
      },
    },
    activity: { activityReferenceList: "[{ Type: 'DOC', Reference: '1' }]" },
  });
  const { vm } = openPage('', { callParams: { day: 'Monday' } });
  const pause = moment.duration(15, 'minutes');
  const time = moment('2024-05-06T07:08:09Z');
  await vm.saveActivityStatus('BEG', '', 'windy', [], null, undefined, pause, time);
  expect(saveActivity.mock.calls).toEqual([
    [
      expect.objectContaining({
        value: 'BEG',
        remark: 'windy',
        timestamp: '2024-05-06T07:08:09.000Z',
        anonymous: { listFromConfig: { weather: { of: 'BEG', on: 'Monday' }, text: { a: 1 } } },
        durationList: [{ recType: 'DRIVER_BREAKS', duration: pause }],
        referenceElementList: [{ Type: 'DOC', Reference: '1' }],
      }),
      { asCurrent: undefined },
    ],
  ]);
  expect(faults()).toHaveLength(2);
  await vm.saveActivityStatus('');
  expect(saveActivity).toHaveBeenCalledTimes(1);
});

test('an activity belongs to the tours of the module, and on request to their stops', async () => {
  const { vm } = openPage('');
  vm.groupage.setData(makeSet(['T1-S1', 'T2-S2']));
  await vm.saveActivityStatus('BEG');
  await vm.saveActivityStatus('BEG', '', '', [vm.groupage.data().pro()[1]!]);
  const more = [null, undefined, null, undefined, null, null, undefined] as const;
  await vm.saveActivityStatus('BEG', '', '', null, ...more, true);
  const ids = (tasks?: readonly { taskRefId: string }[] | null) => tasks?.map(({ taskRefId }) => taskRefId);
  expect(
    saveActivity.mock.calls.map(([{ processIds, transactionIds }]) => [ids(processIds), ids(transactionIds)]),
  ).toEqual([
    [['T1', 'T2'], undefined],
    [['T2'], undefined],
    [
      ['T1', 'T2'],
      ['S1', 'S2'],
    ],
  ]);
});

test('if one reference has no number, none is sent', () => {
  settings.setTemporarySettings({ activity: { activityReferenceList: "[{ Type: 'DOC', Reference: '' }]" } });
  expect(openPage('').vm.buildReferenceNodeForActivity('BEG')).toBeNull();
  expect(faults()).toEqual([
    'activityReferenceList (No valid ObjectArray): ( [{"Type":"DOC","Reference":""}])',
  ]);
});

test('a vehicle status has the typed mileage, or else the mileage from the box', async () => {
  const { vm } = openPage('');
  vi.spyOn(vm.truckInfoModule, 'currentMileage').mockReturnValue(5000);
  await vm.saveVehicleStatus('FUEL', undefined, '120000.5');
  await vm.saveVehicleStatus('FUEL', undefined, '412 350');
  await vm.saveVehicleStatus('FUEL', undefined, 'many');
  await vm.saveTrailerStatus('PARK');
  expect(saveVehicle.mock.calls.map(([{ mileage, trailer }]) => [mileage, trailer])).toEqual([
    [120000.5, undefined],
    [412350, undefined],
    [5000, undefined],
    [undefined, true],
  ]);
});

test('a dialog has the sound that the settings have for its text, or for all dialogs', () => {
  const audio = Container.get(AudioManager);
  const play = vi.spyOn(audio, 'play').mockResolvedValue();
  const setVolume = vi.spyOn(audio, 'setVolume').mockResolvedValue();
  const stop = vi.spyOn(audio, 'stop').mockReturnValue(true);
  const { vm } = openPage('');
  settings.setTemporarySettings({ core: { audio: { dialogSounds: null } } });
  expect([vm.playDialogSound('confirm.title'), vm.stopDialogSound('confirm.title')]).toEqual([false, false]);
  const dialogSounds = [
    { template: '', sound: 'popup' },
    { template: 'confirm.title', sound: 'ringtone', loop: true, volume: 101 },
    { template: 'always', sound: 'scanner', volume: 50 },
  ];
  settings.setTemporarySettings({ core: { audio: { dialogSounds } } });
  expect([vm.playDialogSound('confirm.title'), vm.playDialogSound('other')]).toEqual([true, true]);
  expect(play.mock.calls).toEqual([
    ['ringtone', { loop: true }],
    ['scanner', { loop: undefined }],
  ]);
  expect(setVolume.mock.calls).toEqual([['music', 50]]);
  vm.stopDialogSound('other');
  settings.setTemporarySettings({ core: { audio: { dialogSounds: null } } });
  vm.stopDialogSound('confirm.title');
  expect(stop.mock.calls, 'also a sound that the settings no longer have').toEqual([
    ['scanner'],
    ['ringtone'],
  ]);
});

test('dialogs follow a status at their position, if their condition is true', () => {
  const { vm } = openPage('');
  const entry = (name: string, rest: object = {}) => ({ templates: `["${name}"]`, ...rest });
  const entries = [
    entry('any'),
    entry('end', { status: 'END' }),
    entry('gate', { status: 'BEG', position: 'gate', condition: 'self.busy() === false' }),
    entry('never', { condition: 'false' }),
    entry('broken', { condition: '1 +' }),
    { templates: 'no list' },
    { templates: '' },
  ];
  expect(vm.getDialogsForGenericStatus(entries, 'BEG')).toEqual(['any', 'gate']);
  expect(faults()).toEqual([
    expect.stringContaining("Configuration error in 'condition': "),
    expect.stringContaining("Configuration error in 'templates': "),
  ]);
  expect(vm.getDialogsForGenericStatus(entries, 'BEG', ['gate', 'ramp'])).toEqual(['gate']);
  expect(vm.getDialogsForGenericStatus([], 'BEG')).toEqual([]);
});
