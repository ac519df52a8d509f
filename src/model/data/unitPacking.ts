/*
 * Holds the packing of a unit, whose clone names a deep copy as the rule for both accounts.
 */
import { copyOf, deepCopied } from './copy';
import type { PackingAccount } from './packing';

/** The packing of a unit. */
export class UnitPacking {
  name = '';
  no = '';
  destinationAccount: PackingAccount | null = null;
  sourceAccount: PackingAccount | null = null;

  clone(): this {
    return copyOf(this, { destinationAccount: deepCopied, sourceAccount: deepCopied });
  }
}
