/*
 * Converts a position into the back-end's form, leaving out unknown measurements.
 */
import { isPresent, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { GeoPosition } from '../../data/geoPosition';

/**
 * Types of fix not listed here are sent as INVALID.
 */
const qualities: Record<number, string> = { 1: 'GPS', 2: 'DGPS' };

/**
 * A count of 0 is kept; undefined and negative values fail the comparison.
 */
const isKnown = (count: unknown) => (count as number) >= 0;

export function hostGeoposition(position?: GeoPosition | null): HostRecord {
  // Without coordinates the record is empty, not null.
  if (!position?.coord) return {};
  const { coord, quality } = position;
  return {
    DateTime: coord.datetime.toISOString(),
    Quality: qualities[quality.typeOfFix] ?? 'INVALID',
    Latitude: coord.latitude,
    Longitude: coord.longitude,
    ...keep(isKnown, { Satellites: quality.nrOfSatellites, Dilution: quality.hdop }),
    ...keep(isPresent, { Altitude: coord.altitude, Speed: coord.speed }),
  };
}
