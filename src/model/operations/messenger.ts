import { type DateTime, moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import type { Message } from '../data/message';
import { MessageSet } from '../data/messageSet';
import type { Model } from '../model';
import type { SenderType } from '../repository/messages';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import { practised } from '../webservice/task/tourTask';
import type { Task } from '../webservice/task/wsqTask';
import { AddTextMessageTask } from '../webservice/task/wsqTaskAddTextMessage';
import { DeleteMessengerDataTask } from '../webservice/task/wsqTaskDeleteMessengerData';
import { SetTextMessageStatusOrSynchronizationTask } from '../webservice/task/wsqTaskSetTextMessageStatusOrSynchronization';

export interface UnreadCounts {
  normal: number;
  important: number;
  emergency: number;
}

const SENDER_TYPES: readonly SenderType[] = ['device', 'comObj', 'vehicle', 'driver'];

type Flag = 'read' | 'received' | 'deleted';

/**
 * Messages between drivers and dispatchers. Sets that screens subscribe get the new ones. What the driver does with a
 * message and what tells the back-end of it are stored together.
 */
export const messenger = {
  /** @param route opens with the new messages */
  async requestMessengerData(
    sync: boolean,
    types: readonly SenderType[],
    route?: string | null,
  ): Promise<MessageSet> {
    return this._showMessages(await this._requestMessengerData(sync, types, false), route);
  },

  /** Only what the device does not have yet. It is repeated until it succeeds. */
  async requestMessengerUpdate(sync: boolean, route?: string | null): Promise<MessageSet> {
    const request = () => this._requestMessengerData(sync, [], true);
    const options = { replace: true, isNews: true };
    const category = OnlineTaskCategory.CATEGORY_MESSAGES;
    return this._showMessages(await this._tryUntilDone(category, undefined, request, options), route);
  },

  _showMessages(data: MessageSet, route?: string | null): MessageSet {
    if (route) this.router.routeTo(route, { data });
    return data;
  },

  /** Gives the messages that are new here. */
  _requestMessengerData(sync: boolean, types: readonly SenderType[], newOnly: boolean): Promise<MessageSet> {
    return whileBusy(sync, async () => {
      // The back-end answers with what the driver has done to messages.
      await this.webserviceQueue.run();
      const answer = await this.webService.getMessengerDataForSenderType(
        this.device.getUniqueDeviceId(),
        this.registration.getRegistration(),
        types.length > 0 ? types : SENDER_TYPES,
        newOnly,
        newOnly ? null : this._getMessagePeriod(),
      );
      for (const message of answer.messages) message.messageId = this._markPractised(message.messageId);
      await this._repository.saveMessagesFromServer(answer);
      await this._updateUnreadMsgCnt();

      const news = this._makeMessageSet(answer.messages.filter(({ dbId }) => dbId));
      for (const set of this._subscribedMessages) set.merge(news);
      await this._confirmMessages(answer.messages);
      if (!answer.metaSync?.length) return news;
      news.metaSync = answer.metaSync;
      for (const set of this._subscribedMessages) set.mergeSync(news);
      const registration = this.registration.getRegistration();
      await this.webserviceQueue.enqueue(
        SetTextMessageStatusOrSynchronizationTask.create(news, registration, true),
      );
      return news;
    });
  },

  /** Nobody but the device knows the messages of training mode. */
  _markPractised(messageId: string): string {
    return this.isTrainingModeEnabled() ? practised(messageId) : messageId;
  },

  /** Messages on screens are as they are stored; those that are not have gone. */
  async _readMessagesAnew(): Promise<void> {
    const stored = await this._repository.loadMessengerData();
    for (const set of this._subscribedMessages)
      for (const message of set.messages) {
        const gone = () => Object.assign(message.currentStatus.clone(), { deleted: true });
        message.currentStatus = stored.findByMessageId(message.messageId)?.currentStatus ?? gone();
      }
    await this._updateUnreadMsgCnt();
  },

  /** Some days up to the end of this one. */
  _getMessagePeriod(): { from: DateTime; to: DateTime } | null {
    const days = this.mdSettings.getSettings('core.messenger.requestPeriod');
    if (!days) return null;
    const to = moment().startOf('day').add(1, 'day');
    return { from: moment(to).subtract(days, 'days'), to };
  },

  /** The set begins with the newest. Those of the same moment stay in their order. */
  _makeMessageSet(messages: readonly Message[]): MessageSet {
    const set = new MessageSet(this.mdSettings.getSettings('core.messenger.threadMode'));
    const oldestFirst = [...messages].reverse().sort((a, b) => a.dateTime.valueOf() - b.dateTime.valueOf());
    for (const message of oldestFirst) set.addMessage(message);
    return set;
  },

  getMessengerData(): Promise<MessageSet> {
    return whileBusy(false, () => this._repository.loadMessengerData(false));
  },

  /** Those whose status is older than the time. */
  retrieveExpiredMessages(time: DateTime): Promise<MessageSet> {
    return this._repository.retrieveExpiredMessages(time);
  },

  requestMailingList(sync?: boolean): Promise<string[]> {
    return whileBusy(sync, () => this.webService.getMessengertMailingList());
  },

  subscribeForMessengerChanges(set: MessageSet): void {
    this._subscribedMessages.add(set);
  },

  unsubscribeForMessengerChanges(set: MessageSet): void {
    this._subscribedMessages.delete(set);
  },

  createNewMessage(message: Message): Promise<void> {
    return whileBusy(false, async () => {
      message.messageId = this._markPractised(this.generateUniqueId());
      message.messageThreadId ||= message.messageId;
      const task = AddTextMessageTask.create(this._makeMessageSet([message]));
      await this.webserviceQueue.enqueue(task, [this._repository.storageOfMessage(message)]);
      for (const set of this._subscribedMessages) set.addMessage(message);
    });
  },

  markMessageAsRead(message: Message): Promise<void> {
    return this._markMessages(this._makeMessageSet([message]), 'read');
  },

  markMessagesAsReceived(set: MessageSet): Promise<void> {
    return this._markMessages(set, 'received');
  },

  markMessageAsDeleted(message: Message): Promise<void> {
    return this.markMessagesAsDeleted(this._makeMessageSet([message]));
  },

  markMessagesAsDeleted(set: MessageSet): Promise<void> {
    return this._markMessages(set, 'deleted');
  },

  _markMessages(set: MessageSet, flag: Flag): Promise<void> {
    return whileBusy(false, async () => {
      const { messages } = set;
      for (const message of messages)
        message.currentStatus = Object.assign(message.currentStatus.clone(), {
          [flag]: true,
          dateTime: moment(),
        });
      const registration = this.registration.getRegistration();
      const task = SetTextMessageStatusOrSynchronizationTask.create(set, registration);
      if (flag === 'deleted') await this._deleteMessages(messages, [task]);
      else await this.webserviceQueue.enqueue(task, this._repository.storageOfMessages(messages));
      await this._updateUnreadMsgCnt();
    });
  },

  /** The back-end learns nothing of it. */
  async deleteMessengerData(messages: readonly Message[]): Promise<void> {
    if (messages.length === 0) return;
    await this._deleteMessages(messages, []);
    await this._updateUnreadMsgCnt();
  },

  async _deleteMessages(messages: readonly Message[], tasks: readonly Task[]): Promise<void> {
    const forgetting = DeleteMessengerDataTask.create(messages.map(({ messageId }) => messageId));
    await this.webserviceQueue.enqueue([...tasks, forgetting], this._repository.deletionOfMessages(messages));
  },

  /** All from or to somebody who is named in one of these ways, and the files of all attachments. */
  async deleteMessengerDataForSenderRecipientType(types: readonly SenderType[]): Promise<void> {
    for (const folder of this._getAttachmentFolders()) this.file.deleteFile(folder).catch(ignoreError);
    const messageIds = await this._repository.deleteAllMessagesForSenderType(types);
    if (messageIds.length === 0) return;
    await this.webserviceQueue.enqueue(DeleteMessengerDataTask.create(messageIds));
    await this._updateUnreadMsgCnt();
  },

  getUnreadMsgCnt(): UnreadCounts {
    return this._unreadMsgCnt;
  },

  async _loadUnreadMsgCnt(): Promise<void> {
    this._unreadMsgCnt = await this._repository.retrieveNumberOfUnreadMessages();
  },

  /** Whoever changes messages has done that when it fails. */
  async _updateUnreadMsgCnt(): Promise<void> {
    const before = JSON.stringify(this._unreadMsgCnt);
    await this._loadUnreadMsgCnt().catch(ignoreError);
    if (JSON.stringify(this._unreadMsgCnt) !== before)
      this.unreadMsgCntChangedEvent.dispatch(this._unreadMsgCnt);
  },
} satisfies ThisType<Model>;
