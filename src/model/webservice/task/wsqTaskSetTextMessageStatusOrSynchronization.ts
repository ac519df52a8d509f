import { Container, Inject } from '../../../core/dependencyInjection';
import type { MessageSet } from '../../data/messageSet';
import type { Registration } from '../../data/registrationRecord';
import { messageNumberKey } from '../../repository/webserviceQueueData';
import { QueueValues } from '../../sending/queueValues';
import { api } from '../api';
import { messageReceiptRequest, messageStatusRequest } from '../requests/messageRequests';
import { WebService } from '../webservice';
import { createReportTaskClass, TaskType } from './wsqTask';

interface HostMessage {
  MessageId: string;
  MessageEntryId?: unknown;
}

/** Reports statuses of messages, or confirms read receipts. */
export class SetTextMessageStatusOrSynchronizationTask extends createReportTaskClass(
  TaskType.SetTextMessageStatusOrSynchronization,
  api.Messenger.SetTextMessageStatusOrSynchronization,
  'TextMessageList',
  'SynchronizationData',
) {
  @Inject(() => QueueValues) private readonly values!: QueueValues;

  /** @param isSync confirms read receipts instead of reporting statuses */
  static create(
    messages: MessageSet,
    registration: Registration,
    isSync = false,
  ): SetTextMessageStatusOrSynchronizationTask {
    const context = Container.get(WebService)._getRequestContext();
    return new SetTextMessageStatusOrSynchronizationTask({
      params: isSync
        ? messageReceiptRequest(messages)
        : messageStatusRequest(messages, registration, context),
    });
  }

  override async execute(): Promise<void> {
    const { params } = this.parameters;
    const messages: HostMessage[] = params.Reqdata.TextMessageList;
    await this.send(api.Messenger.SetTextMessageStatusOrSynchronization, {
      ...params,
      Reqdata: { ...params.Reqdata, TextMessageList: messages.map(this.withNumber, this) },
    });
  }

  /**
   * Every refusal is final: the back-end would refuse the same statuses again, and signed checks must not wait for
   * them.
   */
  override isRetryUseless(): boolean {
    return true;
  }

  /**
   * Adds the back-end's number of the message. A message of this device has none until the back-end has accepted it.
   */
  private withNumber(message: HostMessage): HostMessage {
    const number = message.MessageEntryId || this.values.getData(messageNumberKey(message.MessageId));
    return { ...message, MessageEntryId: number || message.MessageEntryId };
  }
}
