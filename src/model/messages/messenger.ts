import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { isTruthy, keep } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import { Router } from '../../core/router';
import { Signal } from '../../core/signal';
import { whileBusy } from '../../core/whileBusy';
import { Device } from '../../device/device';
import { File } from '../../device/file';
import { MdSettings } from '../../masterData/mdSettings';
import { TruckInfoModule } from '../box/truckInfoModule';
import { AddInfo } from '../data/addInfo';
import { isWrittenBy, type Message } from '../data/message';
import { MessageSet } from '../data/messageSet';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import type { SenderType } from '../repository/messageQueries';
import { Repository } from '../repository/repository';
import { OnlineTasks } from '../sending/onlineTasks';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { TrainingState } from '../trainingState';
import { makeUniqueId } from '../uniqueId';
import { trainingKey } from '../webservice/task/hostIdTask';
import { type Task, TaskType } from '../webservice/task/wsqTask';
import { AddTextMessageTask } from '../webservice/task/wsqTaskAddTextMessage';
import { DeleteMessengerDataTask } from '../webservice/task/wsqTaskDeleteMessengerData';
import { SetTextMessageStatusOrSynchronizationTask } from '../webservice/task/wsqTaskSetTextMessageStatusOrSynchronization';
import { WebService } from '../webservice/webservice';
import { Attachments } from './attachments';

export interface UnreadCounts {
  normal: number;
  important: number;
  emergency: number;
}

const SENDER_TYPES: readonly SenderType[] = ['device', 'comObj', 'vehicle', 'driver'];

type Flag = 'read' | 'received' | 'deleted';

/**
 * Sends and receives messages between drivers and dispatchers. Screens subscribe with a set, to which new messages are
 * added. When the driver changes a message, the change and the request that reports it are stored together. Received
 * messages are confirmed, so that the dispatchers see that they have arrived.
 */
