import { hasEntries, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Message } from '../../data/message';
import type { MessageSet } from '../../data/messageSet';
import type { MessageStatus } from '../../data/messageStatus';
import type { Registration } from '../../data/registrationRecord';
import { hostGeoposition } from './geoposition';
import { hostOrigin, hostSender } from './hostOrigin';
import { encodedData } from './images';
import type { RequestContext } from './requestContext';

/** The group that receives messages without a mailing list. */
const DISPATCHERS = 'Disponent';

const hostMessage = (message: Message, context: RequestContext): HostRecord => ({
  InReplyToId: message.inReplyToId,
  MessageThreadId: message.messageThreadId,
  DateTime: message.dateTime.toISOString(),
  Sender: hostSender(message.sender, context),
  RecipientList: [{ Item: message.mailingList || DISPATCHERS, ItemElementName: 'Group' }],
  Subject: message.subject,
  Message: message.msgText,
  AttachmentList: message.attachmentList.map(({ name, contentType, datetime, data }) => ({
    Name: name,
    ContentType: contentType,
    DateTime: datetime.toISOString(),
    Data: encodedData(data),
  })),
  ...hostPlace(message.currentStatus),
  Origin: hostOrigin(message.origin, context),
});

/** Returns the position from a message status. An unknown position is sent as an empty object. */
const hostPlace = ({ addInfo }: MessageStatus): HostRecord =>
  addInfo ? { GeoPosition: hostGeoposition(addInfo.geoPos) } : {};

export const newMessagesRequest = ({ messages }: MessageSet, context: RequestContext) => ({
  Reqdata: {
    TextMessageList: messages.map((message) => ({
      MessageId: message.messageId,
      MessageData: hostMessage(message, context),
    })),
  },
});

const flags = { read: 'READ', received: 'RECEIVED', deleted: 'DELETED', transmitted: 'TRANSMITTED' } as const;

function hostVehicle({ addInfo }: MessageStatus, { vehicle }: Registration): HostRecord | null {
  if (!vehicle.vehicleNo) return null;
  const type = vehicle.vehicleType === 'truck' ? 'LKW' : 'TRAILER';
  return {
    No: vehicle.vehicleNo,
    ...keep(isTruthy, {
      RegistrationNo: vehicle.vehicleRegNo,
      Type: vehicle.vehicleType && type,
      IdentificationNo: vehicle.vehicleIdentNo,
      Mileage: addInfo?.mileage,
      TotalFuelUsed: addInfo?.fuelConsumption,
      TotalGasUsed: addInfo?.gasConsumption,
    }),
  };
}

function hostStatus(status: MessageStatus, registration: Registration, context: RequestContext): HostRecord {
  const names = Object.keys(flags) as (keyof typeof flags)[];
  const StatusAddInfo = {
    ...hostPlace(status),
    ...keep(isTruthy, { Vehicle: hostVehicle(status, registration) }),
  };
  return {
    SetFlagList: names.filter((name) => status[name]).map((name) => flags[name]),
    DateTime: status.dateTime.toISOString(),
    Origin: hostOrigin(registration, context),
    ...keep(hasEntries, { StatusAddInfo }),
  };
}

/** Returns a request with the statuses of messages, such as "read" or "deleted". */
export const messageStatusRequest = (
  { threads }: MessageSet,
  registration: Registration,
  context: RequestContext,
) => ({
  Reqdata: {
    TextMessageList: ([] as Message[])
      .concat(...threads().map((thread) => thread()))
      .map(({ messageId, entryNo, currentStatus }) => ({
        MessageId: messageId,
        MessageEntryId: entryNo,
        StatusList: [hostStatus(currentStatus, registration, context)],
      })),
    SynchronizationData: [] as HostRecord[],
  },
});

/** Returns a request that confirms the read receipts of messages. */
export const messageReceiptRequest = ({ metaSync = [] }: MessageSet) => ({
  Reqdata: {
    TextMessageList: [] as HostRecord[],
    SynchronizationData: metaSync.map(({ handleId }) => ({ HandleId: handleId, Done: true })),
  },
});
