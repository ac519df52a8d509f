import { copyOf } from './copy';

/** A reason given with a status. */
export class ReasonCode {
  recType = '';
  code = '';
  remark = '';
  /** The back-end's description of the reason. */
  text?: string;

  clone(): this {
    return copyOf(this);
  }
}
