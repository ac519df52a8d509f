import { hasEntries, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { LegitimationNo } from '../../data/legitimationNo';
import type { Signer } from '../../data/signer';
import { encodedData } from './images';

export const hostSignature = (dataUrl: string): HostRecord => ({
  Type: dataUrl.includes('image/jpeg') ? 'JPG' : 'PNG',
  Data: encodedData(dataUrl),
});

const hostLegitimationNo = (document?: LegitimationNo | null) =>
  document && { IdentificationNo: document.no, RecType: document.recType, ContentDescription: document.text };

/** A record that contains its signer, such as the result of a check or the details of a status. */
export interface Signed extends Partial<Signer> {
  signerAuthorizationCode?: string;
  coSignerList?: readonly Signer[] | null;
}

/** Returns null if nobody has signed. */
export function hostSigner(signed: Signed): HostRecord | null {
  const signer = {
    ...(signed.signerName && { Name: signed.signerName }),
    ...((signed.signerName || signed.signerType) && { Type: signed.signerType }),
    ...keep(isTruthy, {
      IdentificationNo: hostLegitimationNo(signed.signerLegitimationNo),
      AuthorizationCode: signed.signerAuthorizationCode,
      Signature: signed.signatureData && hostSignature(signed.signatureData),
    }),
  };
  return hasEntries(signer) ? signer : null;
}

/** Returns all co-signers that have a name. */
export const hostCoSigners = ({ coSignerList }: Signed): HostRecord[] =>
  (coSignerList ?? [])
    .filter(({ signerName }) => signerName)
    .map(({ signerName, signerType, signerLegitimationNo, signatureData }) => ({
      Name: signerName,
      Type: signerType,
      ...keep(isTruthy, {
        IdentificationNo: hostLegitimationNo(signerLegitimationNo),
        Signature: signatureData && hostSignature(signatureData),
      }),
    }));
