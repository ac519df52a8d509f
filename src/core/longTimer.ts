import { elapsedTime } from './time';

/** The browser's timers hold their delay in 31 bits; a longer one fires at once. */
const LONGEST_SLICE = 2 ** 31 - 1;

export interface LongTimer {
  cancel(): void;
}

/** Calls back once after any delay, also one of months. */
export function startLongTimer(callback: () => void, delay: number): LongTimer {
  const end = elapsedTime() + delay;
  let handle: ReturnType<typeof setTimeout>;
  const wait = (rest: number): void => {
    handle =
      rest > LONGEST_SLICE
        ? setTimeout(() => wait(end - elapsedTime()), LONGEST_SLICE)
        : setTimeout(callback, rest);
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
