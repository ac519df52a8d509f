import { type Duration, moment } from '../../core/date';
import { copyOf } from './copy';

type Hours = 'from1' | 'to1' | 'from2' | 'to2';

/** Up to two opening intervals of a day, as durations since midnight. */
export class OpeningHours {
  from1: Duration | null = null;
  to1: Duration | null = null;
  from2: Duration | null = null;
  to2: Duration | null = null;

  fromJSON(_key: string, stored: Partial<Record<Hours, string | null>>): void {
    for (const name of Object.keys(this) as Hours[]) {
      const text = stored[name];
      // Null means that there is no interval. `moment.duration(null)` would be midnight instead.
      if (text !== null && text !== undefined) this[name] = moment.duration(text);
    }
  }

  clone(): this {
    return copyOf(this);
  }
}
