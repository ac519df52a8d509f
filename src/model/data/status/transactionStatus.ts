/*
 * Holds what is planned and recorded for a stop, on top of the remarks, photos and flags of the
 * base status. Comparing merges the base's changes with those of the stop's own values, nested
 * addresses and lists into one map. Copying goes through cloneStatus, which combines the rules
 * given here with the base's rules and shares members that have none.
 */
import { type ChangeMap, findArrayChanges, findChanges, findNestedChanges } from '../../../core/changes';
import type { DateTime } from '../../../core/date';
import { Address } from '../address';
import { ComObject } from '../comObject';
import { cloned, copied, copiedList } from '../copy';
import type { GeoFence } from '../geoFence';
import { lazy } from '../lazy';
import type { Packing } from '../packing';
import { addExtraService, type ExtraServiceEntry, type PauseData } from './processStatus';
import { BaseTaskStatus, cloneStatus, findByRecType, type TypedTime } from './taskStatus';

/** The tour that a stop came from. */
export interface OriginalProcess {
  contextRefIdLabel: string;
  refIdLabel: string;
  planningDate: DateTime | null;
  originalComObj: ComObject | null;
}

/** The status of a stop. */
export class TransactionStatus extends BaseTaskStatus {
  planningDate: DateTime | null = null;
  /**
   * Created on the first read. A copy gets an address only if the source already has one, so
   * statuses that never needed it stay small.
   */
  @lazy(() => new Address()) address!: Address;
  @lazy(() => new Address()) haulier!: Address;
  guideNo = '';
  positionNo: number | null = null;
  priority: number | null = null;
  _packing: Packing[] | null = null;
  geoFenceList: GeoFence[] = [];
  lastSignerList: string[] = [];
  lastEmailList: string[] = [];
  dateList: TypedTime[] = [];
  timestampList: TypedTime[] = [];
  sealList: object[] = [];
  chamber = '';
  chamberType = '';
  addressGroupId = '';
  callData: object | null = null;
  pauseData: PauseData | null = null;
  extraServices: ExtraServiceEntry[] = [];
  /** The addressee before a reroute. */
  @lazy(() => new ComObject()) originalComObj!: ComObject;
  originalProcessAddInfo: OriginalProcess | null = null;
  navigationAddInfo: { provider: string; routeReference: string } | null = null;

  /**
   * Without a stored list, each read gives a new empty array, so a push into it is lost. Assign a
   * list instead.
   */
  get packing(): Packing[] {
    return this._packing ?? [];
  }

  /**
   * Null and undefined clear the list, and other values that are not arrays are ignored.
   */
  set packing(list: Packing[] | null | undefined) {
    if (!list || Array.isArray(list)) this._packing = list ?? null;
  }

  /**
   * If a kind occurs more than once, the first entry counts.
   */
  getDateTime(recType: string): TypedTime | null {
    return findByRecType(this.dateList, recType);
  }

  getTimestamp(recType: string): TypedTime | null {
    return findByRecType(this.timestampList, recType);
  }

  setExtraServices(code: string, keyValuePairs?: ExtraServiceEntry['keyValuePairs']): void {
    addExtraService(this.extraServices, { code, keyValuePairs });
  }

  override changesTo(other: this, prefix = ''): ChangeMap {
    const lists = ['packing', 'geoFenceList', 'lastSignerList', 'lastEmailList', 'dateList'] as const;
    return {
      ...super.changesTo(other, prefix),
      ...findChanges<TransactionStatus>(this, other, COMPARED_VALUES, prefix),
      ...findNestedChanges<TransactionStatus>(this, other, ['address', 'haulier'], prefix),
      ...findArrayChanges<TransactionStatus>(this, other, lists, prefix),
    };
  }

  /**
   * The keys have no leading underscore: "packing" is the rule for _packing. cloneStatus reads the
   * rules at the first copy of each class and keeps them, so they must not vary between calls.
   * Members without a rule, such as callData and pauseData, are shared with the copy.
   */
  override clone(): this {
    return cloneStatus(this, {
      address: cloned,
      haulier: cloned,
      originalComObj: cloned,
      packing: cloned,
      lastSignerList: copiedList,
      lastEmailList: copiedList,
      dateList: copied,
      timestampList: copied,
      sealList: copied,
      extraServices: copied,
      geoFenceList: cloned,
    });
  }
}

/**
 * May stand below the class because it is only read when changesTo runs, after the module has
 * loaded.
 */
const COMPARED_VALUES = [
  'planningDate',
  'guideNo',
  'positionNo',
  'priority',
  'originalProcessAddInfo',
  'navigationAddInfo',
  'originalComObj',
] as const;
