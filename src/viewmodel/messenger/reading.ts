import type { Message } from '../../model/data/message';
import type { MessageSet } from '../../model/data/messageSet';
import type { ChangeMap, ChangeStatus } from '../../model/registration/registrationItems';
import type { SenderType } from '../../model/repository/messageQueries';
import type { MessengerVm } from '../messengerVm';
import { addDisplayState, type WithDisplayState } from './displayState';

/** The route that is opened when new messages have arrived. */
const RESULT_ROUTE = 'messengerUpdateResult';

/**
 * The type of sender or recipient that each item of the registration identifies. If `driverNo` changes, another
 * "driver" sends and receives messages.
 */
const typesByItem = {
  deviceId: 'device',
  driverNo: 'driver',
  vehicleNo: 'vehicle',
  comObj: 'comObj',
} as const;

/** Shows the messages of a module, and the one that the driver looks at. */
export const reading = {
  async getData(): Promise<void> {
    this.setData(await this.model.getMessengerData());
  },

  /** Shows a set of messages. It receives new and changed messages until another set is shown. */
  setData(messageSet: MessageSet): void {
    addDisplayState(messageSet);
    this.model.unsubscribeForMessengerChanges(this.data());
    this.data(messageSet);
    this.model.subscribeForMessengerChanges(messageSet);
  },

  async requestData(types: readonly SenderType[]): Promise<void> {
    if (types.length === 0) return;
    await this.markMessagesAsReceived(await this.model.requestMessengerData(false, types, RESULT_ROUTE));
  },

  /** Requests only messages that the device does not have yet. */
  async requestMessengerUpdate(): Promise<void> {
    await this.markMessagesAsReceived(await this.model.requestMessengerUpdate(false, RESULT_ROUTE));
  },

  async removeMessages(types: readonly SenderType[]): Promise<void> {
    if (types.length > 0) await this.model.deleteMessengerDataForSenderRecipientType(types);
  },

  getSenderRecipientTypeFromRegistrationChangedEvent(
    changedItems: ChangeMap,
    states: readonly ChangeStatus[],
  ): SenderType[] {
    const items = Object.keys(typesByItem) as (keyof typeof typesByItem)[];
    return items.filter((item) => states.includes(changedItems[item]!)).map((item) => typesByItem[item]);
  },

  setActiveEntry(message: WithDisplayState<Message>): true {
    this.activeData()?.meta?.active(false);
    message.meta?.active(true);
    this.activeData(message);
    return true;
  },

  _getEntries(): readonly Message[] {
    return this.data().messages;
  },

  _isGone({ currentStatus }: Message): boolean {
    return currentStatus.deleted;
  },

  _isNew(message: Message): boolean {
    return !message.currentStatus.read && !this.isSelfCreated(message);
  },
} satisfies ThisType<MessengerVm>;
