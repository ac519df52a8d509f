import { type ObservableArray, observable } from 'knockout';
import { intersectObj } from '../../core/intersectObj';
import { listOf } from '../../core/oneOrMore';
import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';
import type { Count, PackingColumn, PackingRow } from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import { Packing } from '../../model/data/packing';
import type { PositionInfo } from '../../model/data/positionInfo';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { PackingVm } from '../packingVm';
import { makeNewRow } from './newRow';
import { findKindsOf, withoutZeros } from './partners';
import { editableReasons, newColumnState, type PackingEntry } from './row';

const counts = ['targetDeliver', 'targetReturn', 'deliver', 'return'] as const;
const summed = [...counts, 'deliverWithGoods', 'returnWithGoods'] as const;

/** Determines which data of the target and of the current status the rows contain. */
interface RowSources {
  takesDeliver: boolean;
  takesReturn: boolean;
  empties: boolean;
  /**
   * Whether the entered packing comes from `transferProps`, which a task keeps when it gets another status. The
   * returned counts of this packing are left empty.
   */
  isTransferred: boolean;
}

/** Options for filling an entry with the packing of its tasks. */
export interface ItemPacking {
  /** Whether the planned counts are used. */
  takesDeliver?: boolean;
  takesReturn?: boolean;
  /** Whether the rows come from the line items of the consignment. */
  fromPositions?: boolean;
  exchangeOnly?: boolean;
  /** Whether the rows are also stored in `presetPacking`. */
  preset?: boolean;
  returnsPacking?: boolean;
  empties?: boolean;
  skipItemData?: boolean;
  /** Whether the packing in `transferProps` is used instead of the entered packing of the status. */
  useTransferred?: boolean;
}

