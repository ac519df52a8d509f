import { copyOf } from './copy';

const METRES_PER_DEGREE = 111320;

/** A flat-earth vector in metres from one point to another: exact enough for the distances of a drive. */
export class GeoDistance {
  /** The distance from west to east; negative if the second point is further west. */
  xDistanceInMeters = 0;
  /** The distance from south to north; negative if the second point is further south. */
  yDistanceInMeters = 0;
  xyDistanceInMeters = 0;
  xySquareDistanceInMeters = 0;

  distanceBetweenPositions(
    latitude1: number,
    longitude1: number,
    latitude2: number,
    longitude2: number,
  ): number {
    const meanLatitude = (((latitude1 + latitude2) / 2) * Math.PI) / 180;
    const x = (longitude2 - longitude1) * METRES_PER_DEGREE * Math.cos(meanLatitude);
    const y = (latitude2 - latitude1) * METRES_PER_DEGREE;
    this.xDistanceInMeters = x;
    this.yDistanceInMeters = y;
    this.xySquareDistanceInMeters = x * x + y * y;
    this.xyDistanceInMeters = Math.sqrt(this.xySquareDistanceInMeters);
    return this.xyDistanceInMeters;
  }

  /**
   * Returns the squared distance of a point from the straight line along the vector. The point is given in metres from
   * the vector's start.
   */
  squareDistanceToPoint(px: number, py: number): number {
    const { xDistanceInMeters: x, yDistanceInMeters: y, xySquareDistanceInMeters: square } = this;
    // A vector without length has no direction, so the distance from its start counts.
    const k = square === 0 ? 0 : (px * x + py * y) / square;
    return (px - x * k) ** 2 + (py - y * k) ** 2;
  }

  clone(): this {
    return copyOf(this);
  }
}
