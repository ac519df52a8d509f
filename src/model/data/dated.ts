import { type DateTime, moment, parseDateTime } from '../../core/date';

/**
 * A record with a time. If no time is given, it gets the present time. A text that is assigned to `datetime` is parsed.
 */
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
