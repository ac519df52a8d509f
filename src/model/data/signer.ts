import type { LegitimationNo } from './legitimationNo';

/** Who signed. */
export interface Signer {
  signerName: string;
  signerType: string;
  /** The signature as a picture. */
  signatureData: string;
  signerLegitimationNo?: LegitimationNo | null;
}
