import { observable } from 'knockout';
import { sprintf } from 'sprintf-js';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { TrackedObject } from '../../model/data/trackedObject';

const HOUR = 60;
const HOURS_AND_MINUTES = '%dh %02.2dm';

/** Formats the time between two moments, in any order. */
function formatPeriod(from: DateTime, to: DateTime, format: string): string {
  const minutes = Math.abs(to.diff(from, 'minutes'));
  return sprintf(format, minutes / HOUR, minutes % HOUR);
}

/** Formats the time between `time` and now, with a "-" before it if `time` is in the future. */
export function formatCountdown(time: DateTime, now: DateTime, format: string): string {
  if (!time.isValid()) return '-';
  return (time.isAfter(now) ? '-' : '') + formatPeriod(time, now, format);
}

/** Returns the time until which the status is valid. If it has none, returns the time of the status. */
const getStatusTime = ({ currentStatusValidTime, dateTime }: TrackedObject): DateTime =>
  currentStatusValidTime ?? dateTime;

/**
 * Returns how long ago the status ended. If it has no end, returns how long ago it began. Returns 0 for an item without
 * a time.
 */
export function getTimeSinceStatus(
  item: TrackedObject | null | undefined,
  unit: 'seconds' | 'minutes' | 'hours' | 'days',
  isPrecise: boolean,
): number {
  const time = item && getStatusTime(item);
  return time?.isValid() ? moment().diff(time, unit, isPrecise) : 0;
}

const timeOrNow = (text?: string) => (text ? parseDateTime(text) : moment());

/** How long and how often loading units and other items were in their states. */
export const times = {
  /** Returns how often the item was in the given state. If no state is given, returns the sum for all states. */
  getCounter({ stateSummaryList }: TrackedObject, state?: unknown): number {
    const summaries = stateSummaryList ?? [];
    if (state !== undefined) return summaries.find((summary) => summary.state === state)?.counter ?? 0;
    return summaries.reduce((sum, { counter }) => sum + counter, 0);
  },

  getTotalTime(
    { stateSummaryList, stateSummaryTimerList }: TrackedObject,
    state: unknown,
  ): string | undefined {
    const summary = stateSummaryList?.find((entry) => entry.state === state);
    if (!summary) return undefined;
    const text = formatPeriod(timeOrNow(summary.startTime), timeOrNow(summary.endTime), HOURS_AND_MINUTES);
    const shown = stateSummaryTimerList().find((entry) => entry.state === state);
    if (shown) shown.timer(text);
    else stateSummaryTimerList.push({ state, timer: observable(text) });
    return text;
  },

  getCurrentStatusValidTimeCountDownString(item: TrackedObject | null | undefined, format: string): string {
    return item ? formatCountdown(getStatusTime(item), moment(), format) : '-';
  },
};
