// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../../application/providedServices';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { Process } from '../data/task/process';
import { modelWith } from '../testing/modelWith';
import { RegistrationType } from '../utils/appConstants';

provideServices();
const mdSettings = Container.get(MdSettings);

// Vitest runs the function that a `beforeEach` callback returns after the test, so temporary
// settings do not leak into the next one.
beforeEach(() => () => mdSettings.revertTemporarySettings());

/**
 * `minutes` is the age of the last tachograph time, and `mileage` is in metres. The defaults
 * describe the registered vehicle with 123,456 m, which rounds to 123 km.
 */
const truck = (minutes: number, mileage = 123_456, type = '', isOwn = true) => ({
  isOfRegisteredVehicle: () => isOwn,
  getLastTachoTime: () => moment().subtract(minutes, 'minutes'),
  getLastMileage: () => mileage,
  getDravikType: () => type,
});

// A mileage from the box counts for 15 minutes, so 10 is recent and 65 is not, except with the
// type `DRAVIK_GPS`. A mileage of 0 is falsy and therefore also falls back to the position: 7600 m
// become 7.6, rounded to 8 km.
test.each([
  ['that of the vehicle', truck(10), 123],
  [
    'that of the vehicle, even if it is older but comes from the back-end',
    truck(65, 123_456, RegistrationType.DRAVIK_GPS),
    123,
  ],
  ['measured by position if that of the vehicle is old', truck(65), 8],
  ['measured by position if the vehicle reports none', truck(10, 0), 8],
  ['measured by position if only that of another vehicle is known', truck(10, 123_456, '', false), 8],
])('the mileage of an activity is %s', (_, truckInfoModule, kilometres) => {
  const model = modelWith({ truckInfoModule, geoModule: { getPositionDistance: () => 7600 } });
  expect(model.getInitialMileage()).toBe(kilometres);
});

test.each([
  ['12.5', 'km', 12_500],
  ['far', 'KM', 0],
  [7, 'M', 7],
  [undefined, 'KM', 0],
])('%s %s are %d metres', (value, unit, metres) => {
  expect(modelWith({}).calcMileageByUnit(value, unit)).toBe(metres);
});

test('the settings can adjust an activity, which is only shown if it could be stored', async () => {
  // For other codes the expression yields false, which has no `registration`, so the activity
  // stays as it was. The copy for DRV keeps its `registration` and is therefore accepted as the
  // replacement.
  mdSettings.setTemporarySettings({
    activity: { adjustActivity: "activity.value === 'DRV' && Object.assign({}, activity, { value: 'HLT' })" },
  });
  const enqueue = vi.fn(async (_task: unknown): Promise<void> => undefined);
  const model = modelWith({
    mdSettings,
    truckInfoModule: truck(1),
    geoModule: { getGpsTrackDistance: () => 0 },
    registration: { getRegistration: () => ({ clone: () => ({}) }) },
    webserviceQueue: { enqueue },
    savePersistantData: async () => undefined,
    getTourContextNo: () => '',
  });
  const save = (value: string, localOnly = false) =>
    model.activities.report({ value, timestamp: moment().toISOString() }, { asCurrent: true, localOnly });
  const getShown = () => model.getActivities().map(({ value }) => value);

  await save('TD', true);
  expect(enqueue).not.toHaveBeenCalled();
  await save('DRV');
  expect(JSON.stringify(enqueue.mock.calls)).toContain('HLT');
  await save('DRV');
  // The list is keyed by the adjusted code, so the second DRV replaces the first HLT instead of
  // adding another entry.
  expect(getShown(), 'each once').toEqual(['TD', 'HLT']);

  // This assignment returns only the text, but it has already changed the activity object, which
  // is then sent.
  mdSettings.setTemporarySettings({ activity: { adjustActivity: "activity.text = 'adjusted'" } });
  await save('HLT');
  expect(JSON.stringify(enqueue.mock.calls.at(-1))).toContain('adjusted');

  // `report` waits for the queue before it saves, so a rejected LOAD never reaches the shown list.
  enqueue.mockRejectedValueOnce(new Error('disk full'));
  await expect(save('LOAD')).rejects.toThrow('disk full');
  expect(getShown()).toEqual(['TD', 'HLT']);
});

test('expressions of the settings can report an activity, and only have to name its code', async () => {
  const model = modelWith({});
  // Replacing `report` limits the test to how the positional arguments are mapped.
  const report = vi.spyOn(model.activities, 'report').mockResolvedValue();
  await model.saveActivityStatus('TD');
  const time = moment('2026-03-10T08:00:00Z');
  const tour = Object.assign(new Process(), { taskRefId: 'T1', refId: 'R1' });
  await model.saveActivityStatus('LOAD', 'At gate 3', time, 'windy', 5, null, null, null, [tour]);
  expect(report.mock.calls.map(([activity]) => activity)).toMatchObject([
    { value: 'TD', text: '', processIds: undefined },
    {
      ...{ value: 'LOAD', text: 'At gate 3', timestamp: time.toISOString(), remark: 'windy' },
      ...{ fuelConsumption: 5, processIds: [{ taskRefId: 'T1', refId: 'R1' }] },
    },
  ]);
});

test('old activities are deleted even if one has a time in the future', async () => {
  const record = (value: string, minutes: number) => ({
    value,
    timestamp: moment().add(minutes, 'minutes').toISOString(),
  });
  const model = modelWith({ savePersistantData: async () => undefined });
  // The future entry comes first, so a deletion that stopped at the first young entry would miss
  // the old one behind it. The flags add the entries to the history only.
  for (const entry of [record('future', 9e6), record('old', -90), record('new', -10)])
    model.saveActivity(entry, false, true);
  // The ages are about -9,000,000, 90 and 10 minutes, so only the second exceeds 60.
  await model.deleteActivityHistoryEntry(60);
  expect(model.getActivityHistory().map(({ value }) => value)).toEqual(['future', 'new']);
});
