import { LegitimationNo } from '../../model/data/legitimationNo';
import type { Signer } from '../../model/data/signer';
import type { GroupageVm } from '../groupageVm';

/** A kind of identification document. */
export interface LegitimationType {
  recType: string;
  id: string;
}

/** A person who has signed in the module, and their role. */
export interface CollectedSigner {
  /** "signer", "coSigner" or "signerOfPacking". */
  addInfoType: string;
  signerName: string;
  /** Usually "CUSTOMER" or "EMPLOYEE". */
  signerType: string;
  /** The signature as a picture. */
  signatureData: string;
  signerAuthorizationCode: string;
  signerLegitimationId: string;
  /** Empty if no document was chosen. */
  signerLegitimationType: Partial<LegitimationType>;
}

/** The details of a signer in a status. */
export type Signature = Partial<Signer> & { signerAuthorizationCode?: string };

export interface Signatures {
  signer: Signature;
  coSigners: Signature[];
  ofPacking?: CollectedSigner;
  hasData: boolean;
}

/** Returns the details of a signer, without empty fields. */
function toSignature(entry: CollectedSigner): Signature {
  const signature: Signature = {};
  for (const name of ['signatureData', 'signerName', 'signerType', 'signerAuthorizationCode'] as const)
    if (entry[name]) signature[name] = entry[name];
  const { signerLegitimationId: no, signerLegitimationType } = entry;
  const { recType = '', id = '' } = signerLegitimationType ?? {};
  if (no && (recType || id))
    signature.signerLegitimationNo = Object.assign(new LegitimationNo(), { no, recType, text: id });
  return signature;
}

/** Sorts the entries by role. If there are several signers, the last value of each field is used. */
export function collectSignatures(list: readonly CollectedSigner[]): Signatures {
  const found: Signatures = { signer: {}, coSigners: [], hasData: false };
  for (const entry of list) {
    const signature = toSignature(entry);
    if (entry.addInfoType === 'signer') Object.assign(found.signer, signature);
    else if (entry.addInfoType === 'signerOfPacking') found.ofPacking = entry;
    else if (entry.addInfoType === 'coSigner' && Object.keys(signature).length > 0)
      found.coSigners.push(signature);
    else continue;
    found.hasData = true;
  }
  return found;
}

/** The people who sign for the tasks of the module. */
export const signers = {
  /**
   * Adds the person in the form to the list of signers.
   *
   * @param addInfoType "signer", "coSigner" or "signerOfPacking"
   * @param onlyWithData ignores an empty form
   */
  addSigner(addInfoType = '', signerType = '', onlyWithData = false): true {
    const control = this.legitimationControlObject;
    const [id, type] =
      addInfoType === 'coSigner'
        ? [control.coSignerLegitimationId(), control.coSignerLegitimationType()]
        : [control.signerLegitimationId(), control.signerLegitimationType()];
    const entry: CollectedSigner = {
      addInfoType,
      signatureData: this.signatureLength() > 1 ? this.signature() : '',
      signerName: this._readSignerName(),
      signerAuthorizationCode: this.signerAuthorizationCode(),
      signerLegitimationId: id,
      signerLegitimationType: type ?? {},
      signerType: signerType.toUpperCase() || (addInfoType === 'coSigner' ? 'EMPLOYEE' : 'CUSTOMER'),
    };
    const { signatureData, signerName, signerAuthorizationCode } = entry;
    const hasData = !!(signatureData || signerName || signerAuthorizationCode || id || type);
    if (hasData || !onlyWithData) this.signerList.push(entry);
    return true;
  },

  /** Returns the name with the salutation. Also makes its first letter a capital in the form. */
  _readSignerName(): string {
    const typed = this.signerName();
    if (typed.length <= 1) return '';
    const name = typed.charAt(0).toUpperCase() + typed.slice(1);
    this.signerName(name);
    const salutation = this.signerSalutation();
    return salutation ? `${this.baseVm.i18nTranslate(salutation)} ${name}` : name;
  },

  resetSignature(): void {
    this.signature('');
    this.signatureLength(0);
    this.signerAuthorizationCode('');
  },
} satisfies ThisType<GroupageVm>;
