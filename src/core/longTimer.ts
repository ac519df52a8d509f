import { elapsedTime } from './time';

/**
 * Milliseconds after which a timer checks how much time has really passed. The browser's timers stop while the device
 * sleeps, and fire at once if their delay has more than 31 bits.
 */
const LONGEST_SLICE = 60_000;

export interface LongTimer {
  cancel(): void;
}

/** Calls back once after the delay, even if that is months. */
export function startLongTimer(callback: () => void, delay: number): LongTimer {
  const end = elapsedTime() + delay;
  let handle: ReturnType<typeof setTimeout>;
  const look = () => {
    const rest = end - elapsedTime();
    if (rest > 0) wait(rest);
    else callback();
  };
  const wait = (rest: number): void => {
    handle = setTimeout(rest > LONGEST_SLICE ? look : callback, Math.min(rest, LONGEST_SLICE));
  };
  wait(delay);
  return { cancel: () => clearTimeout(handle) };
}

/**
 * Calls back after each period. Settings may contain a period of years, which means "never". With such a period, the
 * browser's own timer would fire all the time.
 */
export function startLongInterval(callback: () => void, period: number): LongTimer {
  const next = () => startLongTimer(run, period);
  const run = () => {
    timer = next();
    callback();
  };
  let timer = next();
  return { cancel: () => timer.cancel() };
}
