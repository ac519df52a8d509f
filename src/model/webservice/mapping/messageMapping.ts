import { isTruthy } from '../../../core/fields';
import { type FinalStep, type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Message, MessageRecipient } from '../../data/message';
import type { MessageAttachment } from '../../data/messageAttachment';
import type { MessageSet } from '../../data/messageSet';
import { hostFields } from '../hostFields';

interface HostMessageData {
  CurrentRecipientStatus?: HostMessageStatus;
  CurrentStatus?: HostMessageStatus;
  /** `Item` is an addressee or a number, depending on `ItemElementName`. */
  RecipientList?: { ItemElementName: string; Item: unknown }[];
  Sender?: { UserData?: { Name1?: string; Name2?: string; Name3?: string } };
}

interface HostMessageStatus {
  DateTime: string;
  SetFlagList?: string[];
}

const recipientNumbers: Record<string, 'vehicleNo' | 'driverNo' | 'deviceId'> = {
  VehicleId: 'vehicleNo',
  DriverId: 'driverNo',
  DeviceId: 'deviceId',
};

const readStatus: FinalStep = (_set, { message }, { MessageData = {} }) => {
  const { currentStatus } = message as Message;
  const { CurrentRecipientStatus, CurrentStatus }: HostMessageData = MessageData;
  const status = CurrentRecipientStatus || CurrentStatus;
  if (!status) return;
  const hasFlag = (flag: string) => (status.SetFlagList ?? []).includes(flag);
  Object.assign(currentStatus, {
    dateTime: status.DateTime,
    read: hasFlag('READ'),
    received: hasFlag('RECEIVED'),
    deleted: hasFlag('DELETED'),
    transmitted: hasFlag('TRANSMITTED'),
  });
};

/** Reads only the first recipient, because the device shows no others. */
const readRecipient: FinalStep = (_set, { message }, { MessageData = {} }, _factory, mapper) => {
  const { recipient } = message as { recipient: MessageRecipient };
  const [first] = (MessageData as HostMessageData).RecipientList ?? [];
  if (!first) return;
  const number = recipientNumbers[first.ItemElementName];
  if (number) recipient[number] = first.Item as string;
  else if (first.ItemElementName === 'ComObj')
    mapper.map(first.Item as object, recipient.comObj, 'comObject');
};

const readSenderName: FinalStep = (_set, { message }, { MessageData = {} }) => {
  const { Name1, Name2, Name3 } = (MessageData as HostMessageData).Sender?.UserData ?? {};
  if (Name1) (message as Message).sender.user = [Name1, Name2, Name3].filter(isTruthy).join(' ');
};

export const messageMappings: MappingTable = {
  /** Creates a message, and adds it to the `MessageSet` that the caller passes. */
  message: {
    getObjects: { name: 'message', objectName: 'Message' },
    setValues: {
      MessageId: 'message.messageId',
      MessageEntryId: 'message.entryNo',
      'MessageData.InReplyToId': 'message.inReplyToId',
      'MessageData.MessageThreadId': 'message.messageThreadId',
      'MessageData.Priority': 'message.priority',
      'MessageData.DateTime': 'message.dateTime',
      'MessageData.Subject': 'message.subject',
      'MessageData.Message': 'message.msgText',
      'MessageData.Sender.DeviceId': 'message.sender.deviceId',
      'MessageData.Sender.VehicleId': 'message.sender.vehicleNo',
      'MessageData.Sender.DriverId': 'message.sender.driverNo',
      'MessageData.Sender.Subcontractor': 'message.sender.subcontractor',
      'MessageData.Sender.Branch': 'message.sender.branch',
      'MessageData.Sender.Tour': 'message.sender.tour',
      'MessageData.Sender.OrderPlanningSystem': 'message.sender.orderPlanningSystem',
      'MessageData.Sender.User': 'message.sender.user',
      'MessageData.Sender.ExternalId': 'message.sender.externalNo',
      'MessageData.LastReadStatus.Origin.User': 'message.lastReader',
      'MessageData.LastReadStatus.DateTime': 'message.lastReadDateTime',
    },
    subMapping: [
      { source: 'MessageData.Sender.ComObj', dest: 'message.sender.comObj', map: 'comObject' },
      { source: 'MessageData.Origin', dest: 'message.origin', map: 'registration' },
      {
        source: 'MessageData.AttachmentList',
        dest: 'message.attachmentList',
        map: 'messageAttachment',
        objectName: 'MessageAttachment',
      },
    ],
    final: [
      readStatus,
      readRecipient,
      readSenderName,
      (set: MessageSet, { message }) => set.addMessage(message as Message),
    ],
  },
  messageAttachment: {
    setValues: toRecord({
      ...hostFields<MessageAttachment>('name', 'contentType', 'data'),
      DateTime: 'datetime',
    }),
  },
};
