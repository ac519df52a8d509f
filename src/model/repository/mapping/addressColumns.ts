/*
 * Turns address rows into records. `addressFields` extends `contactFields`, the part that other
 * tables share. For an address, the plain columns are read first, then the JSON columns, and a
 * last step derives `valid` from the row itself.
 */
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Address } from '../../data/address';
import { type ColumnFields, readColumnsStep } from '../columnFields';
import { asGeoFence, asPlain, asRecord, readJsonColumns } from './storedJson';

/** The fields that all kinds of addresses have. */
export const contactFields: ColumnFields = {
  name1: 'name1',
  name2: 'name2',
  name3: 'name3',
  street: 'street',
  street_number: 'streetNumber',
  city: 'city',
  postcode: 'postcode',
  country: 'country',
  phone_no: 'phoneNo',
  fax_no: 'faxNo',
  email: 'email',
  contact_name: 'contactName',
};

/**
 * Here `id` is the address number from `addr_id`. The key of the row is added in `addressMappings`
 * as `dbId`, so the two stay apart.
 */
export const addressFields: ColumnFields = {
  ...contactFields,
  addr_id: 'id',
  domicile: 'domicile',
  district: 'district',
  province: 'province',
  info_text: 'infoText',
  mobile_no: 'mobileNo',
  matchcode: 'matchcode',
  addr_type: 'type',
};

const vehicleTypeFields = {
  id: 'dbId',
  name: 'vehicle_Type',
  mileage: 'mileage',
  fuelConsummption: 'total_fuel_used',
  gasConsummption: 'total_gas_used',
};

export const addressMappings: MappingTable = {
  address: {
    final: [
      readColumnsStep({ ...addressFields, id: 'dbId', latitude: 'latitude', longitude: 'longitude' }),
      readJsonColumns({
        geo_fence: ['geoFence', asGeoFence],
        master_data: [
          'masterData',
          asPlain({ customer: asRecord('Customer'), address: asRecord('AddressData') }),
        ],
      }),
      (address: Address, _context, row) => {
        // Looks at the key of the row, not at `addr_id`: null, 0 or a missing column makes the
        // address invalid.
        address.valid = !!row.id;
      },
    ],
  },
  // The rules below are for the packages of screens. The app itself does not use them.
  JSONAddress: {
    // Drops one leading underscore: `_city` becomes `city`, and `__x` becomes `_x`. If a row has
    // both `_city` and `city`, the later one wins.
    final: (target, _context, row) => {
      for (const [name, value] of Object.entries(row)) target[name.replace(/^_/, '')] = value;
    },
  },
  vehicleType: { setValues: toRecord(vehicleTypeFields) },
};
