import { type Message, MessageMeta } from '../../model/data/message';
import { MessageAttachmentMeta } from '../../model/data/messageAttachment';
import { type MessageSet, type MessageThread, ThreadMeta } from '../../model/data/messageSet';

/** A message or thread with its display state for pages. */
export type WithDisplayState<T> = T & { meta?: MessageMeta };

function showMessage(message: Message): void {
  Object.assign(message, { meta: new MessageMeta() });
  for (const attachment of message.attachmentList)
    Object.assign(attachment, { meta: new MessageAttachmentMeta() });
}

function showThread(thread: MessageThread): void {
  Object.assign(thread, { meta: new ThreadMeta() });
  for (const message of thread()) showMessage(message);
}

/** Adds a display state to everything in a set, and to everything that is added later. */
export function addDisplayState(set: MessageSet): MessageSet {
  for (const thread of set.threads()) showThread(thread);
  set.beforeChangeEvent.add((change) => {
    if (change.type === 'addThread') showThread(change.item);
    else showMessage(change.item);
  });
  return set;
}
