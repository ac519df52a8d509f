/*
 * Checks which time archive entries report when their own is absent, invalid or taken from another
 * field, and what cloning and storing do to it.
 */
import { expect, test } from 'vitest';
import { type DateTime, moment } from '../../core/date';
import { fromJSON, toJSON } from '../../core/json';
import { TachoArchiveEvent } from './tachoArchiveEvent';
import { TachoArchiveAppointment, TachoArchiveOrganizerTask } from './tachoArchiveOrganizerTask';

const [early, late] = ['2024-05-17T08:00:00.000Z', '2024-05-18T08:00:00.000Z'];
const read = (time: DateTime): string => time.toISOString();

test('an event without a time has the time of its beginning, and its clone keeps that', () => {
  const event = new TachoArchiveEvent();
  event.beginTime = moment(early);
  const clone = event.clone();
  // Both beginnings move to the later time. The event follows, as its time is derived on each
  // read, but the clone keeps the time it had when it was made.
  event.beginTime = clone.beginTime = moment(late);
  expect([read(event.timestamp), read(clone.timestamp)]).toEqual([late, early]);
});

test('times accept texts and date-times, and ignore other values', () => {
  const event = Object.assign(new TachoArchiveEvent(), { timestamp: early });
  Object.assign(event, { timestamp: null });
  Object.assign(event, { timestamp: 5 });
  expect(read(event.timestamp)).toBe(early);
  // Unlike null or 5, an unreadable text is not ignored: it replaces the earlier time with an
  // invalid one.
  Object.assign(event, { timestamp: 'soon', beginTime: late });
  expect(event.timestamp.isValid()).toBe(false);
  // An invalid time is stored as null, which is ignored when the event is read.
  expect(read(fromJSON(toJSON(event), TachoArchiveEvent).timestamp)).toBe(late);
});

test('an organizer task has the time of its first appointment', () => {
  const task = new TachoArchiveOrganizerTask();
  expect(task.timestamp.isValid()).toBe(false);
  const appointment = Object.assign(new TachoArchiveAppointment(), { appointment: late });
  task.appointmentList = [appointment];
  expect(read(task.timestamp)).toBe(late);
  // The list is not assigned again, so this also shows that the task works out its time at each
  // read.
  appointment.timestamps.deadlineExceededTimestamp = moment(early);
  expect(read(task.timestamp)).toBe(early);
});
