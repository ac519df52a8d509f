/**
 * The only file that imports the date library. A second import could load a second instance, with a default time zone
 * of its own.
 */
import moment from 'moment-timezone';

export { moment };
/** A date-time value. Calculations change the object itself, so clone it before calculating. */
export type DateTime = moment.Moment;
export type Duration = moment.Duration;

/**
 * The format of stored times. The JavaScript engine reads it ten times faster than the library, and a tour contains
 * thousands of times.
 */
const STORED = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/**
 * Reads a time in ISO 8601 or in another format that the JavaScript engine knows. For any other text, returns an
 * invalid date-time.
 */
export function parseDateTime(text: string): DateTime {
  if (STORED.test(text)) return moment(new Date(text));
  const iso = moment(text, moment.ISO_8601);
  return iso.isValid() ? iso : moment(new Date(text));
}

/** The names that the library has for the app's languages. A language is added when it is first used. */
const parentLocales: Record<string, string> = { en: 'en' };

const unchanged = (text: string) => text;

/**
 * Sets the language in which dates are written from now on. They have the given formats, and the library's names of
 * months and weekdays, which are English if `addNames` is missing. Digits are the same in every language, because the
 * library also writes request numbers and dates for machines.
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
