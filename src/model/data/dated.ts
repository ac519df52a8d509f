import { type DateTime, moment, parseDateTime } from '../../core/date';

/** A record with the time at which it was made. A text written to it is read as a time. */
export abstract class Dated {
  _datetime: DateTime;

  constructor(datetime?: DateTime | null) {
    this._datetime = datetime || moment();
  }

  get datetime(): DateTime {
    return this._datetime;
  }

  set datetime(value: DateTime | string) {
    this._datetime = typeof value === 'string' ? parseDateTime(value) : value;
  }
}
