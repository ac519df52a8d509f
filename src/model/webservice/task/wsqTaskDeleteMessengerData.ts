import { Container, Inject } from '../../../core/dependencyInjection';
import { messageNumberKey } from '../../repository/webserviceQueueData';
import { QueueValues } from '../../sending/queueValues';
import { Task, TaskType } from './wsqTask';

interface Parameters {
  /** Messages whose numbers are deleted. Missing: all messages. */
  messageIds?: string[] | null;
}

/**
 * Deletes the back-end's numbers of messages. Sends nothing, but waits in the queue until all requests that need the
 * numbers are sent.
 */
export class DeleteMessengerDataTask extends Task<Parameters, void> {
  @Inject(() => QueueValues) private readonly values!: QueueValues;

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
      ? messageIds.map(messageNumberKey)
      : this.values.getDataKeys().filter((name) => name.startsWith(messageNumberKey('')));
    this.values.forget(names);
  }

  /** Does nothing, because messages that are deleted in training mode come back after training mode. */
  override async executeTrainingMode(): Promise<void> {}
}
