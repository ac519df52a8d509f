import { type Observable, type ObservableArray, observable, observableArray } from 'knockout';
import type { DateTime } from '../../core/date';
import { intersectObj } from '../../core/intersectObj';
import type { Payment } from '../../model/data/payment';

/** One side of a row, as the driver edits it. */
export interface PaymentCell {
  /** This side has no payment of its own. */
  autoFilled: boolean;
  recType: string;
  /** Typed amounts are texts, and may have a comma. */
  value: Observable<number | string>;
  receiptNo: Observable<string>;
  currency: Observable<string>;
  method: Observable<string>;
  datetime: DateTime;
  allowedMethods: ObservableArray<string>;
}

export type PaymentRow = [planned: PaymentCell, entered: PaymentCell];

/** What is to be collected in one currency. */
export interface PaymentTotal {
  value: number;
  recType: string;
  method: string;
}

const isSameKind = (a: Payment, b: Payment) => a.recType === b.recType;

/** A row for each planned payment, then one for each that only was entered. */
export const pairPayments = (planned: Payment[], entered: Payment[], isEdited: boolean): PaymentRow[] =>
  intersectObj<Payment, PaymentCell>(
    isSameKind,
    (payment, _, own) => {
      const { recType, value, receiptNo, currency, method, datetime, allowedMethods } = own ?? payment;
      return {
        autoFilled: !own,
        recType,
        value: observable<number | string>(!own && isEdited ? 0 : value),
        receiptNo: observable(receiptNo),
        currency: observable(currency),
        method: observable(method),
        datetime,
        allowedMethods: observableArray([...allowedMethods]),
      };
    },
    planned,
    entered,
  ) as PaymentRow[];

/** To the cent: 10.1 and 20.2 are 30.3. */
const addAmounts = (a: number, b: number) => Math.round((a + b) * 100) / 100;

/** By currency. The first payment of each says what kind it is. */
export function totalPayments(payments: Iterable<Payment>): Record<string, PaymentTotal> {
  const totals: Record<string, PaymentTotal> = {};
  for (const { currency, value, recType, method } of payments) {
    totals[currency] ??= { value: 0, recType, method };
    totals[currency].value = addAmounts(totals[currency].value, value);
  }
  return totals;
}

/** Of the planned sides. */
export const sumPlanned = (rows: readonly PaymentRow[]): number =>
  rows.reduce((sum, [planned]) => addAmounts(sum, Number(planned.value())), 0);
