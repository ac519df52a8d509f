/*
 * Holds a product with its destination and a list of relations, which clone handles by the rule
 * `copied`.
 */
import { copied, copyOf } from './copy';

export class ReceiverRouting {
  productId = '';
  productText = '';
  postcode = '';
  country = '';
  relationList: { recType: string; value: string }[] = [];

  clone(): this {
    return copyOf(this, { relationList: copied });
  }
}
