import type { MessageFileWriter } from './messageFileWriter';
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

/** A message matches if it has all flags of `ResultFlags`, and none of the other flags in `Flags`. */
interface Search {
  Flags: string[];
  ResultFlags: string[];
  /** "OUTGOING" for messages to drivers, "POSTED" for messages from them. */
  RequestedMessages: string[];
  Period?: { From: string; To: string };
}

interface KeptMessage extends HostMessage {
  MessageEntryId: string;
  kind: 'OUTGOING' | 'POSTED';
  /** The flags of the message, in the order in which the app has set them. */
  flags: string[];
}

/** Notifies the device that somebody has read its message. */
interface Receipt {
  HandleId: number;
  MessageId: string;
  Status: { DateTime: string; Origin: { User: string } };
}

/** Derives the number of a message from its id, so that it is the same after a restart. */
const entryIdOf = (messageId: string) => `E${messageId}`;

const now = () => new Date().toISOString();

/** The messages between drivers and dispatchers. */
export class Mailbox {
  readonly messages: KeptMessage[] = [];
  private readonly receipts = new Map<number, Receipt>();
  private lastNumber = 0;

  constructor(private readonly received?: MessageFileWriter) {
    this.write('Tor 3', 'Heute bitte an Tor 3 laden.');
  }

  /** Adds a message from a dispatcher to the drivers. */
  write(Subject: string, Message: string): void {
    const MessageId = `N${++this.lastNumber}`;
    const MessageData = { DateTime: now(), MessageThreadId: MessageId, Subject, Message };
    this.keep({ MessageId, MessageData }, 'OUTGOING');
  }

  /** Marks the message of a driver as read by a dispatcher. */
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

  /** Adds messages of a driver. Returns the numbers that they get. */
  async add(messages: readonly HostMessage[]): Promise<{ MessageId: string; EntryMessageId: string }[]> {
    for (const message of messages) {
      this.keep(message, 'POSTED');
      await this.received?.write(message);
    }
    return messages.map(({ MessageId }) => ({ MessageId, EntryMessageId: entryIdOf(MessageId) }));
  }

  /** Applies the statuses of messages. Refuses all of them if one message is unknown. */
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
