/*
 * Defines how goods, packings and payments are read. Plain values are copied by tables of names,
 * and nested lists go through sub-mappings, so a position leads to its dangerous goods and these
 * lead to their texts. Values that need more than a copy, such as accounts, dates and key-value
 * pairs, are converted in the final steps. The fields of a position form a table of their own
 * without the id, which the rule adds again for reading.
 */
import { parseDateTime } from '../../../core/date';
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { HostRecord } from '../../../core/objectSerializer';
import type { DangerousGoods } from '../../data/dangerousGoods';
import type { DangerousText } from '../../data/dangerousText';
import type { Packing } from '../../data/packing';
import type { Payment } from '../../data/payment';
import type { PositionInfo } from '../../data/positionInfo';
import type { UnitPacking } from '../../data/unitPacking';
import { type HostFields, namedAlike } from '../hostFields';
import { readPackingAccount } from '../packingAccount';
import { mapKeyValuePairs } from './keyValuePairs';

/** All fields except the id, which requests always contain. */
export const positionInfoFields: HostFields<PositionInfo> = {
  ...namedAlike<PositionInfo>('length', 'width', 'height', 'weight', 'cargoWeight', 'volume'),
  ...namedAlike<PositionInfo>('storingPosition', 'loadingMeter', 'signum', 'content'),
  ...namedAlike<PositionInfo>('numberOfPackaging', 'packagingType'),
  ...namedAlike<PositionInfo>('numberOfTransportUnits', 'transportUnitType', 'infoText'),
};

/** Rules for goods, packings and payments. */
export const goodsMappings: MappingTable = {
  packing: {
    setValues: toRecord({
      Id: 'packingId',
      ...namedAlike<Packing>('exchange', 'deliver', 'return', 'text'),
    }),
  },
  unitPacking: {
    setValues: toRecord(namedAlike<UnitPacking>('no', 'name')),
    // Both accounts are assigned in any case, so whatever the record held there before is
    // replaced. An account without a party, such as `{}`, is read as null, which lets requests
    // leave it out.
    final(packing: UnitPacking, _context, source: Record<string, HostRecord>) {
      packing.sourceAccount = readPackingAccount(source.TransactionSourceAccount);
      packing.destinationAccount = readPackingAccount(source.TransactionDestinationAccount);
    },
  },
  payment: {
    setValues: toRecord({
      ...namedAlike<Payment>('recType', 'value', 'currency', 'method', 'allowedMethods'),
      ...namedAlike<Payment>('receiptNo', 'invoiceNo'),
    }),
    // The date arrives as text and has to be parsed, so it is not in the table above. If it is
    // missing, null or empty, the payment keeps the value it was created with.
    final(payment: Payment, _context, { InvoiceDate }: { InvoiceDate?: string }) {
      if (InvoiceDate) payment.invoiceDate = parseDateTime(InvoiceDate);
    },
  },
  positionInfo: {
    setValues: toRecord({ Id: 'id', ...positionInfoFields }),
    subMapping: {
      source: 'DangerousGoodsList',
      dest: 'root.dangerousGoodsList',
      map: 'dangerousGoods',
      objectName: 'DangerousGoods',
    },
    final(position: PositionInfo, _context, { KeyValuePairs }) {
      // The list of pairs becomes an object with the keys as member names, which a plain copy
      // could not achieve. Null or a missing list leaves the member as it was, whereas an empty
      // list is still converted, since an empty array is truthy.
      if (KeyValuePairs) position.keyValuePairs = mapKeyValuePairs(KeyValuePairs);
    },
  },
  dangerousGoods: {
    setValues: toRecord({
      UNNo: 'unNumber',
      ...namedAlike<DangerousGoods>('sequenceNo', 'note', 'points', 'multiplier', 'tunnelCode'),
      ...namedAlike<DangerousGoods>('minorQuantityIndicator', 'environmentalRiskIndicator'),
      ...namedAlike<DangerousGoods>('class', 'classification', 'substanceName'),
      TransportCategoryNo: 'transportCategory',
      'Unit.TotalNumber': 'unitCnt',
      'Weight.Total': 'weight',
      'Volume.Total': 'volume',
      'Packaging.Description': 'packingDescription',
      'Packaging.ShortDescription': 'packingShortDescription',
      'Packaging.Group': 'packingGroup',
    }),
    subMapping: {
      source: 'AdditionalTextList',
      dest: 'root.dangerousText',
      map: 'dangerousText',
      objectName: 'DangerousText',
    },
  },
  dangerousText: { setValues: toRecord(namedAlike<DangerousText>('code', 'text', 'sequenceNo')) },
};
