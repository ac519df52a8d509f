import type { ReceivedMessages } from './receivedMessages';
import { invalid } from './refusal';

export interface HostMessage {
  MessageId: string;
  MessageData: {
    DateTime: string;
    MessageThreadId?: string;
    Subject?: string;
    Message?: string;
    AttachmentList?: object[];
    Origin?: { DeviceId?: string };
  };
}

interface HostStatus {
  MessageId: string;
  MessageEntryId?: string;
  StatusList: { SetFlagList: string[]; DateTime: string }[];
}

/** Of the given flags a message has exactly those of the result. */
interface Search {
  Flags: string[];
  ResultFlags: string[];
  /** "OUTGOING": to drivers, "POSTED": by them. */
  RequestedMessages: string[];
  Period?: { From: string; To: string };
}

interface KeptMessage extends HostMessage {
  MessageEntryId: string;
  kind: 'OUTGOING' | 'POSTED';
  /** What became of it, in the order in which the app has told. */
  flags: string[];
}

/** Tells the device who has read what it had sent. */
interface Receipt {
  HandleId: number;
  MessageId: string;
  Status: { DateTime: string; Origin: { User: string } };
}

/** Its number follows from the id: after a restart it is still the same. */
const entryIdOf = (messageId: string) => `E${messageId}`;

const now = () => new Date().toISOString();

/** The messages between the drivers and their dispatchers. */
export class Mailbox {
  readonly messages: KeptMessage[] = [];
  private readonly receipts = new Map<number, Receipt>();
  private lastNumber = 0;

  constructor(private readonly received?: ReceivedMessages) {
    this.write('Tor 3', 'Heute bitte an Tor 3 laden.');
  }

  /** A dispatcher writes to the drivers. */
  write(Subject: string, Message: string): void {
    const MessageId = `N${++this.lastNumber}`;
    const MessageData = { DateTime: now(), MessageThreadId: MessageId, Subject, Message };
    this.keep({ MessageId, MessageData }, 'OUTGOING');
  }

  /** A dispatcher reads what a driver has written. */
  read(MessageId: string, User: string): void {
    const HandleId = ++this.lastNumber;
    const Status = { DateTime: now(), Origin: { User } };
    this.receipts.set(HandleId, { HandleId, MessageId, Status });
  }

  find({ Flags, ResultFlags, RequestedMessages, Period }: Search): object {
    const isWanted = ({ kind, flags, MessageData }: KeptMessage) => {
      const states = flags.length > 0 ? flags : ['NEW'];
      const isInTime = !Period || (MessageData.DateTime >= Period.From && MessageData.DateTime < Period.To);
      const hasFlags = Flags.every((flag) => states.includes(flag) === ResultFlags.includes(flag));
      return RequestedMessages.includes(kind) && isInTime && hasFlags;
    };
    return {
      TextMessages: this.messages.filter(isWanted).map(({ flags, kind, MessageData, ...message }) => ({
        ...message,
        MessageData: {
          ...MessageData,
          CurrentStatus: { SetFlagList: flags, DateTime: MessageData.DateTime },
        },
      })),
      TextMessageStatusToBeSynchronized: [...this.receipts.values()],
    };
  }

  /** Gives the numbers under which they are known from now on. */
  async add(messages: readonly HostMessage[]): Promise<{ MessageId: string; EntryMessageId: string }[]> {
    for (const message of messages) {
      this.keep(message, 'POSTED');
      await this.received?.tell(message);
    }
    return messages.map(({ MessageId }) => ({ MessageId, EntryMessageId: entryIdOf(MessageId) }));
  }

  /** Refuses all when there is one about a message that it does not know. */
  mark(statuses: readonly HostStatus[], confirmed: readonly { HandleId: number }[] = []): void {
    const marked = statuses.map(({ MessageId, MessageEntryId }) => {
      const found = this.messages.find((message) => message.MessageEntryId === MessageEntryId);
      if (!found) throw invalid(`Message ${MessageId} has no number ${MessageEntryId}`);
      return found;
    });
    for (const [index, { StatusList }] of statuses.entries())
      for (const flag of StatusList.flatMap(({ SetFlagList }) => SetFlagList))
        if (!marked[index]!.flags.includes(flag)) marked[index]!.flags.push(flag);
    for (const { HandleId } of confirmed) this.receipts.delete(HandleId);
  }

  private keep(message: HostMessage, kind: KeptMessage['kind']): void {
    this.messages.push({ ...message, MessageEntryId: entryIdOf(message.MessageId), kind, flags: [] });
  }
}
