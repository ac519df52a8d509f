import { copyOf } from './copy';

/** A counted difference, with its reason. */
export class PackingDifference {
  numberOfDifferences = 0;
  reasonCode = '';
  reasonText = '';

  clone(): this {
    return copyOf(this);
  }
}
