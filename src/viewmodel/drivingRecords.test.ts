import { observable } from 'knockout';
import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import { DrivingStyle } from '../model/data/drivingStyle';
import { Model } from '../model/model';
import { ActivityVm } from './activityVm';
import { DrivingStyleVm } from './drivingStyleVm';
import { FuelingVm } from './fuelingVm';
import { NotificationVm } from './notificationVm';

provideServices();
const model = Container.get(Model);
const box = Container.get(TruckInfoModule);
const reportVehicle = vi.spyOn(model, 'reportVehicle').mockResolvedValue();
vi.spyOn(box, 'currentMileage').mockReturnValue(120_000);
vi.spyOn(box, 'getVin').mockReturnValue('VIN');

const i18nTranslate = (key: string, values?: object) => [key, ...Object.values(values ?? {})].join(' ');

beforeEach(() => {
  reportVehicle.mockClear();
});

test.each([
  ['', '', '', [], 120_000],
  ['0', '', '12 km', [], 12],
  ['2', '', '0', [['OIL', Number.NaN, 2]], 0],
  ['', '', '412.350', [], 412_350],
])('refuelling is sent: %j of oil for %j, at %j', async (oil, oilCost, mileage, besides, sentMileage) => {
  const vm = new FuelingVm();
  const item = (itemName: string) => ({
    itemName: () => itemName,
    itemQuantity: () => '1',
    itemCost: () => '1.234,5',
  });
  const more = [oil, oilCost, '', '', mileage, [item('Tyre'), item('')]] as const;
  await vm.saveFuelingInfo('78,45', 'DIESEL', 'EUR', '45,30', 'R1', 'full', 'Shell', ...more);
  const [{ value, fueling, mileage: sent }] = reportVehicle.mock.lastCall!;
  expect([value, sent]).toEqual(['FUEL', sentMileage]);
  const { billPosition, itemList } = fueling!;
  expect(billPosition[0]!.fullRefueling).toBe(true);
  expect(
    billPosition.map(({ typeOfFuel, costValue, quantity }) => [typeOfFuel, costValue, quantity]),
  ).toEqual([['DIESEL', 78.45, 45.3], ...besides]);
  expect(itemList).toEqual([{ name: 'Tyre', quantity: 1, costs: { value: 1234.5, currency: 'EUR' } }]);
});

test('events of the vehicle are shown and sent, including speeding', async () => {
  const vm = new NotificationVm({ i18nTranslate });
  const event = (type: number, value2 = 0) => ({
    type,
    value2,
    eventIdTimestamp: moment('2024-05-02T14:03:07.250Z'),
    eventIdCounter: 5,
  });
  expect(vm.generateText([event(0, 92_500), null, event(2, 175), event(11)])).toBe(
    'notification.text.0 92.5<br>notification.text.2 95<br>notification.text.11',
  );
  await vm.generateVehicleStatus([
    event(3),
    event(11),
    event(0),
    { ...event(6), eventIdTimestamp: 1_714_658_587 },
  ]);
  expect(reportVehicle.mock.calls.map(([{ value, confirmationId }]) => [value, confirmationId])).toEqual([
    ['FUELO', '2024-05-02T14:03:07.250Z.005/VIN'],
    ['SPEED', '2024-05-02T14:03:07.250Z.005/VIN'],
    ['BRAKE', '2024-05-02T14:03:07.000Z.005/VIN'],
  ]);
});

test('an activity is saved with its remarks', async () => {
  const step = vi.fn();
  const saveActivityStatus = vi.fn(async () => undefined);
  const vm = new ActivityVm({ subscriptions: [], module: { step }, i18nTranslate, saveActivityStatus });
  vm.setActivity('TOP', true, false, true);
  expect(step).toHaveBeenCalledWith('next', { delete: false, save: true, view: undefined });
  const remark = (value: string, visible = true) => ({ visible, value: observable(value) });
  vm.remarks([
    { ...remark('rain'), generateCaption: true, caption: 'weather' },
    remark('A7'),
    remark('-', false),
  ]);
  await vm.saveActivity(undefined, true);
  const saved = saveActivityStatus.mock.lastCall as unknown[] | undefined;
  expect([saved!.slice(0, 3), saved!.slice(11)]).toEqual([
    ['TOP', 'activity.TOP', 'weather rain; A7; '],
    [false, true],
  ]);
  model.saveActivity({ value: 'TCL', timestamp: moment().toISOString() }, true);
  expect([vm.findActivity('TCL'), vm.findActivity('TOP')]).toEqual([true, false]);
});

test('the grades of the last days are shown, and the lowest one separately', async () => {
  const request = vi.spyOn(model, 'requestDrivingStyle');
  const vm = new DrivingStyleVm({ registration: { vehicleNo: () => 'V1', driverId: () => '7' } });
  expect([vm.grades(), vm.lowestGrade()]).toEqual([[], null]);
  const style = new DrivingStyle();
  for (const name of vm.gradesToShow()) style.grades[name] = 8;
  Object.assign(style.grades, { stops: 4.9, brakeProfile: 4.9 });
  request.mockResolvedValue(style);
  vm.requestPeriodDays(1);
  await vm.requestData();
  const [vehicleNo, driverNo, { from, to }] = request.mock.lastCall!;
  expect([vehicleNo, driverNo, to.diff(from, 'days', true)]).toEqual(['V1', '7', 1]);
  expect(vm.lowestGrade()).toEqual({ name: 'stops', value: 4.9 });
  expect([8, 7.9, 5, 4.9].map((grade) => vm.getGradeColor(grade))).toEqual([
    'mox-green-bg',
    'mox-orange-bg',
    'mox-orange-bg',
    'mox-white mox-red-bg',
  ]);
});
