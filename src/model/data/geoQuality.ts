import { type DateTime, moment, parseDateTime } from '../../core/date';
import { copyOf } from './copy';
import { GeoDistance } from './geoDistance';

/** A measured position, with altitude, direction and speed. */
export class GeoCoord {
  latitude = 0;
  longitude = 0;
  altitude: number | null = null;
  heading: number | null = null;
  /** In km/h. */
  speed: number | null = null;
  /** When the position was measured, in Unix seconds. 0 if there is no position. */
  datetimeScalar = 0;

  get datetime(): DateTime {
    return moment.unix(this.datetimeScalar);
  }

  /** Sets the time. Numbers are Unix seconds, and invalid times are ignored. */
  set datetime(value: DateTime | Date | number | string) {
    const time =
      typeof value === 'number'
        ? moment.unix(value)
        : typeof value === 'string'
          ? parseDateTime(value)
          : moment(value ?? null);
    if (time.isValid()) this.datetimeScalar = time.unix();
  }

  distanceTo(latitude: number, longitude: number): number {
    return new GeoDistance().distanceBetweenPositions(this.latitude, this.longitude, latitude, longitude);
  }

  clone(): this {
    return copyOf(this);
  }
}

/** How exact a measured position is. -1 stands for "not known". */
export class GeoQuality {
  /** How the position was measured: 0 not at all, 1 by GPS, 2 by differential GPS. */
  typeOfFix = 0;
  accuracyInMeters = -1;
  nrOfSatellites = -1;
  hdop = -1;

  clone(): this {
    return copyOf(this);
  }
}
