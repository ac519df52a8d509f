/*
 * Holds the data of a tour: times, vehicles, loading units, packing, driver and addressees. It
 * builds on the same base class as the status of a consignment, but adds no edit states, so its
 * setter only stores. changesTo collects the differences to another status by kind of member, and
 * clone gives each nested member a rule for copying. The two helpers for records and extra
 * services also serve the status of a consignment.
 */
import { type ChangeMap, findArrayChanges, findChanges, findNestedChanges } from '../../../core/changes';
import type { DateTime, Duration } from '../../../core/date';
import { JSONProperty } from '../../../core/json';
import { Address } from '../address';
import { ComObject } from '../comObject';
import { cloned, copied } from '../copy';
import { Driver } from '../driver';
import type { KeyValuePairs } from '../keyValuePairs';
import { lazy } from '../lazy';
import type { Packing } from '../packing';
import type { Registration } from '../registrationRecord';
import type { Vehicle } from '../vehicle';
import { BaseTaskStatus, cloneStatus, findByRecType, type TypedTime } from './taskStatus';

export interface EstimatedTime {
  dateTime: DateTime | null;
  location: Address | null;
  type?: string;
}

/**
 * The origin is an object with its own clone method, so a flat copy of this record would share it.
 * That is why clone uses withClonedMembers here.
 */
export interface TourInfo {
  startTime: DateTime | null;
  endTime: DateTime | null;
  origin: Registration | null;
}

export interface ProcessingInfo {
  startTime?: DateTime | null;
  endTime?: DateTime | null;
  startTimeLoading?: DateTime | null;
  endTimeLoading?: DateTime | null;
  startTimeUnloading?: DateTime | null;
  endTimeUnloading?: DateTime | null;
  storageComObj?: ComObject | null;
}

export interface TourLoadingUnit {
  no: string;
  type: string;
  subType: string;
  position: string;
  fillingLevel: string;
}

export interface PauseData {
  start: DateTime | null;
  end: DateTime | null;
  targetDuration: Duration | null;
  autoEnd: boolean;
}

export interface ExtraServiceEntry {
  code: string;
  keyValuePairs?: KeyValuePairs | object[] | null;
}

/** Copies a record and the records in it. */
export function withClonedMembers<Entry extends object>(entry: Entry | null): Entry | null {
  // The flat copy comes first, so that the loop replaces members of the copy and not of the
  // original. For null, the copy is null as well, and the loop has nothing to run over.
  const copy = entry && { ...entry };
  for (const name in copy) copy[name] = cloned(copy[name]);
  return copy;
}

/** Adds an extra service, unless the list has one with the same code. */
export function addExtraService(list: ExtraServiceEntry[], service: ExtraServiceEntry): void {
  // The first entry wins: if the list has code "A", a second "A" is dropped together with its
  // key-value pairs. The list is changed in place, so the caller needs no result.
  if (!list.some(({ code }) => code === service.code)) list.push(service);
}

/** The status of a tour. */
export class ProcessStatus extends BaseTaskStatus {
  planningDate: DateTime | null = null;
  estimatedStartOfTour: EstimatedTime | null = null;
  estimatedEndOfTour: EstimatedTime | null = null;
  tourInfo: TourInfo | null = null;
  processingInfo: ProcessingInfo | null = null;
  @lazy(() => new Address()) haulier!: Address;
  vehicleList: Vehicle[] = [];
  checkpointSummaries: object[] = [];
  loadingUnitList: TourLoadingUnit[] = [];
  timestampList: TypedTime[] = [];
  _packing: Packing[] | null = null;
  verificationCode: string | null = null;
  positionNo: number | null = null;
  totalPoints: number | null = null;
  tunnelCodes: string | null = null;
  /**
   * Starts as an empty list and not as null, so setExtraServices can add at once, unlike in the
   * status of a consignment.
   */
  extraServices: ExtraServiceEntry[] = [];
  pauseData: PauseData | null = null;
  chamber = '';
  chamberType = '';
  @JSONProperty(ComObject) @lazy(() => new ComObject()) comObj!: ComObject;
  /** The addressee before a reroute. */
  @lazy(() => new ComObject()) originalComObj!: ComObject;
  @JSONProperty(Driver) @lazy(() => new Driver()) driver!: Driver;
  storingPosition: number | null = null;
  isFromTemplate: boolean | null = null;
  sealList: object[] = [];

  /**
   * The empty list for null is a new one on each call; entries pushed to it don't reach the
   * status.
   */
  get packing(): Packing[] {
    return this._packing ?? [];
  }

  /**
   * null and undefined clear the packing, and a value that isn't a list leaves the old one in
   * place.
   */
  set packing(list: Packing[] | null | undefined) {
    if (!list || Array.isArray(list)) this._packing = list ?? null;
  }

  getTimestamp(recType: string): TypedTime | null {
    return findByRecType(this.timestampList, recType);
  }

  /**
   * Builds the entry from its parts. Calling it again with the same code doesn't update the pairs
   * that are stored.
   */
  setExtraServices(code: string, keyValuePairs?: ExtraServiceEntry['keyValuePairs']): void {
    addExtraService(this.extraServices, { code, keyValuePairs });
  }

  /**
   * Differences are found in the named members and by the base class. Seals, extra services,
   * timestamps and the pause aren't named here, so this class reports no change for them.
   */
  override changesTo(other: this, prefix = ''): ChangeMap {
    const lists = ['vehicleList', 'loadingUnitList', 'packing', 'checkpointSummaries'] as const;
    return {
      ...super.changesTo(other, prefix),
      ...findChanges<ProcessStatus>(this, other, COMPARED_VALUES, prefix),
      ...findNestedChanges<ProcessStatus>(this, other, ['haulier'], prefix),
      ...findArrayChanges<ProcessStatus>(this, other, lists, prefix),
    };
  }

  /**
   * Records that contain objects, such as the tour info with its registration, need
   * withClonedMembers; `copied` is for lists of plain records. A new member with nested data needs
   * a rule here.
   */
  override clone(): this {
    return cloneStatus(this, {
      estimatedStartOfTour: withClonedMembers,
      estimatedEndOfTour: withClonedMembers,
      tourInfo: withClonedMembers,
      processingInfo: withClonedMembers,
      haulier: cloned,
      comObj: cloned,
      originalComObj: cloned,
      driver: cloned,
      vehicleList: cloned,
      packing: cloned,
      checkpointSummaries: copied,
      loadingUnitList: copied,
      timestampList: copied,
      extraServices: copied,
      sealList: copied,
    });
  }
}

/**
 * Members that are compared as a whole, including records such as tourInfo. The haulier is left
 * out because changesTo compares its members one by one.
 */
const COMPARED_VALUES = [
  'planningDate',
  'estimatedStartOfTour',
  'estimatedEndOfTour',
  'tourInfo',
  'processingInfo',
  'positionNo',
  'totalPoints',
  'tunnelCodes',
  'comObj',
  'originalComObj',
  'driver',
  'storingPosition',
] as const;
