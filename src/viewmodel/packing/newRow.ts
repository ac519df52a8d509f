/*
 * Builds the pair of columns, planned and current, for a kind of packing that the driver adds.
 * Both start with the same count in each field.
 */
import { observable, observableArray } from 'knockout';
import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';
import type { Count, PackingColumn, PackingRow } from '../../model/data/editPacking';
import { newColumnState } from './row';

interface NewRow {
  text: string;
  isOptional: boolean;
  isPacking: boolean;
  isFromList: boolean;
  /** The initial value of all counts. */
  count: Count;
}

/** Returns a row for a kind of packing that was neither planned nor entered. */
export function makeNewRow(
  { id = '', sortId, flags, ...kind }: PackingKind,
  { text, isOptional, isPacking, isFromList, count }: NewRow,
): PackingRow {
  const { maxQuantityOfPacking, valueOfPacking, valueOfPackingCurrency } = kind;
  // Called once per column, so that each has its own observables and lists. With shared ones, an
  // entered count would also change the plan. The previous counts are plain values equal to the
  // start, so a new row does not look edited. `exchange` is true unless the flag is exactly false,
  // and a limit or value of 0 is left out.
  const makeColumn = (): PackingColumn => ({
    ...(isOptional && { optional: true }),
    exchange: flags?.exchange !== false,
    packing: isPacking,
    packingId: id,
    sortId,
    targetDeliver: observable(count),
    targetReturn: observable(count),
    deliver: observable(count),
    return: observable(count),
    deliverWithGoods: observable(count),
    returnWithGoods: observable(count),
    prevDeliver: count,
    prevReturn: count,
    text,
    differenceList: observableArray(),
    statusList: observableArray(),
    meta: newColumnState(isFromList),
    ...(maxQuantityOfPacking && { maxQuantityOfPacking }),
    ...(valueOfPacking && { valueOfPacking }),
    ...(valueOfPackingCurrency && { valueOfPackingCurrency }),
    autoFilled: false,
  });
  return [makeColumn(), makeColumn()];
}
