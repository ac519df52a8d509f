import { type DateTime, moment, parseDateTime } from '../../core/date';
import { elapsedTime } from '../../core/time';
import type { ServerAnswer } from './client';

/** What the back-end's clock shows. That of the device may be wrong for a while. */
export class BackendClock {
  /** What it is ahead of `elapsedTime`; missing until the first answer. */
  private offset?: number;

  take(answer: Partial<ServerAnswer>): void {
    const text = answer.ResponseData?.ServerData?.DateTime;
    const time = text ? parseDateTime(text) : undefined;
    if (time?.isValid()) this.offset = time.valueOf() - elapsedTime();
  }

  /** @param time by `elapsedTime` */
  at(time: number): DateTime {
    return moment(time + (this.offset ?? Date.now() - elapsedTime()));
  }
}
