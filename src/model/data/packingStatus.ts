/*
 * Pairs a count of carriers with the status they are in and its time. Packing keeps these records
 * in its statusList.
 */
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { copyOf } from './copy';
import { TypedRecord } from './typedRecord';

/** How many carriers are in one status. */
export class PackingStatus extends TypedRecord {
  countOfStatus = 0;
  @defineProperty('DateTime') datetime!: DateTime;
  statusCode = '';
  statusText = '';

  clone(): this {
    return copyOf(this);
  }
}
