/*
 * Turns a message row into a record with its parts. The message's own columns are read into the
 * message, and those in `partFields` straight into its sender, recipient and status, which
 * therefore have to exist before the mapping runs. Flags and device numbers are corrected next,
 * and the JSON columns are parsed at the end. The origin differs: it is handed over as a function
 * that parses its text when called.
 */
import type { ObjectFactory } from '../../../core/objectFactory';
import type { MappingTable } from '../../../core/objectMapper';
import { readSafely } from '../../../core/readSafely';
import type { Message } from '../../data/message';
import { MessageAttachment } from '../../data/messageAttachment';
import { Registration } from '../../data/registrationRecord';
import { type ColumnFields, readColumns, readColumnsStep } from '../columnFields';
import { readDeviceId } from './registrationColumns';
import { asRecord, createObjectFromPlainObject, readJsonColumns } from './storedJson';

const ownFields: ColumnFields = {
  message_no: 'messageId',
  in_reply_to_no: 'inReplyToId',
  message_thread_no: 'messageThreadId',
  subject: 'subject',
  msg_text: 'msgText',
  entry_no: 'entryNo',
  last_reader: 'lastReader',
  mailing_list: 'mailingList',
  priority: 'priority',
  date_time: 'dateTime',
  last_read_date_time: 'lastReadDateTime',
};

/**
 * Each flag gives a column name, such as `status_read_flag`, and a field of `currentStatus` that
 * is later made a boolean.
 */
const statusFlags = ['read', 'received', 'deleted', 'transmitted'] as const;

/** The columns of the records that are part of a message. */
const partFields = {
  sender: {
    sender_deviceid: 'deviceId',
    sender_vehicle_no: 'vehicleNo',
    sender_driver_no: 'driverNo',
    sender_subcontractor: 'subcontractor',
    sender_branch: 'branch',
    sender_tour: 'tour',
    sender_order_planning_system: 'orderPlanningSystem',
    sender_user: 'user',
    sender_external_no: 'externalNo',
  },
  recipient: {
    recipient_deviceid: 'deviceId',
    recipient_vehicle_no: 'vehicleNo',
    recipient_driver_no: 'driverNo',
  },
  currentStatus: { status_date_time: 'dateTime' } as ColumnFields,
} satisfies Partial<Record<keyof Message, ColumnFields>>;
// Must run before the loop below copies the parts into `messageFields`, or the flags would be
// missing there.
for (const flag of statusFlags) partFields.currentStatus[`status_${flag}_flag`] = flag;

/**
 * A copy, because the loop adds the columns of the parts, while `ownFields` must keep to those
 * that `readColumnsStep` writes into the message itself.
 */
export const messageFields: ColumnFields = { ...ownFields };
// Joins part and field to a path: `sender_tour` becomes `sender.tour`, and `status_read_flag`
// becomes `currentStatus.read`.
for (const [part, fields] of Object.entries<ColumnFields>(partFields))
  for (const [column, field] of Object.entries(fields)) messageFields[column] = `${part}.${field}`;

const imageTypes: Record<string, string> = {
  'image/jpeg': 'IMAGE_JPEG',
  'image/bmp': 'IMAGE_BMP',
  'image/gif': 'IMAGE_GIF',
  'image/png': 'IMAGE_PNG',
  'image/tiff': 'IMAGE_TIFF',
};

/** A photo that the driver has attached. It is stored as an image, whose content is a data URL. */
interface StoredPhoto {
  /**
   * Decides how an attachment is read: with content it goes through `readPhoto`, otherwise it is
   * built from its stored members.
   */
  content?: string;
  subject?: string;
  _datetime?: string;
}

function readPhoto({ content = '', subject, _datetime }: StoredPhoto): MessageAttachment {
  // For `data:image/jpeg;base64,AAAA`, the type is `image/jpeg` and the data `AAAA`; the
  // parameters in between are dropped. Text of another form has no match, which leaves the type
  // empty and `data` undefined.
  const [, mimeType = '', data] = /^data:([^;,]*)[^,]*,([\s\S]*)$/.exec(content) ?? [];
  // Types that the table lacks, including the empty one, are taken as PDF.
  const contentType = imageTypes[mimeType] ?? 'PDF';
  return Object.assign(new MessageAttachment(), { datetime: _datetime, name: subject, data, contentType });
}

/**
 * A text marks the earlier form: `user: 'kim'` becomes `{ userName: 'kim' }`. Objects pass
 * unchanged, and a missing member stays undefined.
 */
interface StoredOrigin {
  subcontractor?: string | object;
  user?: string | object;
}

/**
 * Converts a registration that an earlier version has stored. There, the subcontractor is only a number, and the user
 * only a name.
 */
const modernizeOrigin = ({ subcontractor, user, ...others }: StoredOrigin) => ({
  ...others,
  subcontractor: typeof subcontractor === 'string' ? { subcontractorNo: subcontractor } : subcontractor,
  user: typeof user === 'string' ? { userName: user } : user,
});

/** Reads the registration of the sender. It is empty if the text cannot be read. */
const readOrigin = (text: string, factory: ObjectFactory): Registration =>
  (readSafely(() =>
    createObjectFromPlainObject('Registration', factory, modernizeOrigin(JSON.parse(text))),
  ) as Registration | undefined) ?? new Registration();

export const messageMappings: MappingTable = {
  message: {
    final: [
      readColumnsStep({ ...ownFields, id: 'dbId' }),
      ({ currentStatus, sender, recipient }: Message, _context, row) => {
        readColumns(row, partFields.currentStatus, currentStatus);
        readColumns(row, partFields.sender, sender);
        readColumns(row, partFields.recipient, recipient);
        // Must follow `readColumns`, which fills these fields from the row: 0, null and undefined
        // become false.
        for (const flag of statusFlags) currentStatus[flag] = Boolean(currentStatus[flag]);
        // Replaces the number just read by its text: 4711 becomes `'4711'`, and 0 or null becomes
        // an empty text.
        sender.deviceId = readDeviceId(row.sender_deviceid);
        recipient.deviceId = readDeviceId(row.recipient_deviceid);
      },
      (message: Message, _context, { origin }, factory) => {
        // The function holds on to the text and the factory until it is called. An error in the
        // text thus shows up only then, as an empty registration. A row without an origin leaves
        // the member as it was.
        if (origin) message.origin = () => readOrigin(origin, factory);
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
        status_add_info: ['currentStatus.addInfo', asRecord('AddInfo')],
      }),
    ],
  },
};
