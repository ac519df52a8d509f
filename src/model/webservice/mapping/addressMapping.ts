/*
 * Defines how addresses and their geofences are read. The table of address fields is separate from
 * the rule, so that the same names can serve requests. After the plain values are set, the final
 * step of the address creates the fence with the second rule, whose own final step adds the
 * coordinates.
 */
import { type FinalStep, type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Address } from '../../data/address';
import type { GeoFence } from '../../data/geoFence';
import { type HostFields, hostFields } from '../hostFields';
import { createMapped } from './createMapped';

/**
 * `Infotext` is written out because `hostFields` would turn `infoText` into `InfoText`, which does
 * not match the back-end's name.
 */
export const addressFields: HostFields<Address> = {
  ...hostFields<Address>('id', 'name1', 'name2', 'name3', 'street', 'streetNumber', 'city', 'domicile'),
  ...hostFields<Address>('district', 'province', 'postcode', 'country'),
  Infotext: 'infoText',
  ...hostFields<Address>('phoneNo', 'faxNo', 'mobileNo', 'email', 'contactName', 'matchcode', 'type'),
};

/** Reads the geofence of an address, if the back-end has sent one. */
export const readGeoFence: FinalStep = (target, _context, { GeoFence }, factory, mapper) => {
  if (GeoFence) target.geoFence = createMapped(GeoFence, 'GeoFence', 'geoFence', factory, mapper);
};

interface HostGeoFence {
  GeoCoordinateList?: { Latitude: number; Longitude: number }[];
}

export const addressMappings: MappingTable = {
  address: {
    setValues: {
      ...toRecord(addressFields),
      'Geoposition.Latitude': 'root.latitude',
      'Geoposition.Longitude': 'root.longitude',
    },
    statics: { 'root.valid': true },
    final: readGeoFence,
  },
  geoFence: {
    setValues: toRecord({
      ...hostFields<GeoFence>('id', 'recType', 'type', 'name', 'radius'),
      FlagsUsage: 'flagUsage',
      'Leave.TypeList': 'leaveTypeList',
      'Leave.MaxSpeed': 'leaveMaxSpeed',
    }),
    // Appends to the list that the new fence already has, so its class must provide an array. A
    // missing list adds nothing.
    final(fence: GeoFence, _context, { GeoCoordinateList }: HostGeoFence) {
      for (const { Latitude, Longitude } of GeoCoordinateList ?? [])
        fence.geoCoordinateList.push({ latitude: Latitude, longitude: Longitude });
    },
  },
};
