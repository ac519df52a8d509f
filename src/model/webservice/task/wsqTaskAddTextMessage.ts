import { Container, Inject } from '../../../core/dependencyInjection';
import type { MessageSet } from '../../data/messageSet';
import { entryNumberOf } from '../../repository/webserviceQueueData';
import { KeptValues } from '../../sending/keptValues';
import { api } from '../api';
import { newMessagesRequest } from '../requests/messages';
import { WebService } from '../webservice';
import { IncompleteAnswerError, reportTask, TaskType } from './wsqTask';

/** Sends messages that the driver has written. The answer contains their numbers, which later statuses need. */
export class AddTextMessageTask extends reportTask(
  TaskType.AddTextMessage,
  api.Messenger.AddTextMessage,
  'TextMessageList',
) {
  @Inject(() => KeptValues) private readonly values!: KeptValues;

  static create(messages: MessageSet): AddTextMessageTask {
    const context = Container.get(WebService)._getRequestContext();
    return new AddTextMessageTask({ params: newMessagesRequest(messages, context) });
  }

  override async execute(): Promise<void> {
    const { Response } = await this.send(api.Messenger.AddTextMessage);
    const entries: { MessageId: string; EntryMessageId: unknown }[] | undefined = Response?.EntryMessageIds;
    if (!entries) throw new IncompleteAnswerError('The answer has no numbers for the messages');
    const numbers: Record<string, unknown> = {};
    for (const { MessageId, EntryMessageId } of entries) numbers[entryNumberOf(MessageId)] = EntryMessageId;
    this.values.keep(numbers);
  }
}
