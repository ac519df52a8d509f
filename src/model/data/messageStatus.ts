/*
 * Keeps the independent flags of a message's progress with the time of their last change. The
 * nested addInfo needs its class for reading JSON and a rule of its own in clone.
 */
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { AddInfo } from './addInfo';
import { cloned, copyOf } from './copy';
import { TypedRecord } from './typedRecord';

export class MessageStatus extends TypedRecord {
  @JSONProperty(AddInfo) addInfo: AddInfo | null = null;
  read = false;
  received = false;
  /**
   * MessageSet.messageCountForThread leaves out messages with this flag.
   */
  deleted = false;
  transmitted = false;
  /** When the status changed last. */
  @defineProperty('DateTime') dateTime!: DateTime;

  clone(): this {
    return copyOf(this, { addInfo: cloned });
  }
}
