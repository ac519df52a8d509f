import type { DateTime } from '../../core/date';
import { copyOf } from './copy';

/** What can be registered on the device. */
export abstract class Registered {
  dbId = 0;
  /** Validity of the registration, as the back-end answered it. */
  fromTime?: DateTime;
  toTime?: DateTime;

  clone(): this {
    return copyOf(this);
  }
}
