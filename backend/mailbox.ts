import { Refusal } from './operations';

interface HostMessage {
  MessageId: string;
  MessageData: { DateTime: string; Subject?: string; Message?: string };
}

interface HostStatus {
  MessageId: string;
  MessageEntryId?: string;
  StatusList: { SetFlagList: string[] }[];
}

interface KeptMessage extends HostMessage {
  MessageEntryId: string;
  /** What became of it, in the order in which the app has told. */
  flags: string[];
}

/** Its number follows from the id: after a restart it is still the same. */
const entryIdOf = (messageId: string) => `E${messageId}`;

/** The messages between the drivers and their dispatchers. */
export class Mailbox {
  readonly messages: KeptMessage[] = [];

  constructor() {
    this.write({
      MessageId: 'N1',
      MessageData: {
        DateTime: new Date().toISOString(),
        Subject: 'Tor 3',
        Message: 'Heute bitte an Tor 3 laden.',
      },
    });
  }

  /** Gives the numbers under which they are known from now on. */
  add(messages: readonly HostMessage[]): { MessageId: string; EntryMessageId: string }[] {
    for (const message of messages) this.write(message);
    return messages.map(({ MessageId }) => ({ MessageId, EntryMessageId: entryIdOf(MessageId) }));
  }

  /** Refuses all when there is one about a message that it does not know. */
  mark(statuses: readonly HostStatus[]): void {
    const marked = statuses.map(({ MessageId, MessageEntryId }) => {
      const found = this.messages.find((message) => message.MessageEntryId === MessageEntryId);
      if (!found) throw new Refusal('InvalidData', `Message ${MessageId} has no number ${MessageEntryId}`);
      return found;
    });
    for (const [index, { StatusList }] of statuses.entries())
      marked[index].flags.push(...StatusList.flatMap(({ SetFlagList }) => SetFlagList));
  }

  private write(message: HostMessage): void {
    this.messages.push({ ...message, MessageEntryId: entryIdOf(message.MessageId), flags: [] });
  }
}
