/**
 * For how long something lasts, and what the clock shows, are two things: people and networks set the clock, also back,
 * and by years. What lasts is measured by `elapsedTime`; what is due at a time of day follows the clock.
 */
import { type DateTime, moment } from './date';
import type { LongTimer } from './longTimer';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
/** What was missed for longer, since the device slept or the clock was wrong, comes at its next time. */
const LONGEST_DELAY = 12 * 60 * MINUTE;

/** What the clock is ahead of the browser's counter, and what that counter has missed. */
let offset = Date.now() - performance.now();
let missed = 0;

/**
 * Milliseconds that only ever grow. The difference of two values says how long something took; a single value means
 * nothing, and none outlives the app.
 */
export function elapsedTime(): number {
  const counter = performance.now();
  const jump = Date.now() - counter - offset;
  if (Math.abs(jump) > SECOND) {
    offset += jump;
    // The counter stands still while the device sleeps. A clock that is set forward looks the same.
    if (jump > 0) missed += jump;
  }
  return counter + missed;
}

/**
 * Milliseconds until the clock shows a time of day ("HH:mm:ss"); the very millisecond of it belongs to the next day. NaN
 * for what is no time.
 */
export function timeUntil(timeOfDay: string, now: DateTime = moment()): number {
  const time = moment(timeOfDay, 'HH:mm:ss');
  if (!time.isValid()) return Number.NaN;
  const next = now.clone().set({
    hour: time.hour(),
    minute: time.minute(),
    second: time.second(),
    millisecond: 0,
  });
  if (!next.isAfter(now)) next.add(1, 'day');
  return next.diff(now);
}

/** Calls back once, when the clock shows a time of day, however it was set in the meantime. No time: never. */
export function startTimerAt(timeOfDay: string, callback: () => void): LongTimer {
  let handle: ReturnType<typeof setTimeout> | undefined;
  const wait = (): void => {
    const rest = timeUntil(timeOfDay);
    if (Number.isNaN(rest)) return;
    const due = Date.now() + rest;
    handle = setTimeout(
      () => {
        const delay = Date.now() - due;
        if (delay >= 0 && delay < LONGEST_DELAY) callback();
        else wait();
      },
      Math.min(rest, MINUTE),
    );
  };
  wait();
  return { cancel: () => clearTimeout(handle) };
}
