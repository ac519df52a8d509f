import { base64ToUint8, uint8ToBase64 } from './base64';

const START_OF_SCAN = 0xda;
const APP1 = 0xe1;
const EXIF = 'Exif\0\0';
/** Length of the segment's header, which is followed by the directories. */
const HEADER_LENGTH = 4 + EXIF.length;
const LONGEST_SEGMENT = 0xffff;
const ORIENTATION = 0x0112;

/** Returns the bytes of a picture from its address or data URI. */
async function readBytes(uri: string): Promise<Uint8Array<ArrayBuffer>> {
  if (!uri.startsWith('data:')) return new Uint8Array(await (await fetch(uri)).arrayBuffer());
  const comma = uri.indexOf(',');
  return base64ToUint8(uri.slice(0, comma).endsWith(';base64') ? uri.slice(comma + 1) : '');
}

/** Returns the EXIF segment of a JPEG, or undefined if the picture has none. */
function findExifSegment(bytes: Uint8Array<ArrayBuffer>): DataView<ArrayBuffer> | undefined {
  const view = new DataView(bytes.buffer);
  let at = 2;
  while (at + HEADER_LENGTH <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== START_OF_SCAN) {
    const end = at + 2 + view.getUint16(at + 2);
    const name = String.fromCharCode(...bytes.subarray(at + 4, at + HEADER_LENGTH));
    if (bytes[at + 1] === APP1 && name === EXIF && end <= bytes.length)
      return new DataView(bytes.buffer, at, end - at);
    at = end;
  }
  return undefined;
}

/** Sets the orientation to upright. Nothing else in the segment changes. */
function resetOrientation(segment: DataView): void {
  const little = segment.getUint16(HEADER_LENGTH) === 0x4949;
  const directory = HEADER_LENGTH + segment.getUint32(HEADER_LENGTH + 4, little);
  const end = directory + 2 + 12 * segment.getUint16(directory, little);
  for (let entry = directory + 2; entry < end; entry += 12)
    if (segment.getUint16(entry, little) === ORIENTATION) segment.setUint16(entry + 8, 1, little);
}

/** Whether the web view rotates a photo by its orientation when it draws it. Old web views do not. */
const drawsUpright = (): boolean =>
  getComputedStyle(document.documentElement).getPropertyValue('image-orientation') === 'from-image';

/**
 * Returns the EXIF segment of the photo `source`, for a picture that was drawn from it. If drawing has rotated the
 * photo, the orientation is set to upright.
 */
export async function readExifForRedrawn(source: string): Promise<DataView<ArrayBuffer> | undefined> {
  const segment = findExifSegment(await readBytes(source));
  try {
    if (segment && drawsUpright()) resetOrientation(segment);
  } catch {
    // A damaged directory has no readable orientation. The photo is stored all the same.
  }
  return segment;
}

/** Returns the JPEG with an EXIF segment in the right place, directly after the start marker. */
export const insertExif = (jpeg: Blob, segment: DataView<ArrayBuffer>): Blob =>
  new Blob([jpeg.slice(0, 2), segment, jpeg.slice(2)], { type: jpeg.type });

/**
 * Returns the JPEG with changed EXIF directories.
 *
 * @param change returns the new directories; it gets the old ones, or undefined if there are none
 */
export async function changeExif(
  uri: string,
  change: (directories?: Uint8Array) => Uint8Array,
): Promise<string> {
  const jpeg = await readBytes(uri);
  if (jpeg[0] !== 0xff || jpeg[1] !== 0xd8) throw new Error('The picture is no JPEG');
  const segment = findExifSegment(jpeg);
  const start = segment?.byteOffset ?? 2;
  const end = start + (segment?.byteLength ?? 0);
  const directories = change(segment && jpeg.subarray(start + HEADER_LENGTH, end));
  const length = HEADER_LENGTH - 2 + directories.length;
  // The small preview picture in a segment can fill it to its limit. Then there is no room for a change, and the photo
  // stays unchanged.
  if (length > LONGEST_SEGMENT) return uri;
  const header = [0xff, APP1, length >> 8, length & 0xff, ...Array.from(EXIF, (char) => char.charCodeAt(0))];
  const parts = [jpeg.subarray(0, start), header, directories, jpeg.subarray(end)];
  const changed = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    changed.set(part, at);
    at += part.length;
  }
  return `data:image/jpeg;base64,${uint8ToBase64(changed)}`;
}
