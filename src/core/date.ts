/**
 * The only place that imports the date library: a second import could bring a second instance with a default
 * zone of its own.
 */
import moment from 'moment-timezone';

export { moment };
/** A date-time value. It changes in place: clone one before calculating with it. */
export type DateTime = moment.Moment;
export type Duration = moment.Duration;

/** As times are stored. The engine reads them ten times faster than the library, and a tour has thousands. */
const STORED = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/** ISO 8601 first, then whatever the engine can read; an invalid date-time when neither can. */
export function parseDateTime(text: string): DateTime {
  if (STORED.test(text)) return moment(new Date(text));
  const iso = moment(text, moment.ISO_8601);
  return iso.isValid() ? iso : moment(new Date(text));
}

/** The library's own languages, by ours. */
const parentLocales: Record<string, string> = { en: 'en' };

const unchanged = (text: string) => text;

/**
 * Dates are written in this language from now on: in the given formats, with the library's own names of months and
 * weekdays (the English ones where nothing adds any). Digits are plain ones in every language: numbers of requests and
 * dates for machines are written by the same library.
 */
export function setDateLanguage(
  language: string,
  formats: moment.LocaleSpecification,
  addNames?: (this: object) => void,
): void {
  if (!parentLocales[language] && addNames) {
    addNames.call({ moment });
    parentLocales[language] = moment.locale();
  }
  const parentLocale = parentLocales[language] ?? 'en';
  moment.updateLocale('mox', null);
  moment.defineLocale('mox', { ...formats, parentLocale, preparse: unchanged, postformat: unchanged });
}
