import { copyOf } from './copy';

/** An identification document of a signer. */
export class LegitimationNo {
  no = '';
  recType = '';
  text = '';

  clone(): this {
    return copyOf(this);
  }
}
