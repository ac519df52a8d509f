import { moment } from '../../core/date';
import { ReportingLevel } from '../../device/reporting';
import { MessageSet } from '../../model/data/messageSet';
import type { MessageStatus } from '../../model/data/messageStatus';
import type { MessengerVm } from '../messengerVm';

/**
 * Marks messages as received, read or deleted. The back-end also gets the position and other values of the vehicle at
 * that time.
 */
export const marking = {
  async markMessagesAsReceived({ messages }: MessageSet): Promise<void> {
    const received = new MessageSet(this.mdSettings.getSettings('core.messenger.threadMode'));
    // A set puts each added message first, so the oldest one has to be added first.
    for (const message of [...messages].reverse()) {
      if (message.currentStatus.received || this.isSelfCreated(message)) continue;
      this._addVehicleValues(message.currentStatus);
      received.addMessage(message);
    }
    if (received.messages.length > 0) await this.model.markMessagesAsReceived(received);
  },

  async markMessageAsRead(): Promise<void> {
    const message = this.activeData();
    if (!message || !this._isNew(message)) return;
    this._addVehicleValues(message.currentStatus);
    await this.model.markMessageAsRead(message);
  },

  async deleteMessage(): Promise<void> {
    const message = this.activeData();
    if (!message) return;
    this._addVehicleValues(message.currentStatus);
    await this.model.markMessageAsDeleted(message);
  },

  /** Deletes old messages, and old files of attachments. */
  async checkMessagesDeletion(maxAgeMinutes: number, maxAttachmentAgeMinutes: number): Promise<void> {
    const expired = await this.model.retrieveExpiredMessages(moment().subtract(maxAgeMinutes, 'minutes'));
    const { length } = expired.messages;
    if (length > 0) {
      this.reporting.report(
        ReportingLevel.IMPORTANT,
        'messenger',
        'viewmodel/messengerVm',
        'checkMessagesDeletion',
        '',
        [['number of deleted/expired messages', length]],
      );
      await this.model.markMessagesAsDeleted(expired);
    }
    await this.model.deleteOldAttachments(maxAttachmentAgeMinutes);
  },

  _addVehicleValues(status: MessageStatus): void {
    this.appendAddInfoToMsgStatus(status, true, true, true, true, true, true);
  },

  /** Adds the selected values of the vehicle to a status. Returns whether any of them is known. */
  appendAddInfoToMsgStatus(
    status: MessageStatus | null | undefined,
    setTime?: boolean,
    withPosition = false,
    withMileage = false,
    withFuelConsumption = false,
    withFuelLevel = false,
    withGasConsumption = false,
  ): boolean {
    if (!status) return false;
    status.addInfo = this.model.describeVehicle(
      withPosition,
      withMileage,
      withFuelConsumption,
      withFuelLevel,
      withGasConsumption,
    );
    const isKnown = !!status.addInfo;
    if (isKnown && setTime) status.dateTime = moment();
    return isKnown;
  },
} satisfies ThisType<MessengerVm>;
