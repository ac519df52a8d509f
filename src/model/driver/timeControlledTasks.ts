import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Router } from '../../core/router';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { Clock } from '../clock';
import { logModel } from '../modelLog';
import { isDue, type PlannedTask, planAgain, planTask } from './plannedTask';

/** Starts tasks of the settings, at a time of day or regularly. */
@Service()
export class TimeControlledTasks {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Clock) private readonly clock!: Clock;
  @Inject(() => Router) private readonly router!: Router;

  private timeControlledTasks: PlannedTask[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
  }

  applyTaskSettings(): void {
    if (this.mdSettings.getSettings('timeControlledTask.enable') === true)
      this.startTimeControlledTaskTimer();
    else this.stopTimeControlledTaskTimer();
  }

  /** Plans the tasks of the settings. At the beginning of each minute, the app checks whether one of them is due. */
  startTimeControlledTaskTimer(): void {
    // First starts the tasks that are due now. Otherwise, they would be skipped if new settings take effect in the same
    // minute.
    this.startDueTasks();
    const { entries } = this.mdSettings.getSettings('timeControlledTask');
    const now = moment();
    this.planTimeControlledTasks(entries.map((task) => planTask(task, now)));
    this.clock.timeChangedEvent.add(this.startDueTasks, this);
  }

  stopTimeControlledTaskTimer(): void {
    this.clock.timeChangedEvent.remove(this.startDueTasks, this);
    this.timeControlledTasks = [];
  }

  private planTimeControlledTasks(planned: (PlannedTask | undefined)[]): void {
    this.timeControlledTasks = planned.filter((entry) => entry !== undefined);
    const log = (text: string, level: ReportingLevel) =>
      logModel('_getNextTasksAndTimerIntervall', text, 'application', [], level);
    const times = this.timeControlledTasks.map(({ time }) => time);
    if (times.length > 0) log(`nextTime: ${moment.min(times).format('llll')}`, ReportingLevel.IMPORTANT);
    else if (planned.length > 0) log('!!!invalidTime!!!', ReportingLevel.CRITICAL);
  }

  /** Starts the tasks that are due, all in one workflow. */
  private startDueTasks(): void {
    const now = moment();
    const planned = this.timeControlledTasks;
    const tasks = planned.filter((entry) => isDue(entry, now)).map(({ task }) => task);
    try {
      if (tasks.length > 0) this.router.routeTo('timeControlledTask', { tasks });
    } finally {
      // Plans the next times even if the workflow could not be opened.
      const next = planned.map((entry) => planAgain(entry, now));
      if (next.some((entry, index) => entry !== planned[index])) this.planTimeControlledTasks(next);
    }
  }
}
