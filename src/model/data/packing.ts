import { JSONProperty } from '../../core/json';
import { cloned, copyOf, deepCopied } from './copy';
import { PackingDifference } from './packingDifference';
import { PackingStatus } from './packingStatus';
import { PositionInfo } from './positionInfo';

/** An account to or from which load carriers are booked. */
export interface PackingAccount {
  /** "customer", "branch", "driver", "supplier", "subcontractor" or "principal". */
  type: string;
  id: string;
  /** The kind of order. Only the accounts of principals have it. */
  orderCode?: string;
}

/** One kind of load carrier at a stop, with its planned and counted quantities. */
export class Packing {
  /** Whether the carriers are exchanged one for one. */
  exchange = false;
  packingId = '';
  externalId = '';
  targetDeliver = 0;
  targetReturn = 0;
  deliver = 0;
  deliverWithGoods = 0;
  /** The count in `deliver` before the driver's last entry. */
  prevDeliver = 0;
  return = 0;
  returnWithGoods = 0;
  /** The count in `return` before the driver's last entry. */
  prevReturn = 0;
  text = '';
  valueOfPacking = 0;
  valueOfPackingCurrency: string | undefined = undefined;
  maxQuantityOfPacking = 0;
  @JSONProperty([PackingDifference]) differenceList: PackingDifference[] = [];
  @JSONProperty([PackingStatus]) statusList: PackingStatus[] = [];
  transportUnitType: string | null = null;
  @JSONProperty(PositionInfo) posInfo: PositionInfo | null = null;
  destinationAccount: PackingAccount | null = null;
  sourceAccount: PackingAccount | null = null;

  clone(): this {
    return copyOf(this, {
      differenceList: cloned,
      statusList: cloned,
      posInfo: cloned,
      destinationAccount: deepCopied,
      sourceAccount: deepCopied,
    });
  }
}
