/**
 * Measures durations, and starts timers for a time of day. People and networks set the clock, even back and by years.
 * So durations are measured by `elapsedTime`, and only a time of day depends on the clock.
 */
import { type DateTime, moment } from './date';
import type { LongTimer } from './longTimer';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
/**
 * If a timer is late by more than this, the device may have slept, or the clock was wrong. The timer then waits until
 * the clock shows its time again.
 */
const LONGEST_DELAY = 12 * 60 * MINUTE;

/**
 * The milliseconds by which the clock is ahead of the browser's counter, and the milliseconds that the counter has
 * missed because it stood still.
 */
let offset = Date.now() - performance.now();
let missed = 0;

/**
 * Returns milliseconds that only grow. The difference of two values is the time between them. A single value has no
 * meaning, and after a restart of the app it cannot be compared with new ones.
 */
export function elapsedTime(): number {
  const counter = performance.now();
  const jump = Date.now() - counter - offset;
  if (Math.abs(jump) > SECOND) {
    offset += jump;
    // The counter stops while the device sleeps, so the missed time is added. A clock that somebody has set forward
    // looks the same, and its jump is added, too.
    if (jump > 0) missed += jump;
  }
  return counter + missed;
}

/**
 * Returns the milliseconds until the clock next shows a time of day ("HH:mm:ss"). If it shows that time right now, the
 * next time is tomorrow. Returns NaN if the text is no time.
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

/**
 * Calls back once when the clock shows a time of day, even if the clock is set meanwhile. Never calls back if the text
 * is no time.
 */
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
