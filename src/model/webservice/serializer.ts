import { isTruthy, keep } from '../../core/fields';
import type { SerializerTable } from '../../core/objectSerializer';
import type { Address } from '../data/address';
import type { ComObject } from '../data/comObject';
import { toHost } from './hostFields';
import { addressFields } from './mapping/addressMapping';
import { comObjectFields } from './mapping/registrationMapping';

/** Returns a storage place for the back-end, or undefined if its number or its type is missing. */
const hostStorage = (No?: string, Type?: string) => (No && Type ? { No, Type } : undefined);

/** Functions that convert records to the form of the back-end. `ObjectSerializer` gets them when the app starts. */
export const webserviceSerializerData = {
  /** Converts an address, or a plain object with some of its members. */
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
    ...keep(isTruthy, {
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
