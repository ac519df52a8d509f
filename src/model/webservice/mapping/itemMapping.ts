import { parseDateTime } from '../../../core/date';
import { isNotEmpty } from '../../../core/fields';
import { type FinalStep, type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Address } from '../../data/address';
import type { LoadingUnit } from '../../data/loadingUnit';
import type { MiscItem } from '../../data/miscItem';
import type { StateSummary } from '../../data/trackedObject';
import { hostFields } from '../hostFields';
import { createMapped } from './createMapped';
import { mapKeyValuePairs } from './keyValueMapping';
import { readAddressGroups } from './masterDataMapping';

const readOwner: FinalStep = (unit: LoadingUnit, _context, { AddInfo }, factory, mapper) => {
  const owner: { Branch?: string; Address?: object } | undefined = AddInfo?.Owner;
  if (!owner) return;
  const addr = owner.Address && createMapped<Address>(owner.Address, 'Address', 'address', factory, mapper);
  unit.owner = { branch: owner.Branch || '', addr: addr ?? null };
};

interface HostStatusInfo {
  Location?: { Address?: object };
  TimerElementList?: { ToTime?: string }[];
  KeyValuePairs?: Parameters<typeof mapKeyValuePairs>[0];
}

const readStatusInfo: FinalStep = (unit: LoadingUnit, _context, { StatusElement }, factory, mapper) => {
  const { Location, TimerElementList, KeyValuePairs }: HostStatusInfo = StatusElement?.AddInfo ?? {};
  const validUntil = TimerElementList?.[0]?.ToTime;
  if (Location?.Address) unit.addr = createMapped(Location.Address, 'Address', 'address', factory, mapper);
  if (validUntil) unit.currentStatusValidTime = parseDateTime(validUntil);
  if (isNotEmpty(KeyValuePairs)) unit.addInfoKeyValuePairs = mapKeyValuePairs(KeyValuePairs);
};

const readKeyValuePairs: FinalStep = (item: LoadingUnit | MiscItem, _context, { KeyValuePairs }) => {
  if (KeyValuePairs) item.keyValuePairs = mapKeyValuePairs(KeyValuePairs);
};

/** Marks items as deleted if they have an end time or are not active. */
const markDeleted =
  (activeMember: string): FinalStep =>
  (item: LoadingUnit | MiscItem, _context, source) => {
    if (source.ToTime || !source[activeMember]) item.deleted = true;
  };

export const itemMappings: MappingTable = {
  loadingUnit: {
    setValues: toRecord({
      No: 'equipmentId',
      Type: 'truckType',
      State: 'currentState',
      ...hostFields<LoadingUnit>('symbolicName', 'licenseNumber', 'subType', 'externalNo'),
      'StatusElement.AddInfo.Action.Value': 'action',
      'StatusElement.AddInfo.FillingLevel': 'fillingLevel',
      'StatusElement.Checkpoint': 'checkpoint',
      'StatusElement.Value': 'currentStatus',
      'StatusElement.DateTime': 'dateTime',
      'StatusElement.Position': 'swapBodyPosition',
      'StatusElement.AddInfo.Location.ParkingPosition': 'parkingPosition',
      'StatusElement.AddInfo.Remark': 'remark',
    }),
    subMapping: [
      {
        source: 'StatusElement.AddInfo.EquipmentElementList',
        dest: 'root.equipmentList',
        map: 'equipmentListElement',
        objectName: 'Object',
      },
      {
        source: 'StatusElement.AddInfo.SealElementList',
        dest: 'root.sealList',
        map: 'sealListElement',
        objectName: 'Object',
      },
      {
        source: 'StateSummaryList',
        dest: 'root.stateSummaryList',
        map: 'stateSummaryElement',
        objectName: 'StateSummaryListElement',
      },
    ],
    final: [readOwner, readStatusInfo, readKeyValuePairs, markDeleted('Active')],
  },
  sealListElement: { setValues: toRecord({ Id: 'id', Status: 'status' }) },
  equipmentListElement: {
    setValues: toRecord({ No: 'no', Quantity: 'quantity', Status: 'status', Type: 'type' }),
  },
  stateSummaryElement: {
    setValues: toRecord(hostFields<StateSummary>('state', 'startTime', 'endTime', 'counter')),
  },
  miscItem: {
    setValues: toRecord({
      ...hostFields<MiscItem>('ident', 'branch', 'label', 'sortId', 'flags'),
      Type: 'itemType',
      State: 'currentState',
      IsActive: 'active',
    }),
    final: [
      (item: MiscItem, _context, { AddressGroups }) => {
        if (Array.isArray(AddressGroups)) item.addressGroups = readAddressGroups(AddressGroups);
      },
      readKeyValuePairs,
      markDeleted('IsActive'),
    ],
  },
};
