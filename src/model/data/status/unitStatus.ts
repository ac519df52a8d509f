/*
 * Holds the measurements, labels, references, routing and packing of a package, on top of what the
 * base status records. Several lists are created only when first read, and cloneStatus leaves them
 * out of a copy if the source never needed them. Comparing and copying each have their own
 * selection of members, so a new field has to be considered for both.
 */
import { type ChangeMap, findArrayChanges, findChanges } from '../../../core/changes';
import type { DateTime } from '../../../core/date';
import type { ComObject } from '../comObject';
import { cloned, copied } from '../copy';
import { lazy } from '../lazy';
import { ReceiverRouting } from '../receiverRouting';
import type { UnitPacking } from '../unitPacking';
import { withClonedMembers } from './processStatus';
import {
  BaseTaskStatus,
  type CustomerReference,
  cloneStatus,
  findByRecType,
  findCustomerRefIds,
} from './taskStatus';

export interface MasterElement {
  consolidationStateChanged?: { dateTime: DateTime | string | null } | null;
  [name: string]: unknown;
}

/** The status of a package. */
export class UnitStatus extends BaseTaskStatus {
  length: number | null = null;
  width: number | null = null;
  height: number | null = null;
  weight: number | null = null;
  /** Only set if the driver has weighed the package. */
  taraWeight?: number | null;
  unitType = '';
  /** The label of the group that the package belongs to. */
  masterRefIdLabel = '';
  subMasterRefIdLabel = '';
  @lazy(() => []) customerRefList!: CustomerReference[];
  @lazy(() => []) itemList!: object[];
  packageInfoName = '';
  packageInfoNo = '';
  chamber = '';
  chamberType = '';
  relation = '';
  _receiverRouting: ReceiverRouting | null = null;
  @lazy(() => []) routingInfoList!: object[];
  @lazy(() => []) unitReferenceList!: object[];
  masterElement: MasterElement | null = null;
  subMasterElement: MasterElement | null = null;
  processingInfo: { storageComObj: ComObject | null } | null = null;
  authorizationElement: object | null = null;
  packing: UnitPacking | null = null;
  storageLocation = '';
  /**
   * Has no copy rule in clone(), so source and copy hold the same object, and a change inside it
   * shows in both.
   */
  transferData: Record<string, unknown> = {};
  temperatureZone = '';
  /** The line item of the consignment that the package belongs to. */
  positionInfoId = '';

  /**
   * Without a stored routing, each read builds a new empty one that is not kept, so changes to it
   * are lost unless it is assigned back.
   */
  get receiverRouting(): ReceiverRouting {
    return this._receiverRouting ?? new ReceiverRouting();
  }

  set receiverRouting(routing: ReceiverRouting | null | undefined) {
    this._receiverRouting = routing ?? null;
  }

  /**
   * Reads the field behind the accessor, so that no empty routing is built just for the search.
   * The result is null without a routing or a matching relation.
   */
  getReceiverRoutingRelationByRecType(recType: string): { recType: string; value: string } | null {
    return findByRecType(this._receiverRouting?.relationList, recType);
  }

  hasPackingData(): boolean {
    return this.packing !== null && this.packing !== undefined;
  }

  getCustomerRefId(recType: string, scannedOnly?: boolean): string[] {
    return findCustomerRefIds(this.customerRefList, recType, scannedOnly);
  }

  override changesTo(other: this, prefix = ''): ChangeMap {
    const lists = ['customerRefList', 'itemList', 'routingInfoList', 'unitReferenceList'] as const;
    return {
      ...super.changesTo(other, prefix),
      ...findChanges<UnitStatus>(this, other, COMPARED_VALUES, prefix),
      ...findArrayChanges<UnitStatus>(this, other, lists, prefix),
    };
  }

  /**
   * The receiverRouting rule applies to _receiverRouting, because cloneStatus strips the
   * underscore before it looks up a rule. The packing and the master elements have no rule and are
   * shared with the copy.
   */
  override clone(): this {
    return cloneStatus(this, {
      processingInfo: withClonedMembers,
      customerRefList: copied,
      itemList: copied,
      routingInfoList: copied,
      unitReferenceList: copied,
      receiverRouting: cloned,
    });
  }
}

/**
 * Differences in other members of this class, such as chamber, relation or masterElement, are not
 * reported unless changesTo lists them itself.
 */
const COMPARED_VALUES = [
  'length',
  'width',
  'height',
  'weight',
  'unitType',
  'masterRefIdLabel',
  'subMasterRefIdLabel',
  'packageInfoName',
  'packageInfoNo',
  'receiverRouting',
  'packing',
  'storageLocation',
  'temperatureZone',
  'processingInfo',
] as const;
