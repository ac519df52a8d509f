import { type DateTime, moment, parseDateTime } from '../../core/date';

/** A record with a time: the present one, unless another is given. A text that is assigned to `datetime` is parsed. */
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
