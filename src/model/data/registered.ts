import type { DateTime } from '../../core/date';
import { copyOf } from './copy';

/** Common members of drivers, users, vehicles and subcontractors that are registered on the device. */
export abstract class Registered {
  dbId = 0;
  /** Validity of the registration, according to the back-end's answer. */
  fromTime?: DateTime;
  toTime?: DateTime;

  clone(): this {
    return copyOf(this);
  }
}
