/** A kind of identification document. */
export interface LegitimationType {
  recType: string;
  id: string;
}

/** Who has signed in the module, and as what. */
export interface CollectedSigner {
  /** "signer", "coSigner" or "signerOfPacking". */
  addInfoType: string;
  signerName: string;
  /** "CUSTOMER" or "EMPLOYEE", usually. */
  signerType: string;
  /** The signature as a picture. */
  signatureData: string;
  signerAuthorizationCode: string;
  signerLegitimationId: string;
  /** Empty where none was given. */
  signerLegitimationType: Partial<LegitimationType>;
}
