/**
 * The only place that imports the date library: a second import could bring a second instance with a default
 * zone of its own.
 */
import moment from 'moment-timezone';
import 'moment/locale/de';

// The file of a language also selects it.
moment.locale('en');

export { moment };
/** A date-time value. It changes in place: clone one before calculating with it. */
export type DateTime = moment.Moment;
export type Duration = moment.Duration;

/** ISO 8601 first, then whatever the engine can read; an invalid date-time when neither can. */
export function parseDateTime(text: string): DateTime {
  const iso = moment(text, moment.ISO_8601);
  return iso.isValid() ? iso : moment(new Date(text));
}

/**
 * Dates are written in this language from now on: in the given formats, with the library's own names of months and
 * weekdays (the English ones where it has none).
 */
export function setDateLanguage(language: string, formats: moment.LocaleSpecification): void {
  const parentLocale = moment.locales().includes(language) ? language : 'en';
  moment.updateLocale('mox', null);
  moment.defineLocale('mox', { ...formats, parentLocale });
}
