import { changeExif } from './exif';

/** A fraction of whole numbers. */
export type Rational = [numerator: number, denominator: number];

/** The numbers of the GPS tags, in the order that a directory needs. */
const tagNumbers = {
  version: 0,
  latitudeRef: 1,
  latitude: 2,
  longitudeRef: 3,
  longitude: 4,
  altitudeRef: 5,
  altitude: 6,
  timeStamp: 7,
  satellites: 8,
  status: 9,
  measureMode: 10,
  precision: 11,
  speedRef: 12,
  speed: 13,
  trackRef: 14,
  track: 15,
  dateStamp: 29,
};
type TagName = keyof typeof tagNumbers;
const tagNames = Object.keys(tagNumbers) as TagName[];

/** A text, bytes or fractions. */
type GpsValue = string | Uint8Array | Rational[];
export type GpsTags = { [Name in TagName]?: GpsValue };

const BYTE = 1;
const ASCII = 2;
const LONG = 4;
const RATIONAL = 5;
const GPS_POINTER = 0x8825;
const ENTRY_LENGTH = 12;

/** EXIF data without any entry: a header and an empty main directory. */
const EMPTY = Uint8Array.of(0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 0, 0, 0, 0, 0);

const concat = (parts: number[][]): number[] => ([] as number[]).concat(...parts);

/** Returns functions that encode directories in the byte order of one picture. */
function createEncoder(isLittleEndian: boolean) {
  const encode = (value: number, size: number): number[] => {
    const bytes = Array.from({ length: size }, (_, index) => (value >>> (8 * index)) & 0xff);
    return isLittleEndian ? bytes : bytes.reverse();
  };
  const short = (value: number) => encode(value, 2);
  const long = (value: number) => encode(value, 4);

  const encodeValue = (value: GpsValue): [type: number, count: number, bytes: number[]] => {
    if (value instanceof Uint8Array) return [BYTE, value.length, Array.from(value)];
    if (typeof value !== 'string')
      return [RATIONAL, value.length, concat(value.map((part) => concat(part.map(long))))];
    const text = Array.from(`${value}\0`, (char) => char.charCodeAt(0));
    return [ASCII, text.length, text];
  };

  return {
    short,
    long,
    entry: (tag: number, type: number, count: number, content: number[]): number[] => [
      ...short(tag),
      ...short(type),
      ...long(count),
      ...content,
    ],

    /**
     * @param at the position of the directory; values that are too long for an entry follow it, and the entry contains
     * their position
     */
    gpsDirectory(tags: GpsTags, at: number): number[] {
      const names = tagNames.filter((name) => name in tags);
      const valuesAt = at + 2 + ENTRY_LENGTH * names.length + 4;
      const values: number[] = [];
      const entries = names.map((name) => {
        const [type, count, bytes] = encodeValue(tags[name] as GpsValue);
        const isShort = bytes.length <= 4;
        const content = isShort ? [...bytes, 0, 0, 0].slice(0, 4) : long(valuesAt + values.length);
        if (!isShort) values.push(...bytes, ...(bytes.length % 2 ? [0] : []));
        return this.entry(tagNumbers[name], type, count, content);
      });
      return [...short(names.length), ...concat(entries), ...long(0), ...values];
    },
  };
}

/**
 * Adds a GPS directory, or replaces the old one. All other data keep their positions, because the notes of the camera's
 * maker may refer to positions. So the new directories are added at the end.
 */
function addDirectory(directories: Uint8Array, tags: GpsTags): Uint8Array {
  const view = new DataView(directories.buffer, directories.byteOffset, directories.length);
  const isLittleEndian = view.getUint16(0) === 0x4949;
  const encoder = createEncoder(isLittleEndian);
  const main = view.getUint32(4, isLittleEndian) + 2;
  const end = main + ENTRY_LENGTH * view.getUint16(main - 2, isLittleEndian);
  const next = view.getUint32(end, isLittleEndian);
  const before: number[] = [];
  const after: number[] = [];
  for (let at = main; at < end; at += ENTRY_LENGTH) {
    const tag = view.getUint16(at, isLittleEndian);
    if (tag !== GPS_POINTER)
      (tag < GPS_POINTER ? before : after).push(...directories.subarray(at, at + ENTRY_LENGTH));
  }
  const count = (before.length + after.length) / ENTRY_LENGTH + 1;
  const newMain = directories.length + (directories.length % 2);
  const gps = newMain + 2 + ENTRY_LENGTH * count + 4;
  const added = [
    ...encoder.short(count),
    ...before,
    ...encoder.entry(GPS_POINTER, LONG, 1, encoder.long(gps)),
    ...after,
    ...encoder.long(next),
    ...encoder.gpsDirectory(tags, gps),
  ];
  const changed = new Uint8Array(newMain + added.length);
  changed.set(directories);
  changed.set(encoder.long(newMain), 4);
  changed.set(added, newMain);
  return changed;
}

/** Returns the JPEG with these GPS data instead of its own. All other data of the camera stay. */
export const replaceGps = (jpeg: string, tags: GpsTags): Promise<string> =>
  changeExif(jpeg, (directories = EMPTY) => {
    try {
      return addDirectory(directories, tags);
    } catch {
      // The directory is damaged and nobody can read it, so the photo gets a new one.
      return addDirectory(EMPTY, tags);
    }
  });
