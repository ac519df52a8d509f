import { type DateTime, moment } from '../../core/date';
import type { BaseVm } from '../baseVm';

const INTERVAL = 500;

/** An observable of a duration as ISO 8601 text. */
interface DurationValue {
  (): string | undefined;
  (duration: string): unknown;
}

export interface RunningTimer {
  startTime: DateTime;
  duration: DurationValue;
  intervalId: ReturnType<typeof setInterval>;
}

const showDuration = ({ startTime, duration }: RunningTimer): unknown =>
  duration(moment.duration(moment().diff(startTime)).toISOString());

/** Timers that write the passed time into an observable, for example how long the driver waits. */
export const timers = {
  /** Starts a timer, which continues from the duration in the observable. */
  startTimer(name: string, duration: DurationValue): void {
    this.stopTimer(name);
    const startTime = moment().subtract(moment.duration(duration() || 0));
    const timer: RunningTimer = {
      startTime,
      duration,
      intervalId: setInterval(() => showDuration(timer), INTERVAL),
    };
    if (!duration()) duration('P0D');
    this.timers({ ...this.timers(), [name]: timer });
  },

  stopTimer(name: string): void {
    const timer = this.timers()[name];
    if (!timer) return;
    clearInterval(timer.intervalId);
    showDuration(timer);
    this.timers({ ...this.timers(), [name]: undefined });
  },

  isTimerActive(name: string): boolean {
    return !!this.timers()[name];
  },
} satisfies ThisType<BaseVm>;
