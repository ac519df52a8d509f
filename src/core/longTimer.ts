import { elapsedTime } from './time';

/**
 * The browser's timers stand still while the device sleeps, and hold their delay in 31 bits: a longer one fires at once.
 * So often a timer looks how much time has really passed.
 */
const LONGEST_SLICE = 60_000;

export interface LongTimer {
  cancel(): void;
}

/** Calls back once after any delay, also one of months. */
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

/** Calls back again and again. Whoever writes a period of years into the settings means "never", not "all the time". */
export function startLongInterval(callback: () => void, period: number): LongTimer {
  const next = () => startLongTimer(run, period);
  const run = () => {
    timer = next();
    callback();
  };
  let timer = next();
  return { cancel: () => timer.cancel() };
}
