/*
 * Converts the people who signed, with their signatures and identity documents, into records for
 * the back-end. The main signer is read from members of the signed object itself, co-signers from
 * a list in it.
 */
import { hasEntries, isSet, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { LegitimationNo } from '../../data/legitimationNo';
import type { Signer } from '../../data/signer';
import { encodedData } from './images';

/**
 * Whatever is not marked as JPEG in the data URL is declared as PNG.
 */
export const hostSignature = (dataUrl: string): HostRecord => ({
  Type: dataUrl.includes('image/jpeg') ? 'JPG' : 'PNG',
  Data: encodedData(dataUrl),
});

const hostLegitimationNo = (document?: LegitimationNo | null) =>
  document && { IdentificationNo: document.no, RecType: document.recType, ContentDescription: document.text };

/** Check results and status details carry their signer among their own members. */
export interface Signed extends Partial<Signer> {
  signerAuthorizationCode?: string;
  coSignerList?: readonly Signer[] | null;
}

/** Gives nothing where nobody signed. */
export function hostSigner(signed: Signed): HostRecord | null {
  // Name and type are handled separately: a signer with a type but no name is still sent, as {
  // Type }. An authorization code or a signature alone is enough as well.
  const signer = {
    ...(signed.signerName && { Name: signed.signerName }),
    ...((signed.signerName || signed.signerType) && { Type: signed.signerType }),
    ...keep(isSet, {
      IdentificationNo: hostLegitimationNo(signed.signerLegitimationNo),
      AuthorizationCode: signed.signerAuthorizationCode,
      Signature: signed.signatureData && hostSignature(signed.signatureData),
    }),
  };
  // An empty record becomes null, so callers can test for a signer directly.
  return hasEntries(signer) ? signer : null;
}

/** Without a name a co-signer does not count. */
export const hostCoSigners = ({ coSignerList }: Signed): HostRecord[] =>
  (coSignerList ?? [])
    .filter(({ signerName }) => signerName)
    .map(({ signerName, signerType, signerLegitimationNo, signatureData }) => ({
      Name: signerName,
      Type: signerType,
      ...keep(isSet, {
        IdentificationNo: hostLegitimationNo(signerLegitimationNo),
        Signature: signatureData && hostSignature(signatureData),
      }),
    }));
