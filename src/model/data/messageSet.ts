import { type ObservableArray, observableArray, unwrap } from 'knockout';
import type { DateTime } from '../../core/date';
import { Signal } from '../../core/signal';
import type { ValueOf } from '../utils/appConstants';
import { ListMeta } from './listMeta';
import type { Message } from './message';

export const ThreadMode = { ShowMessages: 0, ShowMessagesByThread: 1, ShowMessagesByDate: 2 } as const;
export type ThreadMode = ValueOf<typeof ThreadMode>;

/** The messages of a thread, the newest first. */
export type MessageThread = ObservableArray<Message>;

/** A read receipt from the back-end, which the device has to apply. */
export class MessageSyncElement {
  handleId = 0;
  messageId = '';
  dateTime = '';
  user = '';
}

export type MessageSetChange =
  { type: 'addMessage'; item: Message } | { type: 'addThread'; item: MessageThread };

/** Compares the parts of the dates, because formatting both and comparing the texts takes ten times as long. */
const isSameDay = (one: DateTime, other: DateTime): boolean =>
  one.date() === other.date() && one.month() === other.month() && one.year() === other.year();

/**
 * Returns the mode for a setting of the messenger: "none", "thread" or a `ThreadMode`. All other settings stand for
 * `ShowMessagesByDate`.
 */
function threadModeOf(setting: unknown): ThreadMode {
  if (setting === 'none') return ThreadMode.ShowMessages;
  if (setting === 'thread') return ThreadMode.ShowMessagesByThread;
  return Object.values(ThreadMode).find((mode) => mode === setting) ?? ThreadMode.ShowMessagesByDate;
}

/** Messages, grouped into threads for the screens. The message that was added last comes first. */
export class MessageSet {
  readonly SHOW_ALL_MSG = ThreadMode.ShowMessages;
  readonly SHOW_MSG_THREAD = ThreadMode.ShowMessagesByThread;
  readonly SHOW_MSG_DATE = ThreadMode.ShowMessagesByDate;

  threads = observableArray<MessageThread>();
  messages: Message[] = [];
  /** Dispatched before the lists change, so that new entries can get their display states first. */
  beforeChangeEvent = new Signal<[MessageSetChange]>();
  threadMode: ThreadMode;
  /** Read receipts that came with the messages. */
  metaSync?: MessageSyncElement[];
  private readonly addedIds = new Set<string>();

  constructor(mode?: string | number) {
    this.threadMode = threadModeOf(mode);
  }

  findByThreadId(id: string): MessageThread | null {
    return (id && this.threads().find((thread) => thread()[0]?.messageThreadId === id)) || null;
  }

  findByMessageId(id: string): Message | null {
    return (id && this.messages.find((message) => message.messageId === id)) || null;
  }

  findByDate(time: DateTime): MessageThread | null {
    const isOfDay = ([first]: Message[]) => !!first && isSameDay(first.dateTime, time);
    return this.threads().find((thread) => isOfDay(thread())) ?? null;
  }

  messageCountForThread(thread: MessageThread | Message[]): number {
    const messages: Message[] = unwrap(thread);
    return messages.filter((message) => !message.currentStatus.deleted).length;
  }

  addMessage(message: Message): void {
    if (this.addedIds.has(message.messageId)) return;
    this.addedIds.add(message.messageId);
    const thread = this.threadFor(message);
    if (thread) {
      this.beforeChangeEvent.dispatch({ type: 'addMessage', item: message });
      thread.unshift(message);
    } else {
      const added = observableArray([message]);
      this.beforeChangeEvent.dispatch({ type: 'addThread', item: added });
      this.threads.unshift(added);
    }
    this.messages.unshift(message);
  }

  findObject(message: Message, key: keyof Message): Message | null {
    return this.messages.find((candidate) => candidate[key] === message[key]) ?? null;
  }

  merge(other: MessageSet): void {
    // The oldest message is the last one, and has to be added first.
    for (const message of [...other.messages].reverse()) {
      if (!this.findObject(message, 'dbId')) this.addMessage(message);
    }
  }

  mergeSync(other: MessageSet): void {
    for (const receipt of other.metaSync ?? []) {
      const message = this.findByMessageId(receipt.messageId);
      if (message) Object.assign(message, { lastReader: receipt.user, lastReadDateTime: receipt.dateTime });
    }
  }

  private threadFor(message: Message): MessageThread | null {
    switch (this.threadMode) {
      case ThreadMode.ShowMessages:
        return this.threads()[0] ?? null;
      case ThreadMode.ShowMessagesByThread:
        return this.findByThreadId(message.messageThreadId);
      default:
        return this.findByDate(message.dateTime);
    }
  }
}

/** Display state of a thread. */
export class ThreadMeta extends ListMeta {}
