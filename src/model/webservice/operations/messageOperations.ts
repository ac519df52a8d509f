import type { DateTime } from '../../../core/date';
import { readSafely } from '../../../core/readSafely';
import { MessageSet, MessageSyncElement } from '../../data/messageSet';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import type { WebService } from '../webservice';

interface HostMessages {
  TextMessages?: object[];
  /** Read receipts. */
  TextMessageStatusToBeSynchronized?: {
    HandleId: number;
    MessageId: string;
    Status?: { DateTime: string; Origin?: { User?: string } };
  }[];
}

type SenderType = 'comObj' | 'vehicle' | 'driver' | 'device';

const onlyNew = { Flags: ['NEW'], ResultFlags: ['NEW'], RequestedMessages: ['OUTGOING'] };
const notDeleted = {
  Flags: ['DELETED', 'AUTO_DELETED'],
  ResultFlags: [],
  RequestedMessages: ['OUTGOING', 'POSTED'],
};

/** Reads all entries, and skips those that cannot be read. */
function readEach<Entry>(
  entries: readonly Entry[] | null | undefined,
  read: (entry: Entry) => unknown,
): void {
  for (const entry of entries ?? []) readSafely(() => read(entry));
}

/** Operations for messages between drivers and dispatchers. */
export const messages = {
  /**
   * Returns the messages to and from the given parts of the registration, such as its driver and its vehicle. In
   * training mode, returns samples. Real messages are not requested, because the back-end would no longer send them as
   * new ones afterwards.
   */
  async getMessengerDataForSenderType(
    uniqueDeviceId: string,
    registration: Registration,
    senderTypes: readonly SenderType[],
    newOnly = false,
    period?: { from: DateTime; to: DateTime } | null,
  ): Promise<MessageSet> {
    if (this._trainingMode)
      return this.mapMessengerData(this.mdTrainingData.getMessagesData()?.data?.Response);
    const { comObj, vehicle, driver, deviceId } = registration;
    const senders = {
      comObj: { ComObjs: [this.serializer.serialize(comObj, 'ComObjectActive')] },
      vehicle: { Vehicles: [{ No: vehicle.vehicleNo }] },
      driver: { Drivers: [{ No: driver.driverNo }] },
      device: { Devices: [{ No: deviceId, Type: this.deviceType, UniqueNo: uniqueDeviceId }] },
    };
    const Reqdata = Object.assign(
      { BitOperator: 'BIT_AND', Operator: 'EQUALS_OR_ASSIGN' },
      newOnly ? onlyNew : notDeleted,
      period && { Period: { From: period.from, To: period.to } },
      ...senderTypes.map((type) => senders[type]),
    );
    const { Response } = await this.client.request(api.Messenger.GetInboxAndOutboxTextMessage, { Reqdata });
    return this.mapMessengerData(Response);
  },

  /** Returns the names of all recipients to whom a driver may write. */
  async getMessengertMailingList(): Promise<string[]> {
    if (this._trainingMode) return [];
    return (await this.client.request(api.Messenger.GetMailingList)).Response?.MailingList ?? [];
  },

  mapMessengerData(answer?: HostMessages | null): MessageSet {
    const set = new MessageSet(this.mdSettings.getSettings('core.messenger.threadMode'));
    readEach(answer?.TextMessages, (message) => this.objectMapper.map(message, set, 'message'));
    const receipts: MessageSyncElement[] = [];
    readEach(answer?.TextMessageStatusToBeSynchronized, ({ HandleId, MessageId, Status }) =>
      receipts.push(
        Object.assign(new MessageSyncElement(), {
          handleId: HandleId,
          messageId: MessageId,
          ...(Status && { user: Status.Origin?.User, dateTime: Status.DateTime }),
        }),
      ),
    );
    if (receipts.length) set.metaSync = receipts;
    return set;
  },
} satisfies ThisType<WebService>;
