import { Container, Inject } from '../../../core/dependencyInjection';
import { entryNumberOf } from '../../repository/webserviceQueueData';
import { KeptValues } from '../../sending/keptValues';
import { Task, TaskType } from './wsqTask';

interface Parameters {
  /** Missing: those of all messages. */
  messageIds?: string[] | null;
}

/** Forgets the back-end's numbers of messages. It sends nothing, but waits until all that needs them has gone out. */
export class DeleteMessengerDataTask extends Task<Parameters, void> {
  @Inject(() => KeptValues) private readonly values!: KeptValues;

  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.DeleteMessengerData, parameters, uniqueRequestId);
    Container.fillInjectionsOf(this);
  }

  static create(messageIds?: string[] | null): DeleteMessengerDataTask {
    return new DeleteMessengerDataTask({ messageIds });
  }

  async execute(): Promise<void> {
    const { messageIds } = this.parameters;
    const names = messageIds
      ? messageIds.map(entryNumberOf)
      : this.values.getDataKeys().filter((name) => name.startsWith(entryNumberOf('')));
    this.values.forget(names);
  }

  /** Messages that are deleted for practice come back. */
  override async executeTrainingMode(): Promise<void> {}
}
