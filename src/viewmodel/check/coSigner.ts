import type { Signer as SignerRecord } from '../../model/data/signer';

/** Somebody who signs a check together with the driver. */
export class Signer implements SignerRecord {
  signerName = '';
  signatureData = '';
  signerType = 'EMPLOYEE';
}
