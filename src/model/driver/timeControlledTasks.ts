import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Router } from '../../core/router';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { Clock } from '../clock';
import { logModel } from '../modelLog';
import { isDue, type PlannedTask, planAgain, planTask } from './plannedTask';

/** Tasks that the settings start at a time of day, or again and again. */
@Service()
export class TimeControlledTasks {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Clock) private readonly clock!: Clock;
  @Inject(() => Router) private readonly router!: Router;

  private timeControlledTasks: PlannedTask[] = [];

  constructor() {
    Container.fillInjectionsOf(this);
  }

  followTimeControlledTasks(): void {
    if (this.mdSettings.getSettings('timeControlledTask.enable') === true)
      this.startTimeControlledTaskTimer();
    else this.stopTimeControlledTaskTimer();
  }

  /** They go by the clock of the model, which looks at the time anyway. */
  startTimeControlledTaskTimer(): void {
    // Settings that are activated at a full minute do not skip what is due then.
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

  /** Those of the same minute start together. */
  private startDueTasks(): void {
    const now = moment();
    const planned = this.timeControlledTasks;
    const tasks = planned.filter((entry) => isDue(entry, now)).map(({ task }) => task);
    try {
      if (tasks.length > 0) this.router.routeTo('timeControlledTask', { tasks });
    } finally {
      // Also after a workflow that could not be opened.
      const next = planned.map((entry) => planAgain(entry, now));
      if (next.some((entry, index) => entry !== planned[index])) this.planTimeControlledTasks(next);
    }
  }
}
