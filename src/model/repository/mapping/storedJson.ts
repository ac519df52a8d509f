import { moment, parseDateTime } from '../../../core/date';
import { isTruthy } from '../../../core/fields';
import { fromJSONObject } from '../../../core/json';
import type { ObjectFactory } from '../../../core/objectFactory';
import type { FinalStep } from '../../../core/objectMapper';
import { setObjectValue } from '../../../core/objectPath';
import { readSafely } from '../../../core/readSafely';

/** Converts a stored value to the value in the record. */
// biome-ignore lint/suspicious/noExplicitAny: JSON text holds anything
export type Reader = (stored: any, factory: ObjectFactory) => unknown;

/** Fields by their stored names. A field is a path in the record, with a reader if the value has to be converted. */
export type StoredFields = Record<string, string | [field: string, read: Reader]>;

export const asDateTime: Reader = (text: string) => parseDateTime(text);
export const asDuration: Reader = (text: string) => moment.duration(text);

export function createObjectFromPlainObject(name: string, factory: ObjectFactory, stored: object) {
  const type = factory.getConstructor(name);
  return type && fromJSONObject(stored, type);
}

/** Reads a record of the class that has this name in the object factory. */
export const asRecord =
  (name: string): Reader =>
  (stored, factory) =>
    createObjectFromPlainObject(name, factory, stored);

export const asRecords =
  (name: string): Reader =>
  (stored: object[], factory) =>
    stored.map((element) => createObjectFromPlainObject(name, factory, element));

/** Reads a plain record, and converts the given members. */
export const asPlain =
  (members: Record<string, Reader>): Reader =>
  (stored: Record<string, unknown>, factory) => {
    const record = { ...stored };
    for (const [name, read] of Object.entries(members))
      if (isTruthy(stored[name])) record[name] = read(stored[name], factory);
    return record;
  };

export const asList =
  (readElement: Reader): Reader =>
  (stored: unknown[], factory) =>
    stored.map((element) => readElement(element, factory));

interface StoredGeoFence {
  geoCoordinateList?: ([latitude: number, longitude: number] | object)[];
}

/** Reads a geofence. Older ones have their corners as pairs of numbers. */
export const asGeoFence: Reader = (stored: StoredGeoFence, factory) => {
  const geoCoordinateList = stored.geoCoordinateList?.map((corner) =>
    Array.isArray(corner) ? { latitude: corner[0], longitude: corner[1] } : corner,
  );
  return createObjectFromPlainObject('GeoFence', factory, { ...stored, geoCoordinateList });
};

function copyFields(
  stored: Record<string, unknown>,
  fields: StoredFields,
  target: object,
  factory: ObjectFactory,
) {
  for (const [name, place] of Object.entries(fields)) {
    const value = stored[name];
    if (!isTruthy(value)) continue;
    const [field, read] = typeof place === 'string' ? [place] : place;
    const member = read ? readSafely(() => read(value, factory)) : value;
    if (member !== undefined) setObjectValue(target, field, member);
  }
}

const parse = (text: unknown) => (text ? readSafely(() => JSON.parse(text as string)) : null);

/** Reads columns that hold one JSON value each. */
export const readJsonColumns =
  (fields: StoredFields): FinalStep =>
  (target, _context, row, factory) => {
    const stored: Record<string, unknown> = {};
    for (const column of Object.keys(fields)) stored[column] = parse(row[column]);
    copyFields(stored, fields, target, factory);
  };

/** Reads a text that holds several fields in one JSON object. */
export function readFields(
  text: unknown,
  fields: StoredFields,
  target: object,
  factory: ObjectFactory,
  modernize = (stored: Record<string, unknown>) => stored,
): void {
  const stored = parse(text);
  if (stored) copyFields(modernize(stored), fields, target, factory);
}

/** Returns a `final` function for a mapping rule, which calls `readFields` for a column. */
export const readJsonObject =
  (column: string, fields: StoredFields): FinalStep =>
  (target, _context, row, factory) =>
    readFields(row[column], fields, target, factory);
