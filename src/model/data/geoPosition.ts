import { JSONProperty } from '../../core/json';
import { cloned, copyOf } from './copy';
import { GeoCoord, GeoQuality } from './geoQuality';

export class GeoPosition {
  /** Row of the track table; 0: not stored. */
  dbId = 0;
  @JSONProperty(GeoCoord) coord = new GeoCoord();
  @JSONProperty(GeoQuality) quality = new GeoQuality();
  /** When the position arrived, in milliseconds, by the device's clock. 0 if it was not measured live. */
  systemTime = 0;

  isValid(): boolean {
    return this.coord.datetimeScalar > 0;
  }

  hasFix(): boolean {
    return this.quality.typeOfFix > 0;
  }

  clone(): this {
    return copyOf(this, { coord: cloned, quality: cloned });
  }
}
