/*
 * Converts a fuelling with its fuel positions and further purchased items into one record.
 */
import { isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { BillPosition, Fueling, FuelingItem } from '../../data/fueling';

/**
 * Costs and quantity are sent even when they are 0, unlike the type of fuel, which is left out
 * when empty.
 */
const hostBillPosition = (position: BillPosition): HostRecord => ({
  ...keep(isTruthy, { TypeOfFuel: position.typeOfFuel }),
  Costs: { Value: position.costValue, Currency: position.costCurrency },
  Quantity: position.quantity,
  ...keep(isPresent, { FullRefueling: position.fullRefueling }),
});

/**
 * Relies on hostFueling to pass only items with a cost value other than 0, so costs exists here. A
 * quantity of 0 is omitted.
 */
const hostItem = ({ name, quantity, costs }: FuelingItem): HostRecord => ({
  ...keep(isTruthy, { Name: name, Quantity: quantity }),
  Costs: { Value: costs.value, Currency: costs.currency },
});

/** Returns a fuelling. The number of the payment card is not sent. */
export const hostFueling = (fueling: Fueling): HostRecord => ({
  ReceiptNo: fueling.receiptNo,
  PaymentCardNo: '',
  FillingStation: fueling.fillingStation,
  FuelDataList: fueling.billPosition.map(hostBillPosition),
  ...keep(isPresent, { OwnFillingStation: fueling.ownFillingStation }),
  ...(fueling.itemList?.length && {
    ItemList: fueling.itemList.filter(({ costs }) => costs?.value).map(hostItem),
  }),
});
