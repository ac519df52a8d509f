import { observable } from 'knockout';
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import type { ValueOf } from '../utils/appConstants';
import { ComObject } from './comObject';
import { cloned, copyOf } from './copy';
import { MessageAttachment } from './messageAttachment';
import { MessageStatus } from './messageStatus';
import { observedChange } from './observed';
import { Registration } from './registrationRecord';
import { TypedRecord } from './typedRecord';

export const MessagePriority = { Normal: 'NORMAL', Important: 'IMPORTANT', Emergency: 'EMERGENCY' } as const;
export type MessagePriority = ValueOf<typeof MessagePriority>;

export class MessageRecipient {
  @JSONProperty(ComObject) comObj = new ComObject();
  deviceId = '';
  vehicleNo = '';
  driverNo = '';

  clone(): this {
    return copyOf(this, { comObj: cloned });
  }
}

export class MessageSender extends MessageRecipient {
  subcontractor = '';
  branch = '';
  tour = '';
  orderPlanningSystem = '';
  user = '';
  externalNo = '';
}

const makeOrigin = () => new Registration();

/** A text message between the device and the dispatchers. */
export class Message extends TypedRecord {
  static readonly PRIORITY_NORMAL = MessagePriority.Normal;
  static readonly PRIORITY_IMPORTANT = MessagePriority.Important;
  static readonly PRIORITY_EMERGENCY = MessagePriority.Emergency;

  /** Row of the database; 0: not stored. */
  dbId = 0;
  messageId = '';
  inReplyToId = '';
  messageThreadId = '';
  priority: MessagePriority = MessagePriority.Normal;
  @JSONProperty(MessageSender) sender = new MessageSender();
  /**
   * The sender's registration, or a function that makes this registration when it is first read. The registration is
   * larger than the message itself, and seldom read.
   */
  private _origin: Registration | (() => Registration) = makeOrigin;
  @JSONProperty(MessageRecipient) recipient = new MessageRecipient();
  subject = '';
  msgText = '';
  mailingList = '';
  @JSONProperty([MessageAttachment]) attachmentList: MessageAttachment[] = [];
  /** The back-end's number of the message. */
  entryNo = '';
  @defineProperty('DateTime') dateTime!: DateTime;
  @defineProperty('DateTime') lastReadDateTime!: DateTime;
  /** Whether there is a change that the back-end does not know yet. */
  changed = false;
  @observedChange lastReader = '';
  @JSONProperty(MessageStatus) @observedChange currentStatus = new MessageStatus();

  /** The registration of the sender when the message was sent. */
  @JSONProperty(Registration)
  get origin(): Registration {
    if (typeof this._origin === 'function') this._origin = this._origin();
    return this._origin;
  }

  set origin(origin: Registration | (() => Registration)) {
    this._origin = origin;
  }

  clone(): this {
    return copyOf(this, {
      sender: cloned,
      origin: cloned,
      recipient: cloned,
      attachmentList: cloned,
      currentStatus: cloned,
    });
  }
}

/** Whether the message was sent by this device, or by the addressee, vehicle or driver that is registered on it. */
export const isWrittenBy = (
  { sender }: Message,
  {
    comObj,
    vehicleNo,
    driverNo,
    deviceId,
  }: Pick<MessageSender, 'comObj' | 'vehicleNo' | 'driverNo' | 'deviceId'>,
): boolean =>
  (comObj.valid && comObj.isEqual(sender.comObj)) ||
  (!!vehicleNo && vehicleNo === sender.vehicleNo) ||
  (!!driverNo && driverNo === sender.driverNo) ||
  (!!deviceId && deviceId === sender.deviceId);

/** Display state of a message. */
export class MessageMeta {
  active = observable(false);
}
