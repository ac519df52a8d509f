import type { MdStatus } from '../../masterData/mdStatus';

export type FlagCounter = ReturnType<MdStatus['getEmptyStatusFlagCounter']>;

/** Whether a signature or a name is needed. It is not needed if the value is "optional" or "none". */
type Mode = string | null | undefined;

/** The facts that decide whether the driver may leave the signature screen. */
export interface SignatureFacts {
  /** Whether the values that were typed on the screen are correct. */
  isValid: boolean;
  /** Whether the screen can be left without a signature. */
  isSkipping?: boolean;
  signatureMode?: Mode;
  signerMode?: Mode;
  /**
   * Whether the checkboxes `receipt` and `packingNote` only have an effect if `refused`, `deposit` or `noCustomer` is
   * also ticked.
   */
  usesFlags?: boolean;
  /** Whether the signature is for the packing note. */
  isPackingNote?: boolean;
  /**
   * How many consignments require a signature, or allow one. `signer` contains these numbers for the name of the
   * signer.
   */
  signature: FlagCounter;
  signer: FlagCounter;
  signatureLength: number;
  isFieldHidden: boolean;
  isRatingAsked: boolean;
  isRatingDone: boolean;
  /** Whether all consignments are signed for on electronic consignment notes. */
  isOnECMR: boolean;
  checkboxes: Record<'receipt' | 'refused' | 'deposit' | 'noCustomer' | 'packingNote', boolean>;
}

/** A signature has to be longer than this, because a mere touch also draws something. */
const SHORTEST_SIGNATURE = 10;

const isWaived = (mode: Mode): boolean => mode === 'optional' || mode === 'none';

/** Whether a signature or a name is requested, but not mandatory for every consignment. */
export const isOptional = ({ optional, call }: FlagCounter): boolean => optional + call > 0;
export const isRequested = ({ mandatory, optional, call }: FlagCounter): boolean =>
  mandatory + optional + call > 0;

export function mayContinue(facts: SignatureFacts): boolean {
  const { isValid, signatureMode, signerMode, signature, signer, checkboxes } = facts;
  const isSigned = facts.signatureLength > SHORTEST_SIGNATURE;
  if (
    (signerMode || signatureMode) &&
    (isValid || isWaived(signerMode)) &&
    (isSigned || isWaived(signatureMode))
  )
    return true;
  if (facts.isSkipping && isValid) return true;

  const isAnswered =
    isSigned ||
    (facts.isFieldHidden && !facts.isRatingAsked) ||
    (facts.isRatingAsked && facts.isRatingDone && facts.isOnECMR) ||
    isOptional(signature);
  const needsOnlyName = !isRequested(signature) && isOptional(signer);
  const isLeftThere = checkboxes.deposit || checkboxes.noCustomer;
  if (facts.usesFlags && !checkboxes.refused && !isLeftThere) return (isValid && isAnswered) || needsOnlyName;
  if (facts.isPackingNote) return isValid && (isSigned || checkboxes.packingNote);
  return (
    isLeftThere ||
    (isValid && (checkboxes.receipt || checkboxes.refused || isAnswered)) ||
    needsOnlyName ||
    (isOptional(signature) && isOptional(signer) && facts.signatureLength === 0)
  );
}
