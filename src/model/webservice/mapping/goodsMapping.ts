import { parseDateTime } from '../../../core/date';
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { HostRecord } from '../../../core/objectSerializer';
import type { DangerousGoods } from '../../data/dangerousGoods';
import type { DangerousText } from '../../data/dangerousText';
import type { Packing } from '../../data/packing';
import type { Payment } from '../../data/payment';
import type { PositionInfo } from '../../data/positionInfo';
import type { UnitPacking } from '../../data/unitPacking';
import { type HostFields, hostFields } from '../hostFields';
import { readPackingAccount } from '../packingAccount';
import { mapKeyValuePairs } from './keyValueMapping';

/**
 * The fields of a consignment's line item, except its id. A request always contains the id, but these fields only if
 * they have a value.
 */
export const positionInfoFields: HostFields<PositionInfo> = {
  ...hostFields<PositionInfo>('length', 'width', 'height', 'weight', 'cargoWeight', 'volume'),
  ...hostFields<PositionInfo>('storingPosition', 'loadingMeter', 'signum', 'content'),
  ...hostFields<PositionInfo>('numberOfPackaging', 'packagingType'),
  ...hostFields<PositionInfo>('numberOfTransportUnits', 'transportUnitType', 'infoText'),
};

/** Rules for goods, packings and payments. */
export const goodsMappings: MappingTable = {
  packing: {
    setValues: toRecord({
      Id: 'packingId',
      ...hostFields<Packing>('exchange', 'deliver', 'return', 'text'),
    }),
  },
  unitPacking: {
    setValues: toRecord(hostFields<UnitPacking>('no', 'name')),
    final(packing: UnitPacking, _context, source: Record<string, HostRecord>) {
      packing.sourceAccount = readPackingAccount(source.TransactionSourceAccount);
      packing.destinationAccount = readPackingAccount(source.TransactionDestinationAccount);
    },
  },
  payment: {
    setValues: toRecord({
      ...hostFields<Payment>('recType', 'value', 'currency', 'method', 'allowedMethods'),
      ...hostFields<Payment>('receiptNo', 'invoiceNo'),
    }),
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
      if (KeyValuePairs) position.keyValuePairs = mapKeyValuePairs(KeyValuePairs);
    },
  },
  dangerousGoods: {
    setValues: toRecord({
      UNNo: 'unNumber',
      ...hostFields<DangerousGoods>('sequenceNo', 'note', 'points', 'multiplier', 'tunnelCode'),
      ...hostFields<DangerousGoods>('minorQuantityIndicator', 'environmentalRiskIndicator'),
      ...hostFields<DangerousGoods>('class', 'classification', 'substanceName'),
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
  dangerousText: { setValues: toRecord(hostFields<DangerousText>('code', 'text', 'sequenceNo')) },
};
