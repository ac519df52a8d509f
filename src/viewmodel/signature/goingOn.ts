import type { MdStatus } from '../../masterData/mdStatus';

export type FlagCounter = ReturnType<MdStatus['getEmptyStatusFlagCounter']>;

/** "optional" and "none" do without it. */
type Mode = string | null | undefined;

/** What decides whether the driver may leave the signature screen. */
export interface SignatureFacts {
  /** What was typed on the screen is right. */
  isValid: boolean;
  /** The screen is to be left without a signature. */
  isSkipping?: boolean;
  signatureMode?: Mode;
  signerMode?: Mode;
  /** The boxes that replace a signature have to be looked at first. */
  usesFlags?: boolean;
  /** The signature is that of the packing note. */
  isPackingNote?: boolean;
  /** How much the consignments ask for a signature and for its name. */
  signature: FlagCounter;
  signer: FlagCounter;
  signatureLength: number;
  isFieldHidden: boolean;
  isRatingAsked: boolean;
  isRatingDone: boolean;
  /** All consignments are signed on their electronic consignment notes. */
  isOnECMR: boolean;
  boxes: Record<'receipt' | 'refused' | 'deposit' | 'noCustomer' | 'packingNote', boolean>;
}

/** A touch draws a little, too. */
const SHORTEST_SIGNATURE = 10;

const isWaived = (mode: Mode): boolean => mode === 'optional' || mode === 'none';

/** It is asked for, but need not be given. */
export const isOptional = ({ optional, call }: FlagCounter): boolean => optional + call > 0;
export const isDemanded = ({ mandatory, optional, call }: FlagCounter): boolean =>
  mandatory + optional + call > 0;

export function mayGoOn(facts: SignatureFacts): boolean {
  const { isValid, signatureMode, signerMode, signature, signer, boxes } = facts;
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
  const needsOnlyName = !isDemanded(signature) && isOptional(signer);
  const isLeftThere = boxes.deposit || boxes.noCustomer;
  if (facts.usesFlags && !boxes.refused && !isLeftThere) return (isValid && isAnswered) || needsOnlyName;
  if (facts.isPackingNote) return isValid && (isSigned || boxes.packingNote);
  return (
    isLeftThere ||
    (isValid && (boxes.receipt || boxes.refused || isAnswered)) ||
    needsOnlyName ||
    (isOptional(signature) && isOptional(signer) && facts.signatureLength === 0)
  );
}
