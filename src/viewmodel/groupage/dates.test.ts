// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

/**
 * The spy sits on the instance that the container hands out and is installed once for all tests,
 * so nothing is really reported, but calls are recorded.
 */
const report = vi.spyOn(Container.get(Reporting), 'report').mockImplementation(() => undefined);
const noon = moment('2026-12-24T12:00');

let vm: GroupageVm;
beforeEach(async () => {
  vm = (await startTour()).openModule();
  await vm.getData('tra', 'T4711-1', ['pro', 'tra', 'job', 'uni']);
  // Drops the calls made while the tour was loaded, as the last test compares the complete list;
  // the empty implementation stays in place.
  report.mockClear();
});

test('consignments that are done for a customer get the arrival time of the driver', () => {
  // `ANK` is the status that `addDateTimeToAllStatus` passes to `setBack`, so 15 turns an arrival
  // at 12:00 into 11:45.
  Container.get(MdSettings).overrideSettings({
    core: { groupage: { resetStatusTime: { status: ['ANK'], resetTime: 15 } } },
  });
  vm.addDateTimeToAllStatus('tra', 'ARRIVAL', noon);
  vm.addDateTimeToAllStatus('tra', 'ARRIVAL', noon, true);
  const [stop] = vm.data().tra();
  const [first, second, third] = vm.data().job();
  // The second call replaces the entry of the first, because a list holds one entry per kind.
  expect(stop!.currentStatus.dateList).toHaveLength(1);
  // The stop still has its arrival time after it has got another status.
  vm.setStatus(stop!, noon, 'C50');
  // Three cases follow: the first job takes 11:45 from its stop, the second keeps the date it gets
  // here, and the third has no flag and stays empty.
  for (const job of [first!, second!]) job.currentStatus.groupFlags = ['CUSTOMER_DONE'];
  vm.addDateTimeToStatus(second!, 'MANUAL_ARRIVAL', noon);
  vm.appendArrivalDateToCustomerDoneJobs();
  const datesOf = (job: typeof first) =>
    job!.currentStatus.dateList.map(({ recType, datetime }) => `${recType} ${datetime.format('HH:mm')}`);
  expect([first, second, third].map(datesOf)).toEqual([['ARRIVAL 11:45'], ['MANUAL_ARRIVAL 12:00'], []]);
  // Moments are mutable and `noon` is shared by the tests, so setting a time back must not change
  // the object passed in.
  expect(noon.format('HH:mm')).toBe('12:00');
});

test('the settings determine which times the driver is asked for, and earlier entries are preset', () => {
  const [job] = vm.data().job();
  const ask = (kind: string, configurations: object = {}) =>
    vm.getMomentParamsForItemByState(job, { acquireStatusAppointments: configurations as never }, kind);
  // Without configurations, the kind alone decides the entries; nothing has been entered yet, so
  // the preset is an offset of one day.
  const [entry] = ask('newAppointment').entries;
  expect(entry).toMatchObject({ name: 'NEW_APPOINTMENT', presetType: 'offset', presetValue: { days: 1 } });
  expect(ask('waitingTime').entries.map(({ name }) => name)).toEqual([
    'WAITING_PERIOD_START',
    'WAITING_PERIOD_END',
  ]);

  // The invalid moment is skipped, while the valid one is stored together with its `unknown` flag.
  vm.setTimestampsToItem(job, [
    { name: 'NEW_APPOINTMENT', moment: noon, unknown: true },
    { name: 'WAITING_PERIOD_END', moment: moment.invalid() },
  ]);
  const held = { presetType: 'moment', presetValue: noon, unknown: true };
  expect(ask('newAppointment').entries).toMatchObject([held]);

  // The title and entries expected below are those of `all`; `'job'` in `broken` is not valid
  // JSON, and `hidden` has a condition that is false for a consignment.
  const configured = {
    broken: { flag: 'newAppointment', status: 'job' },
    pickups: { flag: 'newAppointment', status: '{"level":"JOB","checkpoint":"GROUPAGE_SERVICE_PICKUP"}' },
    all: {
      flag: 'newAppointment',
      status: '{"level":"JOB"}',
      title: "'When?'",
      entries: {
        hidden: { additionalCondition: 'item.getLevel() !== "job"' },
        next: { name: '"NEXT"', time: 'true', presetValue: 'nothing.there', unknown: 'null' },
        again: { mayUseExistingAppointment: true },
      },
    },
  };
  const { title, entries } = ask('newAppointment', configured);
  expect([title, entries.length]).toEqual(['When?', 2]);
  expect(entries[0]).toMatchObject({
    name: 'NEXT',
    date: true,
    time: true,
    presetValue: '{days:1}',
    unknown: false,
  });
  // `again` may use the existing appointment, so it is preset with the stored noon instead of an
  // offset.
  expect(entries[1]).toMatchObject(held);
  const logged = report.mock.calls.map(([level, , , functionName]) => [level, functionName]);
  expect(logged).toEqual([
    [ReportingLevel.IMPORTANT, 'itemStatusMatchesConfig'],
    [ReportingLevel.IMPORTANT, 'getMomentInputParamsForItem'],
  ]);
});
