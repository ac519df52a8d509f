// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { Bluetooth } from '../device/bluetooth';
import { Driver } from '../model/data/driver';
import { Registration } from '../model/registration/registration';
import { followBox, onPushedCardChange } from './boxEvents';
import { provideServices } from './providedServices';

provideServices();
const routeTo = vi.spyOn(Container.get(Router), 'routeTo').mockReturnValue(null);
/**
 * splice empties the list of recorded calls, so each use returns just the routes since the last
 * one.
 */
const takeRoutes = () => routeTo.mock.calls.splice(0);
const { record } = Container.get(Registration);

// In the third row no card is involved, but the driver has a number, so the missing card counts as
// a change; in the fourth there is nobody to replace. Type "m" gives way to a real card only, and
// "md" not even to that.
test.each([
  ['', 'C1', '7', 'C2', true],
  ['', 'C1', '7', 'C1', false],
  ['', '', '7', '', true],
  ['', '', '', '', false],
  ['m', '', '7', '', false],
  ['m', '', '7', 'C1', true],
  ['md', 'C1', '7', 'C2', false],
])(
  'a driver with type "%s", card "%s" and number "%s" may be replaced by card "%s": %s',
  (type, card, driverNo, cardNo, isOffered) => {
    record.driver = Object.assign(new Driver(), { registrationType: type, driverCardNo: card, driverNo });
    onPushedCardChange({ ActivityStatus: 'DRVOP', Driver: { CardNo: cardNo } });
    const params = { driverCardNo: cardNo, driver: true, registrationType: 'tgps' };
    expect(takeRoutes()).toEqual(isOffered ? [['registerDravikDriver', params]] : []);
  },
);

test('data that the box repeats are offered only once', () => {
  const signals = {
    truck: new Signal<[string, string]>(),
    channel: new Signal<unknown[]>(),
    event: new Signal<unknown[]>(),
  };
  // Has to happen before followBox, which adds its listeners to these signals.
  Object.assign(Container.get(Bluetooth), {
    addTruckDataAvailableListener: signals.truck.add,
    addEisChannelDataListener: signals.channel.add,
    addEisEventDataListener: signals.event.add,
  });
  followBox();
  record.driver = record.coDriver = new Driver();
  const notify = (vin: string, coCard: string, counter: number) => {
    signals.truck.dispatch(vin, 'AB');
    // Index 4 is the driver's card, empty here, and index 7 the co-driver's.
    signals.channel.dispatch(0, 0, 0, 0, '', 0, 0, coCard, 0, 0, 0, 0);
    // 100 and the counter form the key of the event, such as "1001".
    signals.event.dispatch(1, 2, 3, 4, 5, 'C', 100, counter, 6, 7, 8);
    return takeRoutes().map(([name]) => name);
  };
  expect(notify('W1', 'C1', 1)).toEqual(['registerDravikVehicle', 'registerDravikDriver', 'notification']);
  expect(notify('W1', 'C1', 1)).toEqual([]);
  // An empty vin is ignored, while counter 2 makes the new key "1002".
  expect(notify('', 'C1', 2)).toEqual(['notification']);
  // Vehicle and card are new, but the event "1002" was already shown.
  expect(notify('W2', 'C2', 2)).toEqual(['registerDravikVehicle', 'registerDravikDriver']);
});
