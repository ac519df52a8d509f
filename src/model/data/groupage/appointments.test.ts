/*
 * Checks which appointment a job collection picks as its first or last one, and which ones filters
 * hide. Short texts become appointments, each in a job of its own, and the `text` kept on the
 * result tells which one was chosen.
 */
import { expect, test } from 'vitest';
import { moment } from '../../../core/date';
import type { Appointment } from '../status/jobStatus';
import { Job } from '../task/job';
import type { AppointmentFilter } from './appointments';
import { JobCollection } from './jobCollection';

const at = (time: string) => moment(`2026-03-02T${time}`);

/** Makes an appointment from "08:00", "INTERN 08:00", or periods such as "07:00-09:00 12:00-13:00". */
function read(text: string): Appointment {
  const checkpoint = '';
  if (text.includes('-')) {
    const period = text.split(' ').map((times) => {
      const [from, to] = times.split('-') as [string, string];
      return { dateTime1: at(from), dateTime2: at(to) };
    });
    return { checkpoint, text, recType: 'PERIOD', period };
  }
  // Reversing puts the time first, whether or not a kind precedes it: "INTERN 08:00" gives 08:00
  // and INTERN, while "08:00" alone falls back to FIX.
  const [time, recType = 'FIX'] = text.split(' ').reverse() as [string, string?];
  return { checkpoint, text, recType, dateTime: time === 'open' ? null : at(time) };
}

function makeJobs(...texts: string[]): JobCollection {
  const jobs = new JobCollection();
  for (const text of texts) {
    const job = new Job();
    job.target.appointmentList = [read(text)];
    jobs.push(job);
  }
  return jobs;
}

/**
 * Filters are looked up by the job's checkpoint, so the key has to be the one that a new `Job`
 * has.
 */
const filterBy = (filter: Partial<AppointmentFilter>) => ({
  NEUTRAL: { appointmentFilters: [{ recType: 'FIX', startTime: '08:00', endTime: '17:00', ...filter }] },
});

test.each<[string, string[], string | undefined, string | undefined]>([
  ['none', [], undefined, undefined],
  ['by time', ['10:00', '08:00', 'open'], '08:00', '10:00'],
  ['internal ones never count', ['INTERN 08:00', 'NOT_SPECIFIED 09:00'], undefined, undefined],
  ['one without a time if there is no other', ['open'], 'open', 'open'],
  [
    'periods by start and end',
    ['08:00-10:00', '09:00', '07:00-07:30 12:00-13:00'],
    '07:00-07:30 12:00-13:00',
    '07:00-07:30 12:00-13:00',
  ],
])('the first and the last appointment: %s', (_, texts, first, last) => {
  const jobs = makeJobs(...texts);
  expect([jobs.getYoungestAppointment()?.text, jobs.getLatestAppointment()?.text]).toEqual([first, last]);
});

// The second appointment has the earliest end (11:00 against 12:00) and the latest start (14:00
// against 13:00). Compared by earliest start and latest end, the first one would win both times,
// with 06:00 and 20:00.
test('appointments with several periods can be compared by their first end or their last start', () => {
  const jobs = makeJobs('06:00-12:00 13:00-20:00', '08:00-11:00 14:00-15:00');
  expect(jobs.getYoungestAppointment(null, '', null, false, true)?.text).toBe('08:00-11:00 14:00-15:00');
  expect(jobs.getLatestAppointment(null, '', null, false, false)?.text).toBe('08:00-11:00 14:00-15:00');
});

// Both limits of the window belong to it, and one from 17:01 to 07:59 runs over midnight.
test.each<[string, Partial<AppointmentFilter>, string[]]>([
  ['times within its window', {}, ['07:59', '17:01']],
  ['times of a night', { startTime: '17:01', endTime: '07:59' }, ['08:00', '17:00']],
  ['nothing but reminders', { blockReminderOnly: true }, ['07:59', '08:00', '17:00', '17:01']],
  ['no other kind', { recType: 'PERIOD' }, ['07:59', '08:00', '17:00', '17:01']],
])('a filter leaves out %s', (_, filter, left) => {
  const kept = ['07:59', '08:00', '17:00', '17:01'].filter((time) =>
    makeJobs(time).getYoungestAppointment(null, '', filterBy(filter)),
  );
  expect(kept).toEqual(left);
});

test('a filter leaves out a period that begins or ends within its time, or only one that is completely within it', () => {
  const jobs = makeJobs('07:00-09:00');
  const isShown = (periodFullEnclosed: boolean) =>
    jobs.getLatestAppointment(null, '', filterBy({ recType: 'PERIOD', periodFullEnclosed })) !== null;
  // Only the end at 09:00 lies between 08:00 and 17:00. One end is enough to hide the period
  // unless `periodFullEnclosed` demands both.
  expect([isShown(false), isShown(true)]).toEqual([false, true]);
});
