/*
 * Carries the account, the direction and the carrier quantities of one booking. Its list names a
 * class for JSON and a rule for clone.
 */
import { JSONProperty } from '../../core/json';
import type { ValueOf } from '../utils/appConstants';
import { cloned, copyOf } from './copy';
import { PackingType } from './packingType';

export const TransactionType = { In: 'IN', Out: 'OUT' } as const;
export type TransactionType = ValueOf<typeof TransactionType>;

/** A booking of load carriers to or from an account. */
export class PackingAccountTransaction {
  accountNo = '';
  /**
   * Starts outside TransactionType, so a new booking has neither direction yet.
   */
  type: TransactionType | '' = '';
  @JSONProperty([PackingType]) packingList: PackingType[] = [];

  clone(): this {
    return copyOf(this, { packingList: cloned });
  }
}
