/*
 * Holds a carrier ID with its quantity, as an entry of PackingAccountTransaction.packingList.
 */
import { copyOf } from './copy';

export class PackingType {
  id = '';
  numberOfPacking = 0;

  clone(): this {
    return copyOf(this);
  }
}
