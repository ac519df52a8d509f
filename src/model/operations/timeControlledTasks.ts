import { moment } from '../../core/date';
import { ReportingLevel } from '../../device/reporting';
import { isDue, type PlannedTask, planAgain, planTask } from '../driver/plannedTask';
import type { Model } from '../model';

/** Tasks that the settings start at a time of day, or again and again. */
export const timeControlledTasks = {
  _followTimeControlledTasks(): void {
    if (this.mdSettings.getSettings('timeControlledTask.enable') === true)
      this.startTimeControlledTaskTimer();
    else this.stopTimeControlledTaskTimer();
  },

  /** They go by the clock of the model, which looks at the time anyway. */
  startTimeControlledTaskTimer(): void {
    // Settings that are activated at a full minute do not skip what is due then.
    this._startDueTasks();
    const { entries } = this.mdSettings.getSettings('timeControlledTask');
    const now = moment();
    this._planTimeControlledTasks(entries.map((task) => planTask(task, now)));
    this.timeChangedEvent.add(this._startDueTasks, this);
  },

  stopTimeControlledTaskTimer(): void {
    this.timeChangedEvent.remove(this._startDueTasks, this);
    this._timeControlledTasks = [];
  },

  _planTimeControlledTasks(planned: (PlannedTask | undefined)[]): void {
    this._timeControlledTasks = planned.filter((entry) => entry !== undefined);
    const log = (text: string, level: ReportingLevel) =>
      this._log('_getNextTasksAndTimerIntervall', text, 'application', [], level);
    const times = this._timeControlledTasks.map(({ time }) => time);
    if (times.length > 0) log(`nextTime: ${moment.min(times).format('llll')}`, ReportingLevel.IMPORTANT);
    else if (planned.length > 0) log('!!!invalidTime!!!', ReportingLevel.CRITICAL);
  },

  /** Those of the same minute start together. */
  _startDueTasks(): void {
    const now = moment();
    const planned = this._timeControlledTasks;
    const tasks = planned.filter((entry) => isDue(entry, now)).map(({ task }) => task);
    try {
      if (tasks.length > 0) this.router.routeTo('timeControlledTask', { tasks });
    } finally {
      // Also after a workflow that could not be opened.
      const next = planned.map((entry) => planAgain(entry, now));
      if (next.some((entry, index) => entry !== planned[index])) this._planTimeControlledTasks(next);
    }
  },
} satisfies ThisType<Model>;
