import { observable } from 'knockout';
import { sprintf } from 'sprintf-js';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { TrackedObject } from '../../model/data/trackedObject';

const HOUR = 60;
const HOURS_AND_MINUTES = '%dh %02.2dm';

/** The time between two, whichever comes first. */
function formatPeriod(from: DateTime, to: DateTime, format: string): string {
  const minutes = Math.abs(to.diff(from, 'minutes'));
  return sprintf(format, minutes / HOUR, minutes % HOUR);
}

/** With a "-" before a time that is still to come. */
export function formatCountdown(time: DateTime, now: DateTime, format: string): string {
  if (!time.isValid()) return '-';
  return (time.isAfter(now) ? '-' : '') + formatPeriod(time, now, format);
}

/** Until when the status holds, or since when. */
const getStatusTime = ({ currentStatusValidTime, dateTime }: TrackedObject): DateTime =>
  currentStatusValidTime ?? dateTime;

/** 0 for what has no time. */
export function getTimeSinceStatus(
  item: TrackedObject | null | undefined,
  unit: 'seconds' | 'minutes' | 'hours' | 'days',
  isPrecise: boolean,
): number {
  const time = item && getStatusTime(item);
  return time?.isValid() ? moment().diff(time, unit, isPrecise) : 0;
}

const timeOrNow = (text?: string) => (text ? parseDateTime(text) : moment());

/** For how long, and how often, loading units and other items were in their states. */
export const times = {
  /** In one state, or in all. */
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