@Service()
export class Messenger {
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Attachments) private readonly attachments!: Attachments;
  @Inject(() => File) private readonly file!: File;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => TruckInfoModule) private readonly truckInfoModule!: TruckInfoModule;

  readonly unreadMsgCntChangedEvent = new Signal<[counts: UnreadCounts]>();
  private unreadMsgCnt: UnreadCounts = { normal: 0, important: 0, emergency: 0 };
  private readonly subscribedMessages = new Set<MessageSet>();

  constructor() {
    Container.fillInjectionsOf(this);
    this.trainingState.practiceEndedEvent.add(() => this.reloadMessages().catch(ignoreError));
  }

  /** @param route is opened with the new messages */
  async requestMessengerData(
    sync: boolean,
    types: readonly SenderType[],
    route?: string | null,
  ): Promise<MessageSet> {
    return this.showMessages(await this.fetchMessages(sync, types, false), route);
  }

  /** Requests only messages that the device does not have yet. The request is repeated until it succeeds. */
  async requestMessengerUpdate(sync: boolean, route?: string | null): Promise<MessageSet> {
    const request = () => this.fetchMessages(sync, [], true);
    const options = { replace: true, hasNewData: true };
    const category = OnlineTaskCategory.CATEGORY_MESSAGES;
    return this.showMessages(
      await this.onlineTasks.tryUntilDone(category, undefined, request, options),
      route,
    );
  }

  showMessages(data: MessageSet, route?: string | null): MessageSet {
    if (route) this.router.routeTo(route, { data });
    return data;
  }

  /** Requests messages, and returns those that are new on the device. */
  fetchMessages(sync: boolean, types: readonly SenderType[], newOnly: boolean): Promise<MessageSet> {
    return whileBusy(sync, async () => {
      // Sends the driver's changes first, so that the answer contains them.
      await this.webserviceQueue.run(TaskType.SetTextMessageStatusOrSynchronization).catch((error) => {
        // New messages are requested even if the changes could not be sent: the back-end may have refused them, or they
        // may be too large for a poor network.
        if (!newOnly) throw error;
      });
      const answer = await this.webService.getMessengerDataForSenderType(
        this.device.getUniqueDeviceId(),
        this.registration.getRegistration(),
        types.length > 0 ? types : SENDER_TYPES,
        newOnly,
        newOnly ? null : this.getMessagePeriod(),
      );
      const deleted = await this.loadDeleted();
      answer.messages = answer.messages.filter(({ messageId }) => !deleted.has(messageId));
      for (const message of answer.messages) message.messageId = this.addTrainingPrefix(message.messageId);
      await this.repository.saveMessagesFromServer(answer);
      await this.updateUnreadMsgCnt();

      const news = this.makeMessageSet(answer.messages.filter(({ dbId }) => dbId));
      for (const set of this.subscribedMessages) set.merge(news);
      await this.confirmMessages(answer.messages);
      if (!answer.metaSync?.length) return news;
      news.metaSync = answer.metaSync;
      for (const set of this.subscribedMessages) set.mergeSync(news);
      const registration = this.registration.getRegistration();
      await this.webserviceQueue.enqueue(
        SetTextMessageStatusOrSynchronizationTask.create(news, registration, true),
      );
      return news;
    });
  }

  /** Returns the ids of deleted messages whose deletion is still in the queue. */
  private async loadDeleted(): Promise<ReadonlySet<string>> {
    const rows = await this.repository.loadNextWebserviceTasks(-1, [TaskType.DeleteMessengerData]);
    return new Set(([] as string[]).concat(...rows.map(({ parameters }) => parameters?.messageIds ?? [])));
  }

  /** Returns the id of a message. In training mode it gets a prefix, because only the device knows these messages. */
  private addTrainingPrefix(messageId: string): string {
    return this.trainingState.isTrainingModeEnabled() ? trainingKey(messageId) : messageId;
  }

  /** Updates the messages on screens from the database. Messages that are no longer stored are marked as deleted. */
  private async reloadMessages(): Promise<void> {
    const stored = await this.repository.loadMessengerData();
    for (const set of this.subscribedMessages)
      for (const message of set.messages) {
        const gone = () => Object.assign(message.currentStatus.clone(), { deleted: true });
        message.currentStatus = stored.findByMessageId(message.messageId)?.currentStatus ?? gone();
      }
    await this.updateUnreadMsgCnt();
  }

  /** Returns the period for which messages are requested: the last days, including today. Null if there is no limit. */
  getMessagePeriod(): { from: DateTime; to: DateTime } | null {
    const days = this.mdSettings.getSettings('core.messenger.requestPeriod');
    if (!days) return null;
    const to = moment().startOf('day').add(1, 'day');
    return { from: moment(to).subtract(days, 'days'), to };
  }

  /** Returns a set that begins with the newest message. Messages with the same time keep their order. */
  makeMessageSet(messages: readonly Message[]): MessageSet {
    const set = new MessageSet(this.mdSettings.getSettings('core.messenger.threadMode'));
    const oldestFirst = [...messages].reverse().sort((a, b) => a.dateTime.valueOf() - b.dateTime.valueOf());
    for (const message of oldestFirst) set.addMessage(message);
    return set;
  }

  getMessengerData(): Promise<MessageSet> {
    return whileBusy(false, () => this.repository.loadMessengerData(false));
  }

  /** Returns messages whose status is older than the time. */
  retrieveExpiredMessages(time: DateTime): Promise<MessageSet> {
    return this.repository.retrieveExpiredMessages(time);
  }

  requestMailingList(sync?: boolean): Promise<string[]> {
    return whileBusy(sync, () => this.webService.getMessengertMailingList());
  }

  subscribeForMessengerChanges(set: MessageSet): void {
    this.subscribedMessages.add(set);
  }

  unsubscribeForMessengerChanges(set: MessageSet): void {
    this.subscribedMessages.delete(set);
  }

  createNewMessage(message: Message): Promise<void> {
    return whileBusy(false, async () => {
      message.messageId = this.addTrainingPrefix(makeUniqueId());
      message.messageThreadId ||= message.messageId;
      const task = AddTextMessageTask.create(this.makeMessageSet([message]));
      await this.webserviceQueue.enqueue(task, [this.repository.saveMessageSql(message)]);
      for (const set of this.subscribedMessages) set.addMessage(message);
    });
  }

  markMessageAsRead(message: Message): Promise<void> {
    return this.mark(this.makeMessageSet([message]), 'read');
  }

  markMessagesAsReceived(set: MessageSet): Promise<void> {
    return this.mark(set, 'received');
  }

  markMessageAsDeleted(message: Message): Promise<void> {
    return this.markMessagesAsDeleted(this.makeMessageSet([message]));
  }

  markMessagesAsDeleted(set: MessageSet): Promise<void> {
    return this.mark(set, 'deleted');
  }

  private mark(set: MessageSet, flag: Flag): Promise<void> {
    return whileBusy(false, async () => {
      const { messages } = set;
      for (const message of messages)
        message.currentStatus = Object.assign(message.currentStatus.clone(), {
          [flag]: true,
          dateTime: moment(),
        });
      const registration = this.registration.getRegistration();
      const task = SetTextMessageStatusOrSynchronizationTask.create(set, registration);
      if (flag === 'deleted') await this.delete(messages, [task]);
      else await this.webserviceQueue.enqueue(task, this.repository.saveMessagesSql(messages));
      await this.updateUnreadMsgCnt();
    });
  }

  /** Deletes messages only on the device. The back-end is not notified. */
  async deleteMessengerData(messages: readonly Message[]): Promise<void> {
    if (messages.length === 0) return;
    await this.delete(messages, []);
    await this.updateUnreadMsgCnt();
  }

  private async delete(messages: readonly Message[], tasks: readonly Task[]): Promise<void> {
    const forgetting = DeleteMessengerDataTask.create(messages.map(({ messageId }) => messageId));
    await this.webserviceQueue.enqueue([...tasks, forgetting], this.repository.deleteMessagesSql(messages));
  }

  /**
   * Deletes all messages whose sender or recipient is identified in one of these ways, such as "driver". Also deletes
   * the files of all attachments.
   */
  async deleteMessengerDataForSenderRecipientType(types: readonly SenderType[]): Promise<void> {
    for (const folder of this.attachments.getAttachmentFolders())
      this.file.deleteFile(folder).catch(ignoreError);
    const messageIds = await this.repository.deleteAllMessagesForSenderType(types);
    if (messageIds.length === 0) return;
    await this.webserviceQueue.enqueue(DeleteMessengerDataTask.create(messageIds));
    await this.updateUnreadMsgCnt();
  }

  getUnreadMsgCnt(): UnreadCounts {
    return this.unreadMsgCnt;
  }

  async loadUnreadMsgCnt(): Promise<void> {
    this.unreadMsgCnt = await this.repository.retrieveNumberOfUnreadMessages();
  }

  /** Updates the counts. Errors are ignored, because the change of the messages has already succeeded. */
  private async updateUnreadMsgCnt(): Promise<void> {
    const before = JSON.stringify(this.unreadMsgCnt);
    await this.loadUnreadMsgCnt().catch(ignoreError);
    if (JSON.stringify(this.unreadMsgCnt) !== before)
      this.unreadMsgCntChangedEvent.dispatch(this.unreadMsgCnt);
  }

  /**
   * Confirms that messages have arrived. If the app ended before it could confirm earlier messages, these are
   * confirmed, too.
   *
   * @param messages the back-end's answer
   */
  private async confirmMessages(messages: readonly Message[]): Promise<void> {
    const { comObj, vehicle, driver, deviceId } = this.registration.getRegistration();
    const writer = { comObj, vehicleNo: vehicle.vehicleNo, driverNo: driver.driverNo, deviceId };
    const isOpen = (message: Message) => !message.currentStatus.received && !isWrittenBy(message, writer);
    const open = messages.filter(isOpen);
    const known = new Set(open.filter(({ dbId }) => !dbId).map(({ messageId }) => messageId));
    const stored = known.size > 0 ? await this.repository.loadUnconfirmedMessages() : [];
    const received = [
      ...open.filter(({ dbId }) => dbId),
      ...stored.filter(({ messageId }) => known.has(messageId)),
    ];
    if (received.length === 0) return;
    for (const { currentStatus } of received) currentStatus.addInfo = this.describeVehicle();
    await this.markMessagesAsReceived(this.makeMessageSet(received));
  }

  /** Returns the known data of the vehicle for a status, or null if there are none. */
  describeVehicle(
    withPosition = true,
    withMileage = true,
    withFuelConsumption = true,
    withFuelLevel = true,
    withGasConsumption = true,
  ): AddInfo | null {
    const { geoModule, truckInfoModule } = this;
    const values = keep(isTruthy, {
      geoPos: withPosition && geoModule.currentPosition(),
      mileage: withMileage && truckInfoModule.currentMileage(),
      fuelConsumption: withFuelConsumption && truckInfoModule.currentFuelConsumption(),
      fuelLevel: withFuelLevel && truckInfoModule.currentFuelLevel(),
      gasConsumption: withGasConsumption && truckInfoModule.currentGasConsumption(),
    });
    if (Object.keys(values).length === 0) return null;
    return Object.assign(new AddInfo(), { refId: makeUniqueId() }, values);
  }
}
