import { copyOf } from './copy';

/** A reason given with a status. */
export class ReasonCode {
  recType = '';
  code = '';
  remark = '';
  /** As the back-end describes it. */
  text?: string;

  clone(): this {
    return copyOf(this);
  }
}
