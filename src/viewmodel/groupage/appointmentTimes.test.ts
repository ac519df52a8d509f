// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { moment, setDateLanguage } from '../../core/date';
import { Transaction } from '../../model/data/task/transaction';
import { taskLevels } from '../../model/data/taskLevel';
import { startTour } from './testing/startTour';

/**
 * The clock stands at this time in each test unless the test sets another, so expected texts and
 * times can be exact.
 */
const now = moment('2026-12-23T10:00:00');
const at = (seconds: number) => ({ timeOne: now.clone().add(seconds, 'seconds') });

let tour: Awaited<ReturnType<typeof startTour>>;
beforeEach(async () => {
  tour = await startTour();
  // Only `Date` is faked. Real timers go on running, so the tests can await data without advancing
  // a clock.
  vi.useFakeTimers({ now: now.valueOf(), toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
});

// Before the appointment, begun minutes count in full: 29.5 minutes are cut to 29, then one is
// added, which gives 30. 61 minutes become 62, shown as 1h 2m. A total of exactly 60 stays "60m"
// instead of "1h 0m". From the appointment on nothing is added, so -125.5 minutes give 125, shown
// as 2h 5m, and a distance of 0 already counts as red.
test.each([
  [29.5 * 60, '- 30m', 'green'],
  [59.5 * 60, '- 60m', 'green'],
  [119.5 * 60, '- 2h 0m', 'green'],
  [61 * 60, '- 1h 2m', 'green'],
  [0, '0m', 'red'],
  [-60 * 60, '1h 0m', 'red'],
  [-125.5 * 60, '2h 5m', 'red'],
])('an appointment in %d seconds is shown as "%s"', (seconds, text, colour) => {
  const vm = tour.openModule();
  expect(vm.getAppointmentTimer(at(seconds))).toBe(`<span class="mox-${colour}">${text}</span>`);
});

test('the time since a status or until an appointment can have another format', () => {
  const vm = tour.openModule();
  expect(vm.getCurrentStatusTime(at(-125 * 60).timeOne)).toBe('2h\u00a005m');
  // Unlike the timer, this text does not round up: ten minutes ahead stay 10, where
  // `getAppointmentTimer` would show 11.
  expect(vm.getCurrentStatusTime(at(10 * 60), true)).toBe('- 0h\u00a010m');
  expect(vm.getCurrentStatusTime(at(-70 * 60).timeOne.toISOString(), false, '%d:%02d')).toBe('1:10');
  expect([
    vm.getCurrentStatusTime('0'),
    vm.getCurrentStatusTime({}, true),
    vm.getAppointmentTimer(null),
  ]).toEqual(['', '', '']);
});

test('the icon of a stop shows by which hour it is due', () => {
  // With one time given, `timeTwo` is undefined and the start decides. The last part of the class
  // name is the name of the icon.
  const icon = (...times: string[]) => {
    const [timeOne, timeTwo] = times.map((time) => moment(time, 'HH:mm'));
    const vm = tour.openModule({}, { getAppointmentObject: () => ({ timeOne, timeTwo }) });
    return vm.getScheduleImageClassByTransaction(new Transaction()).split('_').pop();
  };
  // Only the hour is compared, so 08:59 still gives "eight" and 09:00 gives "nine". The period
  // from 07:00 to 15:59 is judged by its end, hour 15, which gives "twelve".
  expect([icon('08:59'), icon('09:00'), icon('07:00', '15:59'), icon('16:00')]).toEqual([
    ...['eight', 'nine', 'twelve', 'sixteen'],
  ]);
  expect(tour.openModule().getScheduleImageClassByTransaction(new Transaction())).toBe('');
});

test('a typed time is read in the format of the language, and is not replaced by the present time', async () => {
  setDateLanguage('en', { longDateFormat: { L: 'MM/DD/YYYY', LT: 'h:mm A' } as never });
  const vm = tour.openModule();
  await vm.getData('tra', ['T4711-1', 'T4711-2'], taskLevels);
  const [stop, other] = vm.data().tra();
  vm.manualTimeCapture(true);
  vm.arrivalTime('2:15 PM');
  vm.setArrivalTime(false, null, stop);
  const arrival = moment('2026-12-23T14:15:00');
  expect(stop!.currentStatus.getDateTime('MANUAL_ARRIVAL')?.datetime.isSame(arrival)).toBe(true);
  expect(other!.currentStatus.getDateTime('MANUAL_ARRIVAL')).toBeNull();
  // Without manual capture, the present time is recorded, although a typed time was entered
  // before.
  vm.manualTimeCapture(false);
  vm.setArrivalTime(true, 'job');
  const { dateList } = vm.data().job()[0]!.currentStatus;
  expect(dateList.map(({ recType, datetime }) => [recType, datetime.isSame(now)])).toEqual([
    ['MANUAL_ARRIVAL', true],
    ['MANUAL_DEPARTURE', true],
  ]);
});

// Shortly after midnight, 11:50 PM means the day before, while 10:30 AM typed at 08:00 stays on
// the same day although it is still ahead. If a date is captured too, the day is not moved back.
test.each([
  ['2026-12-24T00:05', '11:50 PM', false, '2026-12-23T23:50'],
  ['2026-12-24T00:05', '12:01 AM', false, '2026-12-24T00:01'],
  ['2026-12-24T08:00', '10:30 AM', false, '2026-12-24T10:30'],
  ['2026-12-24T00:05', '11:50 PM', true, '2026-12-24T23:50'],
])('at %s, the typed time "%s" (with a date: %s) means %s', (clock, typed, hasDate, expected) => {
  vi.setSystemTime(moment(clock).toDate());
  setDateLanguage('en', { longDateFormat: { L: 'MM/DD/YYYY', LT: 'h:mm A' } as never });
  const vm = tour.openModule();
  vm.setInitialDateTime(true, true);
  vm.manualTimeCapture(true);
  vm.manualDateCapture(hasDate);
  vm.arrivalTime(typed);
  vm.departureTime(typed);
  expect(vm.getArrivalDateTime().isSame(moment(expected))).toBe(true);
  vm.setArrivalTime(true, null, []);
  expect(
    [vm.dateTimeArrival, vm.getDepartureDateTime()].map((time) => moment(time).isSame(expected)),
  ).toEqual([...[true, true]]);
  // The driver can see which day is meant.
  expect(vm.arrivalDate()).toBe(moment(expected).format('L'));
});

test('the first arrival is used for all stops, even if that stop has another status by now', async () => {
  const vm = tour.openModule();
  await vm.getData('tra', ['T4711-1', 'T4711-2', 'T4711-3'], taskLevels);
  const [first, second, third] = vm.data().tra();
  expect(vm.getArrivalDateTimeForCopy(vm.data().tra())).toBe(false);
  vm.addDateTimeToStatus(second!, 'ARRIVAL', now);
  // Emptying the list stands for a later status that no longer holds the arrival. The earlier time
  // must still be found, even though the third stop, an hour later, comes before it in the
  // argument.
  second!.currentStatus.dateList = [];
  vm.addDateTimeToStatus(third!, 'ARRIVAL', now.clone().add(1, 'hour'));
  expect(vm.getArrivalDateTimeForCopy([first!, third!, second!])).toSatisfy((time) => now.isSame(time));
});
