import { type Duration, moment } from '../../core/date';

/** The conversion between the form in which a value is stored and the form in which people read and type it. */
export interface ValueConverter {
  /** The format for pages that have none. */
  format: string;
  /** Returns an empty text if the stored value cannot be read. */
  show(stored: unknown, format: string): string;
  /** Returns undefined if the typed text cannot be read. */
  store(shown: string, format: string): string | undefined;
}

const ISO_TIME = 'YYYY-MM-DDTHH:mm:ss.SSS[Z]';

const createTimeConverter = (
  format: string,
  writtenFormat: string,
  readFormats: moment.MomentFormatSpecification = writtenFormat,
  isUtc = false,
): ValueConverter => ({
  format,
  show(stored, shownFormat) {
    const time = (isUtc ? moment.utc : moment)(String(stored), readFormats, true);
    return time.isValid() ? time.local().format(shownFormat) : '';
  },
  store(shown, shownFormat) {
    // "DD.MM.YYYY" also accepts "1.2.2024".
    const time = moment(shown, [shownFormat, shownFormat.replace(/([DMHhms])\1/g, '$1')], true);
    if (!time.isValid()) return undefined;
    return (isUtc ? time.utc() : time).format(writtenFormat);
  },
});

/** The units that a duration can be shown in, the largest first. */
const units = [
  { letter: 'h', seconds: 3600 },
  { letter: 'm', seconds: 60 },
  { letter: 's', seconds: 1 },
];
const TOKEN = /h+|m+|s+/g;
const secondsOf = (token: string): number => units.find(({ letter }) => letter === token[0])!.seconds;

/** Formats a duration. The largest unit of the format is not limited: 25 hours are "25:00". */
export function formatDuration(duration: Duration, format: string): string {
  let rest = Math.trunc(duration.asSeconds());
  const amounts: Record<string, number> = {};
  for (const { letter, seconds } of units) {
    if (!format.includes(letter)) continue;
    amounts[letter] = Math.trunc(rest / seconds);
    rest %= seconds;
  }
  return format.replace(TOKEN, (token) => String(amounts[token[0]]).padStart(token.length, '0'));
}

export function parseDuration(text: string, format: string): Duration | undefined {
  const separators = format.split(TOKEN).map((part) => part.replace(/\W/g, '\\$&'));
  const [, ...amounts] = new RegExp(`^${separators.join('(\\d+)')}$`).exec(text.trim()) ?? [];
  if (amounts.length === 0) return undefined;
  const tokens = format.match(TOKEN) ?? [];
  const seconds = tokens.reduce((sum, token, index) => sum + secondsOf(token) * Number(amounts[index]), 0);
  return moment.duration(seconds, 'seconds');
}

export const valueConverters: Partial<Record<string, ValueConverter>> = {
  date: createTimeConverter('DD.MM.YYYY', 'YYYY-MM-DD'),
  // Earlier versions wrote hundredths of a second instead of the seconds.
  time: createTimeConverter('HH:mm', 'HH:mm:ss', ['HH:mm:ss', 'HH:mm:SS']),
  dateTime: createTimeConverter('DD.MM.YYYY HH:mm', ISO_TIME, moment.ISO_8601, true),
  duration: {
    format: 'hh:mm',
    show: (stored, format) =>
      /^-?P/.test(String(stored)) ? formatDuration(moment.duration(stored as string), format) : '',
    store: (shown, format) => parseDuration(shown, format)?.toISOString(),
  },
};
