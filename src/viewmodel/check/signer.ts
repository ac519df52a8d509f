import type { Signer as SignerRecord } from '../../model/data/signer';

/** Who signs a check beside the driver. */
export class Signer implements SignerRecord {
  signerName = '';
  signatureData = '';
  signerType = 'EMPLOYEE';
}
