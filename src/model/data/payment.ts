/*
 * Describes one payment with its amount, currency, method, numbers and dates.
 */
import { type DateTime, moment } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { copied, copyOf } from './copy';
import { TypedRecord } from './typedRecord';

export class Payment extends TypedRecord {
  recType = '';
  value = 0;
  currency = '';
  method = '';
  /**
   * Plain texts, so clone uses the rule `copied`, where lists of records such as
   * Packing.statusList use `cloned`.
   */
  allowedMethods: string[] = [];
  receiptNo = '';
  invoiceNo = '';
  /** Invalid until it is set. */
  @JSONProperty('DateTime') invoiceDate = moment.invalid();
  /** When the amount was paid. */
  @defineProperty('DateTime') datetime!: DateTime;

  clone(): this {
    return copyOf(this, { allowedMethods: copied });
  }
}
