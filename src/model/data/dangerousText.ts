/*
 * Defines a coded text, cloned without rules as its members are primitive.
 */
import { copyOf } from './copy';

export class DangerousText {
  code = '';
  text = '';
  sequenceNo = 0;

  clone(): this {
    return copyOf(this);
  }
}
