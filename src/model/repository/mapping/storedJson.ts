import { parseDateTime } from '../../../core/date';
import { isSet } from '../../../core/fields';
import { fromJSONObject } from '../../../core/json';
import type { ObjectFactory } from '../../../core/objectFactory';
import type { FinalStep } from '../../../core/objectMapper';
import { setObjectValue } from '../../../core/objectPath';

/** Makes of a stored value what the record holds. */
// biome-ignore lint/suspicious/noExplicitAny: JSON text holds anything
type Reader = (stored: any, factory: ObjectFactory) => unknown;

/** By stored name: the field that takes the value, a path in the record, and how it is read if not as it is. */
export type StoredFields = Record<string, string | [field: string, read: Reader]>;

export const asDateTime: Reader = (text: string) => parseDateTime(text);

export function createObjectFromPlainObject(name: string, factory: ObjectFactory, stored: object) {
  const type = factory.getConstructor(name);
  return type && fromJSONObject(stored, type);
}

/** A record of the class that the object factory has under the name. */
export const asRecord =
  (name: string): Reader =>
  (stored, factory) =>
    createObjectFromPlainObject(name, factory, stored);

export const asRecords =
  (name: string): Reader =>
  (stored: object[], factory) =>
    stored.map((element) => createObjectFromPlainObject(name, factory, element));

interface StoredGeoFence {
  geoCoordinateList?: ([latitude: number, longitude: number] | object)[];
}

/** Older ones hold their corners as pairs. */
export const asGeoFence: Reader = (stored: StoredGeoFence, factory) => {
  const geoCoordinateList = stored.geoCoordinateList?.map((corner) =>
    Array.isArray(corner) ? { latitude: corner[0], longitude: corner[1] } : corner,
  );
  return createObjectFromPlainObject('GeoFence', factory, { ...stored, geoCoordinateList });
};

function takeOver(
  stored: Record<string, unknown>,
  fields: StoredFields,
  target: object,
  factory: ObjectFactory,
) {
  for (const [name, place] of Object.entries(fields)) {
    const value = stored[name];
    if (!isSet(value)) continue;
    const [field, read] = typeof place === 'string' ? [place] : place;
    setObjectValue(target, field, read ? read(value, factory) : value);
  }
}

const parse = (text: unknown) => (text ? JSON.parse(text as string) : null);

/** Reads columns that hold one JSON value each. */
export const readJsonColumns =
  (fields: StoredFields): FinalStep =>
  (target, _context, row, factory) => {
    const stored: Record<string, unknown> = {};
    for (const column of Object.keys(fields)) stored[column] = parse(row[column]);
    takeOver(stored, fields, target, factory);
  };

/** Reads a column that holds several fields in one JSON object. */
export const readJsonObject =
  (column: string, fields: StoredFields): FinalStep =>
  (target, _context, row, factory) =>
    takeOver(parse(row[column]) ?? {}, fields, target, factory);
