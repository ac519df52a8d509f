import { type Observable, type ObservableArray, observable, observableArray } from 'knockout';
import type { DateTime } from '../../core/date';
import { intersectObj } from '../../core/intersectObj';
import type { Payment } from '../../model/data/payment';

/** A planned or an entered payment, with observables for the inputs of the page. */
export interface PaymentCell {
  /** Whether this payment is missing, so that the cell shows the other payment of the row. */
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

/** The total amount in one currency. */
export interface PaymentTotal {
  value: number;
  recType: string;
  method: string;
}

const isSameKind = (a: Payment, b: Payment) => a.recType === b.recType;

/** Returns a row for each planned payment, then one for each payment that was only entered. */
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

/** Adds amounts and rounds the sum to cents, so that 10.1 and 20.2 are 30.3. */
const addAmounts = (a: number, b: number) => Math.round((a + b) * 100) / 100;

/** Returns the totals by currency. Each has the type and the method of its first payment. */
export function totalPayments(payments: Iterable<Payment>): Record<string, PaymentTotal> {
  const totals: Record<string, PaymentTotal> = {};
  for (const { currency, value, recType, method } of payments) {
    totals[currency] ??= { value: 0, recType, method };
    totals[currency].value = addAmounts(totals[currency].value, value);
  }
  return totals;
}

/** Returns the sum of the planned payments. */
export const sumPlanned = (rows: readonly PaymentRow[]): number =>
  rows.reduce((sum, [planned]) => addAmounts(sum, Number(planned.value())), 0);
