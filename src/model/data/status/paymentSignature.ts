import { copyOf } from '../copy';

/** The signature of a person who paid on the spot. */
export class PaymentSignature {
  signerName = '';
  signerType = 'EMPLOYEE';
  /** The picture of the signature, as text. */
  signatureData = '';

  clone(): this {
    return copyOf(this);
  }
}
