/*
 * Sends messages written on the device and keeps the number that the answer assigns to each one.
 * The request is built completely at creation; execute sends it and stores the numbers under the
 * keys of messageNumberKey, where later tasks can find them.
 */
import { Container, Inject } from '../../../core/dependencyInjection';
import type { MessageSet } from '../../data/messageSet';
import { messageNumberKey } from '../../repository/webserviceQueueData';
import { QueueValues } from '../../sending/queueValues';
import { api } from '../api';
import { newMessagesRequest } from '../requests/messageRequests';
import { WebService } from '../webservice';
import { createReportTaskClass, IncompleteAnswerError, TaskType } from './wsqTask';

/** Sends messages that the driver has written. The answer contains their numbers, which later statuses need. */
export class AddTextMessageTask extends createReportTaskClass(
  TaskType.AddTextMessage,
  api.Messenger.AddTextMessage,
  'TextMessageList',
) {
  @Inject(() => QueueValues) private readonly values!: QueueValues;

  static create(messages: MessageSet): AddTextMessageTask {
    const context = Container.get(WebService)._getRequestContext();
    return new AddTextMessageTask({ params: newMessagesRequest(messages, context) });
  }

  override async execute(): Promise<void> {
    const { Response } = await this.send(api.Messenger.AddTextMessage);
    const entries: { MessageId: string; EntryMessageId: unknown }[] | undefined = Response?.EntryMessageIds;
    // A missing list is an error, because the numbers would be lost unnoticed. An empty list is
    // accepted and adds no numbers.
    if (!entries) throw new IncompleteAnswerError('The answer has no numbers for the messages');
    const numbers: Record<string, unknown> = {};
    // If a MessageId occurs twice in the answer, the last number wins.
    for (const { MessageId, EntryMessageId } of entries)
      numbers[messageNumberKey(MessageId)] = EntryMessageId;
    this.values.keep(numbers);
  }
}
