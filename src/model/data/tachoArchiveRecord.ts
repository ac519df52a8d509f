import { type DateTime, moment, parseDateTime } from '../../core/date';
import { cloned, copied } from './copy';

type Members = Record<string, unknown>;

const timeNames = new Map<object, string[]>();

/**
 * Decorates a time that accepts date-times and texts, and ignores other values. Before it is set, its value is the time
 * from `otherTime`, or an invalid time.
 */
export function archiveTime<T extends object>(otherTime?: (record: T) => DateTime | undefined) {
  return (prototype: T, name: string): void => {
    timeNames.set(prototype, [...(timeNames.get(prototype) ?? []), name]);
    const backing = `_${name}`;
    Object.defineProperty(prototype, name, {
      configurable: true,
      get(this: T & Members) {
        return this[backing] ?? otherTime?.(this) ?? moment.invalid();
      },
      set(this: Members, value: unknown) {
        if (moment.isMoment(value)) this[backing] = value;
        else if (typeof value === 'string') this[backing] = parseDateTime(value);
      },
    });
  };
}

/** A record of the back-end about the data of a driver's tachograph. */
export abstract class TachoArchiveRecord {
  /**
   * Clones the record with its lists and nested records. If one of its times was never set, the clone gets the time
   * that is returned instead.
   */
  clone(): this {
    const copy = new (this.constructor as new () => this)();
    const [to, from] = [copy as Members, this as Members];
    for (const name of Object.keys(to)) to[name] = copied(cloned(from[name]));
    for (let type = Object.getPrototypeOf(this); type; type = Object.getPrototypeOf(type)) {
      for (const name of timeNames.get(type) ?? []) to[name] = from[name];
    }
    return copy;
  }
}

/** An entry of the driver's archive log. `hash` identifies it, and `commentHashes` the comments on it. */
export abstract class TachoArchiveEntry extends TachoArchiveRecord {
  type = '';
  hash = '';
  commentHashes: string[] = [];
}

/** An event or a fault that a tachograph has recorded. */
export abstract class TachoArchiveRecording extends TachoArchiveEntry {
  eventFaultRecordPurpose = '';
  vehicleRegistrationNumber = '';
  driverCardNumber = '';
  @archiveTime() beginTime!: DateTime;
  @archiveTime() endTime!: DateTime;
  @archiveTime<TachoArchiveRecording>((recording) => recording.beginTime) timestamp!: DateTime;
}
