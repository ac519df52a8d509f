import { GeoDistance } from '../data/geoDistance';

interface Point {
  latitude: number;
  longitude: number;
}

/** @param radius in metres; a point at exactly this distance is outside */
export function isInsideOfCircle(
  centreLatitude: number,
  centreLongitude: number,
  latitude: number,
  longitude: number,
  radius: number,
): boolean {
  const distance = new GeoDistance();
  return distance.distanceBetweenPositions(centreLatitude, centreLongitude, latitude, longitude) < radius;
}

/**
 * Whether the point is inside of the polygon. Counts how often the edges wind around the point. The last corner is
 * joined to the first.
 */
export function isInsideOfPolygon(latitude: number, longitude: number, corners: readonly Point[]): boolean {
  let windings = 0;
  let a = corners[corners.length - 1];
  for (const b of corners) {
    const isAbove = b.longitude >= longitude;
    if (a!.longitude >= longitude !== isAbove) {
      const side =
        (b.latitude - a!.latitude) * (b.longitude - longitude) -
        (b.longitude - a!.longitude) * (b.latitude - latitude);
      if (side <= 0 && isAbove) windings++;
      else if (side > 0 && !isAbove) windings--;
    }
    a = b;
  }
  return windings !== 0;
}
