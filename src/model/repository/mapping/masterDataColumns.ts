/*
 * Maps the addresses and customers of the master data. Both share the contact and postal columns,
 * get their plain values through `setValues`, and then take the geofence and a few members of
 * `json_obj` from stored JSON.
 */
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { ColumnFields } from '../columnFields';
import { contactFields } from './addressColumns';
import { asGeoFence, readJsonColumns, readJsonObject } from './storedJson';

const postalFields: ColumnFields = {
  ...contactFields,
  lift_required: 'liftRequired',
  branch: 'branch',
};

export const addressDataFields: ColumnFields = {
  addr_type: 'addrType',
  addr_id: 'addrId',
  ...postalFields,
  latitude: 'latitude',
  longitude: 'longitude',
  order_code: 'orderCode',
  enable_packing_account: 'enablePackingAccount',
};

/**
 * The `id` of a customer keeps its name, unlike that of an address in `addressMappings`, which
 * becomes `dbId`.
 */
export const customerFields: ColumnFields = { id: 'id', ...postalFields };

export const masterDataMappings: MappingTable = {
  addressData: {
    setValues: toRecord(addressDataFields),
    final: [
      readJsonColumns({ geo_fence: ['geoFence', asGeoFence] }),
      readJsonObject('json_obj', { remark1: 'remark1', addressGroups: 'addressGroups' }),
    ],
  },
  customerMasterData: {
    setValues: toRecord(customerFields),
    final: [
      readJsonColumns({ geo_fence: ['geoFence', asGeoFence] }),
      readJsonObject('json_obj', { tourMasterData: 'tourMasterData' }),
    ],
  },
};
