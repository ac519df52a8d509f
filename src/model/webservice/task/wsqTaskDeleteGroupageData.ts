import { Container, Inject } from '../../../core/dependencyInjection';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { KeptValues } from '../../sending/keptValues';
import { isNameOfId, namesOfIds } from './hostIds';
import { isNameOfIdentifier } from './serverProcessing';
import { isPractised, practised } from './tourTask';
import { Task, TaskType } from './wsqTask';

type TaskRefIds = Partial<Record<TaskLevel, readonly string[]>>;

interface Parameters {
  /** Missing: those of all tasks. */
  taskRefIds?: TaskRefIds | null;
  /** Of tasks with which the driver goes on: he may report on them before their ids are here. */
  keptIds?: readonly string[];
  /** Only what was made up in training mode. */
  isPractice?: boolean;
}

/** Forgets the back-end's ids of tasks. It sends nothing, but waits until all that needs them has gone out. */
export class DeleteGroupageDataTask extends Task<Parameters, void> {
  @Inject(() => KeptValues) private readonly values!: KeptValues;

  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.DeleteGroupageData, parameters, uniqueRequestId);
    Container.fillInjectionsOf(this);
  }

  static create(taskRefIds?: TaskRefIds | null, keptIds?: readonly string[]): DeleteGroupageDataTask {
    return new DeleteGroupageDataTask({ taskRefIds, keptIds });
  }

  static createForPractice(): DeleteGroupageDataTask {
    return new DeleteGroupageDataTask({ isPractice: true });
  }

  async execute(): Promise<void> {
    const { taskRefIds, keptIds = [], isPractice } = this.parameters;
    const kept = new Set(([] as string[]).concat(...keptIds.map(namesOfIds)));
    const names = taskRefIds
      ? this.listNames(taskRefIds)
      : this.values.getDataKeys().filter(isPractice ? isPractised : isOfTours);
    this.forget(names.filter((name) => !kept.has(name)));
  }

  /** The back-end goes on with what is real: that is closed under its name after training mode. */
  override async executeTrainingMode(): Promise<void> {
    const { taskRefIds } = this.parameters;
    const names = taskRefIds ? this.listNames(taskRefIds) : this.values.getDataKeys();
    this.forget(names.filter(isPractised));
  }

  private forget(names: string[]): void {
    this.values.forget(names);
  }

  private listNames(taskRefIds: TaskRefIds): string[] {
    const names: string[] = [];
    for (const level of taskLevels)
      for (const id of taskRefIds[level] ?? [])
        for (const name of namesOfIds(id)) names.push(name, practised(name));
    return names;
  }
}

/** The piece of work of the order management stays open. */
const isOfTours = (name: string): boolean =>
  isNameOfId(name) || isNameOfIdentifier(name) || isPractised(name);
