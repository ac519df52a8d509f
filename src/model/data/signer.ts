import type { LegitimationNo } from './legitimationNo';

/** A person who has signed, with the signature. */
export interface Signer {
  signerName: string;
  signerType: string;
  /** The signature as a picture. */
  signatureData: string;
  signerLegitimationNo?: LegitimationNo | null;
}
