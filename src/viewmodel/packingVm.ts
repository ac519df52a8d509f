import { observable, observableArray } from 'knockout';
import { CodeBinder } from '../core/codeBinder';
import { Container, Inject } from '../core/dependencyInjection';
import { joinMembers } from '../core/joinMembers';
import { Reporting } from '../device/reporting';
import { MdPacking, type PackingEntry as PackingKind } from '../masterData/mdPacking';
import { MdSettings } from '../masterData/mdSettings';
import type { Address } from '../model/data/address';
import { EditPackingMeta } from '../model/data/editPacking';
import { Model } from '../model/model';
import { differences } from './packing/differences';
import { entries } from './packing/entries';
import { limits } from './packing/limits';
import { names } from './packing/names';
import type { PackingParent } from './packing/parent';
import { presets } from './packing/presets';
import type { PackingEntry } from './packing/row';
import { rows } from './packing/rows';
import { saving } from './packing/saving';
import { type CheckpointSettings, settings } from './packing/settings';
import { steps } from './packing/steps';
import { type CumulativeRow, type EditedTransaction, type PackingTotal, totals } from './packing/totals';

const operations = {
  ...differences,
  ...entries,
  ...limits,
  ...names,
  ...presets,
  ...rows,
  ...saving,
  ...settings,
  ...steps,
  ...totals,
};
type Operations = typeof operations;

export interface PackingVm extends Operations {}

/**
 * The exchange of pallets, boxes and other load carriers: what was planned, what the driver counts, and why some are
 * missing. Pages and settings name its members. Each file in `packing/` holds one concern.
 */
export class PackingVm {
  @Inject(() => MdPacking) readonly mdPacking!: MdPacking;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => CodeBinder) readonly codeBinder!: CodeBinder;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Model) readonly model!: Model;

  /** What the screen shows. */
  readonly packingData = observableArray<PackingEntry>();
  readonly activePackingData = observable<PackingEntry | undefined>();
  readonly singlePacking = observable();
  readonly autoMode = observable();
  readonly differenceReasonCodes = observable<string[] | undefined>();
  readonly statusList = observable<string[] | undefined>();
  /** The kinds of packing that the last entry could have. */
  mdPackingList: PackingKind[] = [];
  /** Those that the driver can add. */
  readonly mdPackingListForView = observableArray<PackingKind>();
  /** All that were shown so far. */
  packingIds: string[] = [];

  readonly packingAccountTransaction = observable<EditedTransaction>({});
  readonly packingAddress = observable<Address | undefined>();
  readonly packingRemark = observable('');
  /** The stops to which they belong. */
  _exchangeAt: string[] = [];
  readonly cumulativePacking = Object.assign(observableArray<CumulativeRow>(), {
    meta: new EditPackingMeta(),
  });
  /** The entry that was filled in last from other stops. */
  activeIndex = 0;
  /** Gathers the exchange of the tour. */
  primaryProcess?: PackingEntry;
  /** By kind. */
  readonly packingCount = observable<Record<string, PackingTotal>>({});
  /** By the text of the reason. */
  packingDiffCount: Record<string, { numberOfDifferences: number }> = {};

  checkpointSettings: CheckpointSettings = {};
  noPackingDiff?: boolean;
  noPackingDiffActivatedPalletsStorageRoom?: boolean;
  /** What the receiver accepted is entered too. */
  readonly useAcceptedDeliver = observable<boolean | undefined>(false);
  /** "deliver": no more come back than were given; "return": the other way round. */
  readonly limitInputValue = observable<string | boolean | undefined>('');

  /** Carriers go to a storage room. */
  readonly viewPalletsStorageActivated = observable(false);
  readonly viewPalletReceiptActivated = observable(false);
  readonly prepairResult = {};
  /** Something else was saved than before. */
  readonly packingReedited = observable(false);

  constructor(readonly baseVm: PackingParent) {
    Container.fillInjectionsOf(this);
  }

  destroy(): void {}
}

joinMembers(PackingVm.prototype, operations);
