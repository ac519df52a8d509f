import { type MaybeSubscribable, unwrap } from 'knockout';
import type { CallParams } from '../../contracts/baseVm';
import type { SignatureVm } from '../signatureVm';
import { type FlagCounter, isOptional, isRequested, mayContinue } from './mayContinue';

/** A drawing of this length counts as the beginning of a signature. Only before that, the rating is shown first. */
const BEGUN_LENGTH = 10;

/** Whether the customer has to sign, and what is still missing. */
export const signatureField = {
  checkSignature: isRequested,
  checkSigner: isRequested,
  checkCoSignature: isRequested,

  _count(flag: string, level?: string | null): FlagCounter {
    return this.baseVm.groupage.countStatusFlag(flag, level || 'job');
  },

  /** Whether a second person has to sign, for example the co-driver. */
  checkCosigner(): boolean {
    this.coSignatureFlagCount = this._count('coSignature', this.useLevel());
    const hasOneSigner = this.baseVm.groupage.signerList.length === 1;
    return isRequested(this.coSignatureFlagCount) && hasOneSigner && !this.coDriverAdded;
  },

  /** Whether the name and the signature are both optional, and nothing was drawn. */
  checkSignerOptional(level?: string | null, coSigner?: boolean): boolean {
    const [signer, signature] = coSigner ? ['coSigner', 'coSignature'] : ['signer', 'signature'];
    return (
      isOptional(this._count(signer, level)) &&
      isOptional(this._count(signature, level)) &&
      this.baseVm.groupage.signatureLength() === 0
    );
  },

  checkSignatureField(level: string, ignoresShippingNote?: boolean): boolean {
    // Consignments with electronic consignment notes are not signed on this page.
    if (level === 'job' && this.checkSignOnECMREqual('job')) return false;
    if (!ignoresShippingNote) this.checkSignOnShippingNoteEqual(level);
    return isRequested(this._count('signature', level)) && !this.signatureRefusedFlag();
  },

  checkShowSignatureField(callParams?: CallParams): boolean {
    const { signatureByConfig } = callParams ?? this.baseVm.callParams;
    const ignoresShippingNote = this.ignoreSignOnShippingNote();
    const isAskedFor = this.checkSignatureField(this.useLevel(), ignoresShippingNote);
    const isShown =
      isAskedFor &&
      signatureByConfig !== 'none' &&
      !this._isRatingFirst() &&
      (ignoresShippingNote || !this.checkSignOnShippingNoteEqual('job'));
    this.showSignatureField(isShown);
    return isShown;
  },

  /** Whether the customer still has to rate the service before this signature. */
  _isRatingFirst(): boolean {
    return (
      this.satisfactionEnabled() &&
      this.checkCosigner() === this.satisfactionRatingCoSignature() &&
      this.baseVm.groupage.signatureLength() < BEGUN_LENGTH &&
      !this.satisfactionRatingDone()
    );
  },

  /**
   * Whether the driver may leave the screen.
   *
   * @param valid whether the typed values are correct
   * @param level the level whose requirements count; if missing, the consignments
   * @param skips whether no signature is needed
   */
  allowSignatureNext(
    valid?: MaybeSubscribable<boolean | null | undefined>,
    level?: string | null,
    isPackingNote?: boolean,
    signatureMode?: string | null,
    signerMode?: string | null,
    usesFlags?: boolean,
    coSignature?: boolean,
    skips?: boolean,
  ): boolean {
    const { enabled } = this.checkpointSettings.satisfactionRating ?? {};
    const isRatingAsked = this.checkDoSatisfaction(!!enabled && !enabled.includes('off'));
    const isFieldHidden = !this.checkShowSignatureField();
    return mayContinue({
      isValid: unwrap(valid) ?? true,
      isSkipping: skips,
      signatureMode,
      signerMode,
      usesFlags,
      isPackingNote,
      signature: this._count(coSignature ? 'coSignature' : 'signature', level),
      signer: this._count(coSignature ? 'coSigner' : 'signer', level),
      signatureLength: this.baseVm.groupage.signatureLength(),
      isFieldHidden,
      isRatingAsked,
      isRatingDone: this.satisfactionRatingDone(),
      isOnECMR: this.checkSignOnECMREqual('job'),
      checkboxes: {
        receipt: this.receiptFlag(),
        refused: this.signatureRefusedFlag(),
        deposit: this.depositFlag(),
        noCustomer: this.noCustomerFlag(),
        packingNote: this.signOnPackingNoteFlag(),
      },
    });
  },
} satisfies ThisType<SignatureVm>;
