import { type DateTime, moment, parseDateTime } from '../../core/date';
import { elapsedTime } from '../../core/time';
import type { ServerAnswer } from './client';

/** Keeps the back-end's time, because the device's clock may be wrong for a while. */
export class BackendClock {
  /** How many milliseconds the back-end's time is ahead of `elapsedTime`. Missing until the first answer. */
  private offset?: number;

  update(answer: Partial<ServerAnswer>): void {
    const text = answer.ResponseData?.ServerData?.DateTime;
    const time = text ? parseDateTime(text) : undefined;
    if (time?.isValid()) this.offset = time.valueOf() - elapsedTime();
  }

  /** Converts a time of `elapsedTime` to the back-end's time. */
  at(time: number): DateTime {
    return moment(time + (this.offset ?? Date.now() - elapsedTime()));
  }
}
