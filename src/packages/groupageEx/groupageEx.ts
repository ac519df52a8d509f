import { observable, observableArray } from 'knockout';
import type { BaseVm } from '../../viewmodel/baseVm';
import { additionalTexts, type TextInfo } from './additionalTexts';
import { appearance } from './appearance';
import { appointments } from './appointments';
import { captureChecks } from './captureChecks';
import { checkpoints } from './checkpoints';
import { counts } from './counts';
import { editStates, type Modifiers } from './editStates';
import { flags } from './flags';
import { labels } from './labels';
import { matchGroups } from './matchGroups';
import { notes } from './notes';
import { orderStates } from './orderStates';
import { partners } from './partners';
import { payments } from './payments';
import { processIds } from './processIds';

const operations = {
  ...additionalTexts,
  ...appearance,
  ...appointments,
  ...captureChecks,
  ...checkpoints,
  ...counts,
  ...editStates,
  ...flags,
  ...labels,
  ...matchGroups,
  ...notes,
  ...orderStates,
  ...partners,
  ...payments,
  ...processIds,
};

const makeState = () => ({
  isGroupageExt: true,
  /** Whether the workflow continues by itself. */
  autoMode: observable(false),
  editStateModifiers: {} as Modifiers,

  hasImportantNotes: observable(false),
  hasNotes: observable(false),
  hasLoadingAids: observable(false),
  hasDangerousGoods: observable(false),
  hasDeliveryToPointOfUse: observable(false),
  hasDeliveryOriginalDocuments: observable(false),
  hasDepositPermission: observable(false),
  hasCashOnDelivery: observable(false),
  hasAppointment: observable(false),
  hasAdvice: observable(false),
  /**
   * Whether each of these flags was found. The members have the names of the flags that `findFlag` looks for. They
   * exist from the start, because pages may bind them before a flag is found.
   */
  LIFT_REQUIRED: observable(false),
  DELIVERY_TO_POINT_OF_USE: observable(false),
  DELIVER_ORIGINAL_DOCUMENTS: observable(false),
  DEPOSIT_PERMISSION: observable(false),
  /** Links from additional texts, as HTML. */
  additionalLinks: observableArray<string>(),
  /** The key of the text to show. */
  notes: observable(''),
  filteredAdditionalTextInfo: observableArray<TextInfo>(),
  additionalTextInfo: observableArray<TextInfo>(),

  /** The number of packages, by status value. */
  statusCount: {} as Record<string, { count: number; text?: string }>,
  /** The sums of payments, by currency. */
  paymentCount: {} as Record<string, unknown>,
  lastSigner: [] as string[],
  lastEmails: [] as string[],
  /** Totals of dangerous goods. */
  categories: observable<object>({}),
  unTotals: observable<object>({}),
});

type Operations = typeof operations;
type State = ReturnType<typeof makeState>;

/** The view model of a module that works on tours. */
export interface GroupageModule extends BaseVm, Operations, State {}

/**
 * The members that every module for tours adds to its view model: how lists show stops, consignments and packages, and
 * what is still to be done. Pages and settings of all apps of the family use these names.
 */
export const groupageEx = (): Operations & State => ({
  ...operations,
  ...makeState(),
});
