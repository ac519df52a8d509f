import { observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { CodeBinder } from '../core/codeBinder';
import { Container, Inject } from '../core/dependencyInjection';
import { Reporting } from '../device/reporting';
import { MdPacking, type PackingEntry as PackingKind } from '../masterData/mdPacking';
import { MdSettings } from '../masterData/mdSettings';
import type { Address } from '../model/data/address';
import { EditPackingMeta } from '../model/data/editPacking';
import { Model } from '../model/model';
import { differences } from './packing/differences';
import { limits } from './packing/limits';
import { names } from './packing/names';
import { entries } from './packing/packingEntries';
import type { PackingParent } from './packing/packingParent';
import { rows } from './packing/packingRows';
import { saving } from './packing/packingSaving';
import { type CheckpointSettings, settings } from './packing/packingSettings';
import { presets } from './packing/presets';
import type { PackingEntry } from './packing/row';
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
 * The exchange of pallets, boxes and other load carriers: the planned and the counted numbers, and the reasons for
 * missing ones. Pages and settings use its members by name. Each file in `packing/` adds the members for one concern.
 */
export class PackingVm {
  @Inject(() => MdPacking) readonly mdPacking!: MdPacking;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => CodeBinder) readonly codeBinder!: CodeBinder;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Model) readonly model!: Model;

  /** The entries that the page shows. */
  readonly packingData = observableArray<PackingEntry>();
  readonly activePackingData = observable<PackingEntry | undefined>();
  readonly singlePacking = observable();
  readonly autoMode = observable();
  readonly differenceReasonCodes = observable<string[] | undefined>();
  readonly statusList = observable<string[] | undefined>();
  /** The kinds of packing that were available for the last filled entry. */
  mdPackingList: PackingKind[] = [];
  /** The kinds of packing that the driver can add. */
  readonly mdPackingListForView = observableArray<PackingKind>();
  /** Ids of all kinds of packing that were considered for entries so far, even if they were not shown. */
  packingIds: string[] = [];

  readonly packingAccountTransaction = observable<EditedTransaction>({});
  readonly packingAddress = observable<Address | undefined>();
  readonly packingRemark = observable('');
  /** Ids of the stops to which the address, the remark and the booking belong. */
  _exchangeAt: string[] = [];
  readonly cumulativePacking = Object.assign(observableArray<CumulativeRow>(), {
    meta: new EditPackingMeta(),
  });
  /** Index of the entry that `checkGetPresetData` has filled last. */
  activeIndex = 0;
  /** The entry that sums up the exchange of the whole tour. */
  primaryProcess?: PackingEntry;
  /** The total counts by the kind of packing. */
  readonly packingCount = observable<Record<string, PackingTotal>>({});
  /** The numbers of differences by the text of their reason. */
  packingDiffCount: Record<string, { numberOfDifferences: number }> = {};

  checkpointSettings: CheckpointSettings = {};
  noPackingDiff?: boolean;
  noPackingDiffActivatedPalletsStorageRoom?: boolean;
  /** Whether the driver enters the accepted amounts instead of the delivered ones. */
  readonly useAcceptedDeliver = observable<boolean | undefined>(false);
  /**
   * The limit for counts: with "deliver", no more can be returned than delivered; with "return", the other way round.
   */
  readonly limitInputValue = observable<string | boolean | undefined>('');

  /** Whether the load carriers are taken to a storage room. */
  readonly viewPalletsStorageActivated = observable(false);
  readonly viewPalletReceiptActivated = observable(false);
  readonly prepairResult = {};
  /** Whether the saved counts differ from those that were saved before. */
  readonly packingReedited = observable(false);

  constructor(readonly baseVm: PackingParent) {
    Container.fillInjectionsOf(this);
  }

  destroy(): void {}
}

applyMixin(PackingVm.prototype, operations);
