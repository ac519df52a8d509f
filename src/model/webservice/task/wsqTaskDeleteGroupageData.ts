import { Container, Inject } from '../../../core/dependencyInjection';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { QueueValues } from '../../sending/queueValues';
import { hostIdKeys, isHostIdKey } from './hostIds';
import { isTrainingKey, trainingKey } from './hostIdTask';
import { isIdentifierKeyOfTour } from './serverProcessing';
import { Task, TaskType } from './wsqTask';

type TaskRefIds = Partial<Record<TaskLevel, readonly string[]>>;

interface Parameters {
  /** Tasks whose ids are deleted. Missing: all tasks. */
  taskRefIds?: TaskRefIds | null;
  /**
   * New tasks on which the driver is still working. Their ids at the back-end are kept, because later reports need
   * them.
   */
  keptIds?: readonly string[];
  /** Only deletes values that were invented in training mode. */
  isPractice?: boolean;
}

/**
 * Deletes the back-end's ids of tasks. Sends nothing, but waits in the queue until all requests that need the ids are
 * sent.
 */
export class DeleteGroupageDataTask extends Task<Parameters, void> {
  @Inject(() => QueueValues) private readonly values!: QueueValues;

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
    const kept = new Set(([] as string[]).concat(...keptIds.map(hostIdKeys)));
    const names = taskRefIds
      ? this.listNames(taskRefIds)
      : this.values.getDataKeys().filter(isPractice ? isTrainingKey : isOfTours);
    this.forget(names.filter((name) => !kept.has(name)));
  }

  /**
   * Only deletes invented values. The real ones are still needed after training mode, for example to close a
   * processing.
   */
  override async executeTrainingMode(): Promise<void> {
    const { taskRefIds } = this.parameters;
    const names = taskRefIds ? this.listNames(taskRefIds) : this.values.getDataKeys();
    this.forget(names.filter(isTrainingKey));
  }

  private forget(names: string[]): void {
    this.values.forget(names);
  }

  private listNames(taskRefIds: TaskRefIds): string[] {
    const names: string[] = [];
    for (const level of taskLevels)
      for (const id of taskRefIds[level] ?? [])
        for (const name of hostIdKeys(id)) names.push(name, trainingKey(name));
    return names;
  }
}

/**
 * Whether the value belongs to tours. The identifier of the order management does not, because its processing stays
 * open.
 */
const isOfTours = (name: string): boolean =>
  isHostIdKey(name) || isIdentifierKeyOfTour(name) || isTrainingKey(name);
