import { moment } from '../../core/date';
import type { GpsTags, Rational } from '../../core/exifGps';
import type { GeoPosition } from '../../model/data/geoPosition';

const whole = (value: number): Rational[] => [[Math.round(value), 1]];

/**
 * Photos contain seconds as a fraction with this denominator, because the last decimal of a coordinate is less than a
 * hundredth of a second.
 */
const SECOND = 10_000;

function toDegrees(coordinate: number): Rational[] {
  const parts = Math.round(Math.abs(coordinate) * 3600 * SECOND);
  const minutes = Math.floor(parts / (60 * SECOND));
  return [
    [Math.floor(minutes / 60), 1],
    [minutes % 60, 1],
    [parts % (60 * SECOND), SECOND],
  ];
}

const isKnown = (value: number | null | undefined): value is number => Number.isFinite(value);

/** Returns the GPS data for a photo that was taken at this position. */
export function toGpsTags({ coord, quality }: GeoPosition): GpsTags {
  const { latitude, longitude, altitude, speed, heading } = coord;
  const { typeOfFix, nrOfSatellites, hdop } = quality;
  const time = moment(coord.datetime).utc();
  return {
    version: Uint8Array.of(2, 2, 0, 0),
    latitudeRef: latitude < 0 ? 'S' : 'N',
    latitude: toDegrees(latitude),
    longitudeRef: longitude < 0 ? 'W' : 'E',
    longitude: toDegrees(longitude),
    ...(isKnown(altitude) && {
      altitudeRef: Uint8Array.of(altitude < 0 ? 1 : 0),
      altitude: whole(Math.abs(altitude)),
    }),
    timeStamp: [time.hours(), time.minutes(), time.seconds()].map((part): Rational => [part, 1]),
    ...(nrOfSatellites >= 0 && { satellites: String(nrOfSatellites) }),
    status: 'V',
    ...((typeOfFix === 1 || typeOfFix === 2) && { measureMode: String(typeOfFix + 1) }),
    ...(hdop !== -1 && { precision: whole(hdop) }),
    ...(isKnown(speed) && { speedRef: 'K', speed: whole(speed) }),
    ...(isKnown(heading) && { trackRef: 'T', track: whole(heading) }),
    dateStamp: time.toISOString().slice(0, 10).replace(/-/g, ':'),
  };
}
