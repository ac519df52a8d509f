import type { DateTime } from '../../core/date';
import { timeUntil } from '../../core/time';
import type { timeControlledTask } from '../../settings/timeControlledTask';

export type TimeControlledTask = ReturnType<typeof timeControlledTask>['entries'][number];

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/**
 * The longest delay with which a task still starts. It may be late because the device was asleep or the clock was
 * wrong. After that, it starts at its next time.
 */
const MAX_DELAY = DAY / 2;
/**
 * If the clock is set back by more than this, it was wrong when the task was planned. The task is then planned again.
 */
const LARGEST_CORRECTION = 60 * MINUTE;

/** A task with the time at which it is due. */
export interface PlannedTask {
  task: TimeControlledTask;
  time: DateTime;
}

/** Plans a daily task for its time of day, and any other task for the given number of minutes after `now`. */
export function planTask(task: TimeControlledTask, now: DateTime): PlannedTask | undefined {
  const { firstExecuteTime = '', intervall = 0 } = task;
  if (intervall > 0) {
    const time = now.clone().startOf('minute').add(intervall, 'minutes');
    task.firstExecuteTime = time.format('HH:mm');
    return { task, time };
  }
  const rest = timeUntil(firstExecuteTime, now);
  return Number.isNaN(rest) ? undefined : { task, time: now.clone().add(rest) };
}

export function isDue({ time }: PlannedTask, now: DateTime): boolean {
  const delay = now.diff(time);
  return delay >= 0 && delay < MAX_DELAY;
}

/** Plans the next time of a task. Returns the same plan while its time is still to come. */
export function planAgain(planned: PlannedTask, now: DateTime): PlannedTask | undefined {
  const { task, time } = planned;
  const rest = time.diff(now);
  const period = (task.intervall ?? 0) * MINUTE || DAY;
  return rest > 0 && rest <= period + LARGEST_CORRECTION ? planned : planTask(task, now);
}
