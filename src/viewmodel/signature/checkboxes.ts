import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { Job } from '../../model/data/task/job';
import type { SignatureVm } from '../signatureVm';

type Checkbox =
  | 'receiptFlag'
  | 'signatureRefusedFlag'
  | 'noCustomerFlag'
  | 'depositFlag'
  | 'privateFlag'
  | 'deliverOriginalDocumentsFlag'
  | 'signOnPackingNoteFlag';

interface Effects {
  adds?: string;
  removes?: string[];
  switchesOff?: Checkbox[];
  /** "signature" clears the signature. "signer" also clears the name and the people who have signed before. */
  clears?: 'signature' | 'signer';
}

/** The flag for goods that may be left without a signature. Photos with this content type show where they were left. */
const DEPOSIT = 'DEPOSIT_PERMISSION';
const NOTE = 'SIGN_ON_SHIPPING_NOTE';
const REFUSED = 'SIGNATURE_REFUSED';
const PRIVATE = 'DELIVERY_TO_PRIVATE_ADDRESS';
const BUSINESS = 'DELIVERY_TO_BUSINESS_ADDRESS';
const DOCUMENTS = 'DELIVER_ORIGINAL_DOCUMENTS';
const PACKING = 'SIGN_ON_PACKING_NOTE';

/** The effects of a tap on a checkbox: on the other checkboxes, the flags of the consignments and the signature. */
const checkboxes: Record<Checkbox, { on: Effects; off: Effects; replacesSignature?: boolean }> = {
  receiptFlag: {
    on: {
      adds: NOTE,
      removes: [DEPOSIT],
      switchesOff: ['depositFlag', 'noCustomerFlag'],
      clears: 'signature',
    },
    off: { removes: [NOTE, DEPOSIT], switchesOff: ['depositFlag'], clears: 'signature' },
    replacesSignature: true,
  },
  signatureRefusedFlag: {
    on: {
      adds: REFUSED,
      removes: [DEPOSIT],
      switchesOff: ['depositFlag', 'noCustomerFlag'],
      clears: 'signature',
    },
    off: { removes: [REFUSED, DEPOSIT], switchesOff: ['depositFlag'] },
    replacesSignature: true,
  },
  noCustomerFlag: {
    on: {
      removes: [DEPOSIT, NOTE, REFUSED],
      switchesOff: ['depositFlag', 'receiptFlag', 'signatureRefusedFlag'],
      clears: 'signer',
    },
    off: {
      removes: [DEPOSIT, NOTE, REFUSED],
      switchesOff: ['depositFlag', 'receiptFlag', 'signatureRefusedFlag'],
    },
    replacesSignature: true,
  },
  depositFlag: {
    on: {
      adds: DEPOSIT,
      removes: [NOTE, REFUSED],
      switchesOff: ['receiptFlag', 'signatureRefusedFlag', 'noCustomerFlag'],
      clears: 'signer',
    },
    off: { removes: [REFUSED, NOTE, DEPOSIT], switchesOff: ['receiptFlag', 'signatureRefusedFlag'] },
    replacesSignature: true,
  },
  privateFlag: {
    on: { adds: PRIVATE, removes: [BUSINESS] },
    off: { adds: BUSINESS, removes: [PRIVATE] },
  },
  deliverOriginalDocumentsFlag: { on: { adds: DOCUMENTS }, off: { removes: [DOCUMENTS] } },
  signOnPackingNoteFlag: { on: { adds: PACKING }, off: { removes: [PACKING] } },
};

const toggle = (checkbox: Checkbox) =>
  function (this: SignatureVm, items: OneOrMore<Job>): void {
    this._toggle(checkbox, listOf(items));
  };

/** The checkboxes that replace a signature, or add information about the delivery. */
export const signatureCheckboxes = {
  checkReceiptFlag: toggle('receiptFlag'),
  checksignatureRefusedFlag: toggle('signatureRefusedFlag'),
  checkNoCustomerFlag: toggle('noCustomerFlag'),
  checkDepositFlag: toggle('depositFlag'),
  checkPrivateFlag: toggle('privateFlag'),
  checkDeliverOriginalDocumentsFlag: toggle('deliverOriginalDocumentsFlag'),
  checkSignOnPackingNoteFlag: toggle('signOnPackingNoteFlag'),

  _toggle(checkbox: Checkbox, jobs: readonly Job[]): void {
    const { on, off, replacesSignature } = checkboxes[checkbox];
    const isTicked = !this[checkbox]();
    if (!isTicked || checkbox !== 'depositFlag' || this._isDepositOffered()) {
      this[checkbox](isTicked);
      this._apply(isTicked ? on : off, jobs);
    }
    this.baseVm.groupage.changeDataByRule('jobStatus', jobs);
    if (!replacesSignature) return;
    this.checkDoSatisfaction(true);
    this.checkShowSignatureField();
  },

  _isDepositOffered(): boolean {
    const offered = this.showDepositCB();
    return offered === 'user' || (offered === 'host' && this.hostDepositFlag());
  },

  _apply({ adds, removes = [], switchesOff = [], clears }: Effects, jobs: readonly Job[]): void {
    for (const flag of removes) this.removeStatusFlag(jobs, flag, flag === DEPOSIT);
    if (adds) this.addStatusFlag(jobs, adds);
    for (const checkbox of switchesOff) this[checkbox](false);
    const { groupage } = this.baseVm;
    if (clears) groupage.resetSignature();
    if (clears !== 'signer') return;
    groupage.signerName('');
    groupage.signerList = [];
  },

  /** Whether one of the checkboxes replaces the signature. */
  checkSignatureCheckboxFlags(): boolean {
    const isDeposit = this.depositFlag() && this.showDepositCB() !== 'off';
    return isDeposit || this.receiptFlag() || this.noCustomerFlag();
  },

  /** Whether there are checkboxes to show. */
  checkShowSignatureCheckbox(): boolean {
    if (this.checkSignOnECMREqual('job')) return false;
    return (
      this.showSignOnShippingNoteCB() !== 'off' ||
      this.showDepositCB() !== 'off' ||
      this.showSignatureRefusedCB() ||
      this.showPrivatCB() ||
      this.deliverOriginalDocumentsHost() ||
      this.showNoCustomerCB()
    );
  },
} satisfies ThisType<SignatureVm>;
