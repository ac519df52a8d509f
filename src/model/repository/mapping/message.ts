/*
 * Turns a message row into a nested record. Dotted paths such as `sender.branch` spread the flat
 * columns over the sender, the recipient and the current status. The final steps then go over the
 * texts, flags and device numbers, and parse the JSON columns, where attachments and the origin
 * can have more than one stored form.
 */
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Message } from '../../data/message';
import { MessageAttachment } from '../../data/messageAttachment';
import { type ColumnFields, fillTexts } from '../columnFields';
import { readDeviceId } from './registration';
import { asRecord, createObjectFromPlainObject, readJsonColumns } from './storedJson';

/**
 * Kept apart from `messageFields` because `fillTexts` gets only these columns; times, priority and
 * flags must not be treated as texts.
 */
const texts: ColumnFields = {
  message_no: 'messageId',
  in_reply_to_no: 'inReplyToId',
  message_thread_no: 'messageThreadId',
  subject: 'subject',
  msg_text: 'msgText',
  entry_no: 'entryNo',
  sender_deviceid: 'sender.deviceId',
  sender_vehicle_no: 'sender.vehicleNo',
  sender_driver_no: 'sender.driverNo',
  sender_subcontractor: 'sender.subcontractor',
  sender_branch: 'sender.branch',
  sender_tour: 'sender.tour',
  sender_order_planning_system: 'sender.orderPlanningSystem',
  sender_user: 'sender.user',
  sender_external_no: 'sender.externalNo',
  recipient_deviceid: 'recipient.deviceId',
  recipient_vehicle_no: 'recipient.vehicleNo',
  recipient_driver_no: 'recipient.driverNo',
  last_reader: 'lastReader',
  mailing_list: 'mailingList',
};

/**
 * Used twice: for the column names and for the conversion to booleans. A flag added here gets
 * both.
 */
const statusFlags = ['read', 'received', 'deleted', 'transmitted'] as const;

export const messageFields: ColumnFields = {
  ...texts,
  priority: 'priority',
  date_time: 'dateTime',
  last_read_date_time: 'lastReadDateTime',
  status_date_time: 'currentStatus.dateTime',
};
// Adds entries such as `status_read_flag: 'currentStatus.read'`. This must run before
// `messageMappings` passes the table to `toRecord`.
for (const flag of statusFlags) messageFields[`status_${flag}_flag`] = `currentStatus.${flag}`;

const imageTypes: Record<string, string> = {
  'image/jpeg': 'IMAGE_JPEG',
  'image/bmp': 'IMAGE_BMP',
  'image/gif': 'IMAGE_GIF',
  'image/png': 'IMAGE_PNG',
  'image/tiff': 'IMAGE_TIFF',
};

/** A photo that the driver attached was stored as such: its content is a data URL. */
interface StoredPhoto {
  /**
   * Tells the two kinds of attachments apart: an element without content, or with an empty one, is
   * built as a `MessageAttachment` from its stored members.
   */
  content?: string;
  subject?: string;
  _datetime?: string;
}

function readPhoto({ content = '', subject, _datetime }: StoredPhoto): MessageAttachment {
  // Splits `data:image/png;base64,AAAA` into `image/png` and `AAAA`, skipping the parameters
  // before the first comma. If the text is no data URL, the type is empty and `data` is undefined.
  const [, mimeType = '', data] = /^data:([^;,]*)[^,]*,([\s\S]*)$/.exec(content) ?? [];
  // Any type outside the table, even an empty one, counts as a PDF.
  const contentType = imageTypes[mimeType] ?? 'PDF';
  return Object.assign(new MessageAttachment(), { datetime: _datetime, name: subject, data, contentType });
}

interface StoredOrigin {
  subcontractor?: string | object;
  user?: string | object;
}

/** An older form has the number and the name alone. */
const spellOut = ({ subcontractor, user, ...others }: StoredOrigin) => ({
  ...others,
  subcontractor: typeof subcontractor === 'string' ? { subcontractorNo: subcontractor } : subcontractor,
  user: typeof user === 'string' ? { userName: user } : user,
});

export const messageMappings: MappingTable = {
  message: {
    setValues: { id: 'root.dbId', ...toRecord(messageFields) },
    final: [
      fillTexts(texts),
      ({ currentStatus, sender, recipient }: Message, _context, row) => {
        for (const flag of statusFlags) currentStatus[flag] = Boolean(currentStatus[flag]);
        // Replaces the number that `setValues` took from the same column.
        sender.deviceId = readDeviceId(row.sender_deviceid);
        recipient.deviceId = readDeviceId(row.recipient_deviceid);
      },
      readJsonColumns({
        attachment_list: [
          'attachmentList',
          (stored: StoredPhoto[], factory) =>
            stored.map((element) =>
              element.content
                ? readPhoto(element)
                : createObjectFromPlainObject('MessageAttachment', factory, element),
            ),
        ],
        sender_com_obj: ['sender.comObj', asRecord('ComObject')],
        recipient_com_obj: ['recipient.comObj', asRecord('ComObject')],
        origin: [
          'origin',
          (stored, factory) => createObjectFromPlainObject('Registration', factory, spellOut(stored)),
        ],
        status_add_info: ['currentStatus.addInfo', asRecord('AddInfo')],
      }),
    ],
  },
};
