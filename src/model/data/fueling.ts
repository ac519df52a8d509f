/*
 * Describes one refuelling: receipt, payment card, filling station and two lists of what was
 * bought. The clone treats the lists differently: bill positions are flat, whereas items nest a
 * `costs` object.
 */
import { copied, copyOf, deepCopied } from './copy';

export interface BillPosition {
  typeOfFuel: string;
  costValue: number;
  costCurrency: string;
  quantity: number;
  fullRefueling?: boolean;
}

export interface FuelingItem {
  name: string;
  quantity: number;
  costs: { value: number; currency: string };
}

/** A refuelling. It is sent with the vehicle status "FUEL". */
export class Fueling {
  receiptNo = '';
  paymentCardNo = '';
  fillingStation = '';
  ownFillingStation = false;
  billPosition: BillPosition[] = [];
  itemList: FuelingItem[] = [];

  clone(): this {
    return copyOf(this, { billPosition: copied, itemList: deepCopied });
  }
}
