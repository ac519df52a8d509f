import { Inject } from '../../../core/dependencyInjection';
import { QueueValues } from '../../sending/queueValues';
import { GroupageWs } from '../groupageWs';
import { RequestTask, type StoredRequest } from './wsqTask';

/** Prefix for names of values that were invented in training mode. Real tasks do not use these values. */
const PRACTISED = 'training.';
export const trainingKey = (name: string): string => PRACTISED + name;
export const isTrainingKey = (name: string): boolean => name.startsWith(PRACTISED);

/** The base class of requests that get ids from the back-end, or need ids that earlier requests have got. */
export abstract class HostIdTask<
  Result = void,
  Parameters extends object = { params: StoredRequest },
> extends RequestTask<Result, Parameters> {
  @Inject(() => QueueValues) private readonly values!: QueueValues;
  @Inject(() => GroupageWs) readonly groupageWs!: GroupageWs;

  /**
   * Returns a value that the queue keeps. In training mode, a value that was invented for the training has priority
   * over the real one.
   */
  protected readonly read = (name: string): unknown =>
    (this.isTraining ? this.values.getData(trainingKey(name)) : undefined) ?? this.values.getData(name);

  protected keep(values: Record<string, unknown>): void {
    const named: Record<string, unknown> = {};
    for (const [name, value] of Object.entries(values)) named[this.nameOf(name)] = value;
    this.values.keep(named);
  }

  protected forget(names: readonly string[]): void {
    this.values.forget(names.map(this.nameOf, this));
  }

  private nameOf(name: string): string {
    return this.isTraining ? trainingKey(name) : name;
  }
}
