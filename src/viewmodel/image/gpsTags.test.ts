/*
 * Checks the way from a GeoPosition to the metadata of a JPEG: toGpsTags builds the values,
 * replaceGps writes them, and piexif reads the result back as an independent judge. The tests
 * cover rounding, values that are left out, metadata that must survive, and photos whose metadata
 * cannot be read or extended.
 */
import * as piexif from 'piexifjs';
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { replaceGps } from '../../core/exifGps';
import { GeoPosition } from '../../model/data/geoPosition';
import { toGpsTags } from './gpsTags';

const { GPSIFD: Gps, ImageIFD: Main, ExifIFD: Exif } = piexif;

/** A JPEG without a picture. */
const EMPTY_JPEG = 'data:image/jpeg;base64,/9j/2gAA/9k=';

/**
 * The fixed time applies unless coord has its own datetime. Everything else that is not given
 * keeps the default of GeoPosition.
 */
function positionAt(coord: object, quality: object = {}): GeoPosition {
  const position = new GeoPosition();
  Object.assign(position.coord, { datetime: moment.utc('2024-05-17T23:59:05Z') }, coord);
  Object.assign(position.quality, quality);
  return position;
}

const writeInto = async (photo: string, position: GeoPosition) =>
  piexif.load(await replaceGps(photo, toGpsTags(position)));

test('a photo contains the position, its time and its quality', async () => {
  // The heading and the number of satellites are 0 on purpose: zero is a known value and must be
  // written, not treated as missing. The signs of the coordinates and the altitude move into the
  // reference tags, and 49.6 is rounded to 50.
  const coord = { latitude: -33.5, longitude: 151.25, altitude: -12.4, speed: 49.6, heading: 0 };
  const { GPS } = await writeInto(
    EMPTY_JPEG,
    positionAt(coord, { typeOfFix: 1, nrOfSatellites: 0, hdop: 1.2 }),
  );
  expect(GPS).toEqual({
    [Gps.GPSVersionID]: [2, 2, 0, 0],
    [Gps.GPSLatitudeRef]: 'S',
    [Gps.GPSLatitude]: [
      [33, 1],
      [30, 1],
      [0, 10_000],
    ],
    [Gps.GPSLongitudeRef]: 'E',
    [Gps.GPSLongitude]: [
      [151, 1],
      [15, 1],
      [0, 10_000],
    ],
    [Gps.GPSAltitudeRef]: 1,
    [Gps.GPSAltitude]: [12, 1],
    [Gps.GPSTimeStamp]: [
      [23, 1],
      [59, 1],
      [5, 1],
    ],
    [Gps.GPSSatellites]: '0',
    [Gps.GPSStatus]: 'V',
    [Gps.GPSMeasureMode]: '2',
    [Gps.GPSDOP]: [1, 1],
    [Gps.GPSSpeedRef]: 'K',
    [Gps.GPSSpeed]: [50, 1],
    [Gps.GPSTrackRef]: 'T',
    [Gps.GPSTrack]: [0, 1],
    [Gps.GPSDateStamp]: '2024:05:17',
  });
});

test('values that the position lacks are left out of the photo', async () => {
  // Just below a full degree: the seconds must not be rounded up to 60.
  const { GPS } = await writeInto(EMPTY_JPEG, positionAt({ latitude: 9.99999999, longitude: -0.000001 }));
  // 9.99999999 degrees are 359,999,999.64 parts of 1/10,000 second. They are rounded before the
  // split into degrees, minutes and seconds, which gives exactly 10 degrees. The longitude comes
  // to 36 such parts.
  expect(GPS).toMatchObject({
    [Gps.GPSLatitude]: [
      [10, 1],
      [0, 1],
      [0, 10_000],
    ],
    [Gps.GPSLongitudeRef]: 'W',
    [Gps.GPSLongitude]: [
      [0, 1],
      [0, 1],
      [36, 10_000],
    ],
  });
  // Version, time, date, status, and a value with its reference for each of the two coordinates.
  expect(Object.keys(GPS ?? {})).toHaveLength(8);
});

test('the data that the camera has written stay in the photo, except for the position', async () => {
  const written = {
    '0th': { [Main.Make]: 'Camera', [Main.Orientation]: 6, [Main.Copyright]: 'Somebody' },
    Exif: { [Exif.MakerNote]: 'notes of the maker' },
    GPS: { [Gps.GPSLatitudeRef]: 'N', [Gps.GPSDestBearing]: [90, 1] },
  };
  const photo = piexif.insert(piexif.dump(written), EMPTY_JPEG);
  // The position is written twice, so that the second one has to replace tags of replaceGps itself
  // as well as those of the camera.
  const twice = await replaceGps(photo, toGpsTags(positionAt({ latitude: 1, longitude: 1 })));
  const { '0th': main, Exif: exif, GPS } = await writeInto(twice, positionAt({ latitude: -1, longitude: 1 }));
  expect(main).toMatchObject(written['0th']);
  expect(exif).toEqual(written.Exif);
  expect(GPS).toMatchObject({ [Gps.GPSLatitudeRef]: 'S' });
  // The old GPS data are replaced as a whole, not merged: a tag that the new position lacks must
  // not survive.
  expect(GPS).not.toHaveProperty(String(Gps.GPSDestBearing));
});

test('the data of a photo can be read in both byte orders', async () => {
  const upsideDown = '\x01\0\x12\x01\x03\0\x01\0\0\0\x03\0\0\0\0\0\0\0';
  // The metadata are put together by hand in the order marked "II", because piexif.dump writes the
  // other one, "MM".
  const photo = piexif.insert(`Exif\0\0II*\0\x08\0\0\0${upsideDown}`, EMPTY_JPEG);
  const { '0th': main, GPS } = await writeInto(photo, positionAt({ latitude: 1.5, longitude: 1 }));
  expect(main).toMatchObject({ [Main.Orientation]: 3 });
  expect(GPS).toMatchObject({
    [Gps.GPSLatitudeRef]: 'N',
    [Gps.GPSLatitude]: [
      [1, 1],
      [30, 1],
      [0, 10_000],
    ],
    [Gps.GPSDateStamp]: '2024:05:17',
  });
});

test('a photo with damaged or full metadata is kept, and only JPEGs are accepted', async () => {
  const here = toGpsTags(positionAt({ latitude: 1, longitude: 1 }));
  const damaged = piexif.insert('Exif\0\0II*\0\xff\xff\0\0', EMPTY_JPEG);
  // Unreadable metadata do not prevent the position from being written.
  expect(piexif.load(await replaceGps(damaged, here)).GPS).toHaveProperty(String(Gps.GPSLatitude));
  // A JPEG segment holds less than 64 KB. The padding leaves no room for the GPS tags, so the
  // photo has to come back unchanged.
  const full = piexif.insert(`${piexif.dump({ '0th': {} })}${' '.repeat(65_500)}`, EMPTY_JPEG);
  expect(await replaceGps(full, here)).toBe(full);
  await expect(replaceGps('data:image/png;base64,iVBORw0KGgo=', here)).rejects.toThrow(
    'The picture is no JPEG',
  );
});
