import { observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { Container, Inject } from '../core/dependencyInjection';
import { Reporting } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { MdStatus } from '../masterData/mdStatus';
import type { SatisfactionRating } from '../model/data/satisfactionRating';
import { answers, type Selection } from './signature/answers';
import { signatureCheckboxes } from './signature/checkboxes';
import { signatureField } from './signature/field';
import type { FlagCounter } from './signature/mayContinue';
import { type Question, questions, type RatingSettings } from './signature/questions';
import { requirements } from './signature/requirements';
import type { SignatureParent } from './signature/signatureParent';

const operations = { ...signatureCheckboxes, ...requirements, ...signatureField, ...questions, ...answers };
type Operations = typeof operations;

export interface SignatureVm extends Operations {}

/** The confirmation of a delivery: the customer signs, refuses or is absent, and may rate the service. */
export class SignatureVm {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdStatus) readonly mdStatus!: MdStatus;
  @Inject(() => Reporting) readonly reporting!: Reporting;

  /** Used by the buttons of pages. */
  readonly signatureAvailable = observable(false);
  readonly showSignatureField = observable(true);

  readonly receiptFlag = observable(false);
  readonly signatureRefusedFlag = observable(false);
  readonly noCustomerFlag = observable(false);
  readonly depositFlag = observable(false);
  readonly privateFlag = observable(false);
  readonly deliverOriginalDocumentsFlag = observable(false);
  readonly signOnPackingNoteFlag = observable(false);

  readonly depositAllowed = observable(false);
  /** Whether the back-end allows that goods are left without a signature. */
  readonly hostDepositFlag = observable(false);
  /** Whether the back-end requires that all consignments are signed for on their shipping notes. */
  readonly signOnShippingNoteHost = observable(false);
  readonly ignoreSignOnShippingNote = observable(false);

  /** Whether a checkbox is shown: "off" hides it, "user" and "host" mean that the driver or the back-end allows it. */
  readonly showSignOnShippingNoteCB = observable('user');
  readonly showDepositCB = observable('off');
  readonly showSignatureRefusedCB = observable(false);
  readonly showNoCustomerCB = observable(false);
  readonly showPrivatCB = observable(false);
  readonly showDeliverOriginalDocumentsHostCB = observable(false);
  readonly deliverOriginalDocumentsHost = observable(false);

  /** How many tasks required the document at the last check. */
  shippingNoteCount = 0;
  ecmrCount = 0;
  deliverOriginalDocumentsCount = 0;

  readonly satisfactionEnabled = observable(false);
  readonly showCoSignerSatisfactionRating = observable(false);
  readonly satisfactionList = observableArray<SatisfactionRating>();
  readonly satisfactionQuestionsList = observableArray<Question>();
  readonly satisfactionSkipped = observable(false);
  activeSatisfactionRating: Selection | null = null;
  currentSatisfactionRating: SatisfactionRating | null = null;
  /** Whether the rating comes before the signature of the co-signer, not before the first one. */
  readonly satisfactionRatingCoSignature = observable(false);
  readonly satisfactionRatingDone = observable(false);
  /** Whether the signature is for pallets in a storage room, not for a delivery. Then nothing is rated. */
  signaturePalletsStorageRoom = false;
  _missingPaths = new Set<string>();

  /** The settings for signatures at the checkpoint. A workflow sets them. */
  checkpointSettings: { satisfactionRating?: RatingSettings } = {};
  readonly autoMode = observable();
  /** The level of the tasks whose statuses define whether a signature is needed. */
  readonly useLevel = observable('job');
  coSignatureFlagCount: FlagCounter;
  coDriverAdded = false;

  constructor(readonly baseVm: SignatureParent) {
    Container.fillInjectionsOf(this);
    this.coSignatureFlagCount = this.mdStatus.getEmptyStatusFlagCounter();
  }

  destroy(): void {}
}

applyMixin(SignatureVm.prototype, operations);
