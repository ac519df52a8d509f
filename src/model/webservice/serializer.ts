import { isSet, keep } from '../../core/fields';
import type { SerializerTable } from '../../core/objectSerializer';
import type { Address } from '../data/address';
import type { ComObject } from '../data/comObject';
import { toHost } from './hostFields';
import { addressFields } from './mapping/address';
import { comObjectFields } from './mapping/registration';

/** A place has a number and a type, or it is none. */
const hostStorage = (No?: string, Type?: string) => (No && Type ? { No, Type } : undefined);

/** How records are written for the back-end; `ObjectSerializer` gets it at start-up. */
export const webserviceSerializerData = {
  /** Also plain objects with some members of an address. */
  Address(address: Address) {
    const { latitude, longitude } = address;
    const hasPosition = latitude || longitude;
    return {
      ...toHost(address, addressFields),
      ...(hasPosition && { Geoposition: { Latitude: latitude, Longitude: longitude } }),
    };
  },
  ComObject: (comObj: ComObject) => ({
    ComId: comObj.comId,
    ...keep(isSet, {
      ...toHost(comObj, comObjectFields),
      StorageArea: hostStorage(comObj.storageArea, comObj.storageAreaType),
      StoragePoint: hostStorage(comObj.storagePoint, comObj.storagePointType),
    }),
  }),
  ComObjectActive: (comObj: ComObject, serializer) => ({
    ...serializer.serialize(comObj, 'ComObject'),
    Active: comObj.active,
  }),
} satisfies SerializerTable;