/** The rows that the driver fills in, and the kinds of packing that can be added. */
export const rows = {
  /** Fills entries with the packing of their tasks. */
  getPackingFromItem(
    list: PackingEntry | readonly PackingEntry[],
    takesDeliver = false,
    takesReturn = false,
    fromPositions = false,
    exchangeOnly = false,
    preset = false,
    returnsPacking = false,
    empties = false,
    skipItemData = false,
    useTransferred = false,
  ): boolean {
    const options = {
      takesDeliver,
      takesReturn,
      fromPositions,
      exchangeOnly,
      preset,
      returnsPacking,
      empties,
      skipItemData,
      useTransferred,
    };
    for (const entry of listOf(list)) this._fillFromItem(entry, options);
    return true;
  },

  _fillFromItem(entry: PackingEntry, wanted: ItemPacking): void {
    const { takesDeliver = false, takesReturn = false, empties = false } = wanted;
    const { fromPositions, exchangeOnly, preset, returnsPacking, skipItemData, useTransferred } = wanted;
    const [item] = entry.collection() as [ParentTask, ...ParentTask[]];
    const { currentStatus } = item;
    const transferred = useTransferred
      ? (currentStatus.transferProps.packing as Packing[] | undefined)
      : undefined;
    this.mdPackingList = this.getPackingFromMasterDataAndConfig();
    const offered = this._getPackingOfPartners(item).filter(
      ({ flags }) => !exchangeOnly || flags?.exchange === true,
    );
    const met = new Set<string>();
    if (!this.checkpointSettings.useOnlyPackingMasterData) {
      let sources: [Packing[], Packing[]] = [[], []];
      if (fromPositions)
        sources = [
          this.getPackingFromPosInfo(item.target as JobStatus, true),
          this.getPackingFromPosInfo(currentStatus as JobStatus, false),
        ];
      else if (!skipItemData)
        sources = [
          this.getTargetPackingFromCollection(entry.collection()),
          transferred ?? currentStatus.packing,
        ];
      const options = { takesDeliver, takesReturn, empties, isTransferred: !!transferred };
      const all = this._pairPacking(sources, options);
      for (const [{ packingId }] of all) met.add(packingId);
      const shown = all.filter(([target]) => !exchangeOnly || target.exchange);
      if (preset) entry.presetPacking([...shown]);
      entry.editPacking(shown);
    }
    const { chooseNewPackingFromList, useOnlyPackingMasterData } = this.checkpointSettings;
    if (useOnlyPackingMasterData || (!preset && !chooseNewPackingFromList)) {
      const flag = empties ? 'empties' : returnsPacking ? 'packing' : 'useInPackingExchange';
      const added = offered.filter(({ id }) => id && !met.has(id));
      const fitting = added.filter(({ flags }) => flags?.[flag] === true);
      entry.editPacking.push(...fitting.map((kind) => this._createOptionalRow(kind)));
      for (const { id } of added) met.add(id!);
    }
    this.packingIds = [...new Set([...this.packingIds, ...met])];
    this._orderPacking(entry);
  },

  /**
   * Returns the kinds of packing that are reserved for the partners or the order of a task. If there are no such kinds,
   * returns the kinds that are for everybody.
   */
  _getPackingOfPartners(item: ParentTask): PackingKind[] {
    const { freightPayer, dispatcher } = item.target as JobStatus;
    const partners = [withoutZeros(freightPayer?.id), withoutZeros(dispatcher?.id)].filter(Boolean);
    const { orderCode } = item;
    if (partners.length === 0 && !orderCode) return this.mdPackingList;
    const own = findKindsOf(this.mdPackingList, partners, orderCode);
    if (own.length > 0) return own;
    return this.mdPackingList.filter(({ dispatcherAddrIds: ids }) => !ids?.length || ids.includes('default'));
  },

  /** Returns a row for each planned kind of packing, and then for each kind that was only entered. */
  _pairPacking(sources: [planned: Packing[], entered: Packing[]], options: RowSources): PackingRow[] {
    return intersectObj<Packing, PackingColumn>(
      (a, b) => a.packingId === b.packingId,
      (packing, _, own) => this._makeColumn(own ?? packing, !!own, options),
      ...sources,
    ) as PackingRow[];
  },

  _makeColumn(packing: Packing, isOwn: boolean, options: RowSources): PackingColumn {
    const { exchange, packingId, posInfo } = packing;
    const kind = this.mdPackingList.find(({ id }) => id === packingId);
    const values = isOwn ? ownCounts(packing) : this._derivedCounts(packing, options);
    if (options.isTransferred) values.return = '';
    return {
      exchange,
      packingId,
      posInfo,
      targetDeliver: observable(values.targetDeliver),
      targetReturn: observable(values.targetReturn),
      deliver: observable(values.deliver),
      return: observable(values.return),
      deliverWithGoods: observable<Count>(isOwn ? packing.deliverWithGoods : ''),
      returnWithGoods: observable<Count>(isOwn ? packing.returnWithGoods : ''),
      prevDeliver: values.deliver,
      prevReturn: values.return,
      text: packing.text || kind?.text || '',
      externalId: kind?.externalId ?? '',
      valueOfPacking: kind?.valueOfPacking ?? 0,
      valueOfPackingCurrency: kind?.valueOfPackingCurrency ?? '',
      maxQuantityOfPacking: kind?.maxQuantityOfPacking ?? 0,
      ...editableReasons(packing),
      meta: newColumnState(),
      autoFilled: false,
    };
  },

  /**
   * Returns the counts for a column without data. A row has a column for the planned packing and one for the entered
   * packing. If one is missing, its counts depend on the other one.
   */
  _derivedCounts(packing: Packing, { takesDeliver, takesReturn, empties }: RowSources): ColumnCounts {
    const prefill = (name: 'deliver' | 'return' | 'acceptedDeliver'): Count => {
      const rule = this.checkpointSettings.prefillData?.[name];
      if (rule === '0') return 0;
      return rule === 'deliver' || rule === 'return' ? packing[rule] : '';
    };
    const given = takesDeliver && !empties ? packing.deliver : prefill('deliver');
    return {
      targetDeliver: takesDeliver ? packing.deliver : '',
      targetReturn: takesReturn ? packing.return : '',
      deliver: this.useAcceptedDeliver() ? prefill('acceptedDeliver') : given,
      return: takesReturn && !empties ? packing.return : prefill('return'),
    };
  },

  _orderPacking({ editPacking, activeEditPacking }: PackingEntry): void {
    const list = editPacking();
    if (list.length === 0) return;
    if (this.checkpointSettings.sortByMasterData) {
      const sortIdOf = ([{ packingId }]: PackingRow) => this.getSortIdByPackingId(packingId);
      editPacking([...list].sort((a, b) => sortIdOf(a) - sortIdOf(b)));
    }
    activeEditPacking(editPacking()[0]);
  },

  /** Returns the planned packing of all tasks, added up by kind. */
  getTargetPackingFromCollection(items: ParentTask | readonly ParentTask[]): Packing[] {
    const sums: Packing[] = [];
    for (const item of listOf(items)) {
      const isFirst = sums.length === 0;
      for (const packing of item.target.packing) {
        const sum = isFirst ? undefined : sums.find(({ packingId }) => packingId === packing.packingId);
        if (!sum) {
          sums.push(packing.clone());
          continue;
        }
        for (const name of summed) sum[name] += packing[name];
        Object.assign(sum, { prevDeliver: sum.deliver, prevReturn: sum.return });
      }
    }
    return sums;
  },

  /** Converts the packaging of a consignment's line items to packing that is exchanged. */
  getPackingFromPosInfo(status: { positionInfo?: PositionInfo[] }, isDelivered: boolean): Packing[] {
    return (status.positionInfo ?? [])
      .filter(({ packagingType }) => packagingType)
      .map((posInfo) => {
        const { packagingType, transportUnitType, numberOfPackaging } = posInfo;
        return Object.assign(new Packing(), {
          exchange: true,
          packingId: packagingType,
          text: packagingType,
          transportUnitType,
          posInfo,
          [isDelivered ? 'deliver' : 'return']: numberOfPackaging || 0,
        });
      });
  },

  /** Returns a row for a kind of packing that was not planned. */
  addNewPacking(kind: PackingKind, isOptional = false, isPacking = true, isFromList = false): PackingRow {
    const text = kind.text || this.getPackingTranslation(kind.id ?? '');
    return makeNewRow(kind, { text, isOptional, isPacking, isFromList, count: 0 });
  },

  /** Returns a row that the driver may leave empty. */
  _createOptionalRow(kind: PackingKind, { isFromList = false } = {}): PackingRow {
    return this.addNewPacking(kind, true, true, isFromList);
  },

  setPackingListForView(): ObservableArray<PackingKind> {
    const { empties, showReturnsPacking } = this.checkpointSettings;
    const flag = empties ? 'empties' : showReturnsPacking ? 'packing' : 'useInPackingExchange';
    this.mdPackingListForView(
      this.getPackingFromMasterDataAndConfig().filter(
        ({ id = '', flags }) => flags?.[flag] && !this.isPackingIdInData(id),
      ),
    );
    return this.mdPackingListForView;
  },

  isPackingIdInData(id: string): boolean {
    if (!this.checkpointSettings.addOnlyNewPackingFromList) return false;
    return !!this.activePackingData()
      ?.editPacking()
      .some(([target]) => target.packingId === id);
  },

  /** Adds a row for each kind of packing that the driver has selected. */
  addPackingFromList(): void {
    const entry = this.activePackingData();
    if (!entry) return;
    for (const kind of this.mdPackingListForView()) {
      if (!kind.meta?.checked()) continue;
      entry.editPacking.push(this._createOptionalRow(kind, { isFromList: true }));
      kind.meta.checked(false);
    }
  },

  removePackingFromList(entry?: PackingEntry, index?: number): boolean {
    const row = index === undefined ? undefined : entry?.editPacking()[index];
    if (!row?.[0].meta.isFromList()) return false;
    entry!.editPacking.splice(index!, 1);
    return true;
  },
} satisfies ThisType<PackingVm>;

type ColumnCounts = Record<(typeof counts)[number], Count>;

const ownCounts = ({ deliver, return: returned }: Packing): ColumnCounts => ({
  targetDeliver: deliver,
  targetReturn: returned,
  deliver,
  return: returned,
});
