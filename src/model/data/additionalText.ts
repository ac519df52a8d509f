import { copied, copyOf } from './copy';

/** A note of the back-end for the driver, with up to three alarms. */
export class AdditionalText {
  text = '';
  /** The back-end's number for this kind of text, such as "SI3". Several texts may have the same number. */
  no = '';
  recType = '';
  additionalCode = '';
  priority = 0;
  viewType = '';
  /** Kinds of alarm, such as "AT_DATETIME" and "BEFORE_PROCESSING". */
  alert = '';
  alert2 = '';
  alert3 = '';
  alertSound = 0;
  alertSound2 = 0;
  alertSound3 = 0;
  /** In ISO 8601. */
  alertDateTime = '';
  alertDateTime2 = '';
  alertDateTime3 = '';
  alertOffset = '';
  alertOffset2 = '';
  alertOffset3 = '';
  /** Which alarms are due ("SHOW_FOR_ALERT_1") and which were shown ("ALERT_1_SHOWN"). */
  flagList: string[] = [];
  /** The stop or consignment that the text is about. Missing until an alarm of the text is planned. */
  parent?: unknown;

  constructor() {
    // Not enumerable, because the task refers back to this text: stored JSON and comparisons must not follow it.
    Object.defineProperty(this, 'parent', { value: undefined, writable: true });
  }

  hasFlag(flag: string): boolean {
    return this.flagList.includes(flag);
  }

  hasAlert(kind: string): boolean {
    return [this.alert, this.alert2, this.alert3].includes(kind);
  }

  clone(): this {
    const copy = copyOf(this, { flagList: copied });
    copy.parent = this.parent;
    return copy;
  }
}
