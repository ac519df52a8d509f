import { observableArray } from 'knockout';
import { type Image, ImageMeta } from '../../model/data/image';
import type { CaptureRule } from '../../settings/imageCapture';

/** A photo that a capture shows. */
export interface Photo extends Image {
  meta: ImageMeta;
  /** Name of the capture rule that defines the subject of the photo. */
  rule: string;
}

/** A slot: the room for photos of one subject. */
export class ImageElement {
  readonly images = observableArray<Photo>();

  constructor(
    readonly subject: string,
    /** The number of mandatory photos. */
    readonly minCount: number,
    readonly maxCount: number,
    /** Name of the capture rule that defines the slot. */
    readonly rule: string,
  ) {}
}

export type Acquisition = 'mandatory' | 'optional' | 'no';

/** Adds a display state to a photo. It is not enumerable, so it is not stored with the photo. */
export function addDisplayState(image: Image): Photo {
  const meta = { value: new ImageMeta(), configurable: true, writable: true };
  return Object.defineProperty(image, 'meta', meta) as Photo;
}

const isMandatory = ({ minCount }: ImageElement): boolean => minCount > 0;
const isMissing = ({ images, minCount }: ImageElement): boolean => images().length < minCount;
const hasRoom = ({ images, maxCount }: ImageElement): boolean => images().length < maxCount;

export function makeSlots(
  mandatory: CaptureRule['mandatory'],
  optional: CaptureRule['optional'] | undefined,
  rule: string,
): ImageElement[] {
  const slots = mandatory.map(({ subject, count }) => new ImageElement(subject, count, count, rule));
  return optional ? [...slots, new ImageElement(optional.subject, 0, optional.count, rule)] : slots;
}

/**
 * Puts stored photos into the slots for their subjects. If there is no room for some, they get a slot of their own,
 * which accepts no new ones.
 */
export function placePhotos(slots: ImageElement[], images: Image[], rule: string): ImageElement[] {
  const overflow = new ImageElement('', 0, 0, rule);
  for (const image of images) {
    const photo = addDisplayState(image);
    // Photos from the back-end have no rule.
    photo.rule ||= rule;
    const slot = slots.find((slot) => slot.subject === photo.subject && hasRoom(slot));
    (slot ?? overflow).images.push(photo);
  }
  return overflow.images().length > 0 ? [...slots, overflow] : slots;
}

export const photosOf = (slots: ImageElement[]): Photo[] =>
  ([] as Photo[]).concat(...slots.map(({ images }) => images()));

/** Returns the slot for the next photo. Mandatory photos come first. */
export function findNextSlot(slots: ImageElement[]): { acquire: Acquisition; slot?: ImageElement } {
  const missing = slots.find(isMissing);
  if (missing) return { acquire: 'mandatory', slot: missing };
  const free = slots.find(hasRoom);
  return free ? { acquire: 'optional', slot: free } : { acquire: 'no' };
}

const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0);

const selections: Record<string, (slot: ImageElement) => boolean> = {
  man: isMandatory,
  opt: (slot) => !isMandatory(slot),
  all: () => true,
};

/** @param selection "man" for mandatory photos, "opt" for the others, "all" */
export function countPhotos(slots: ImageElement[], kind: string, selection = ''): number {
  const selected = slots.filter(selections[selection] ?? (() => false));
  switch (kind) {
    case 'requiredImages':
      return sum(selected.map(({ maxCount }) => maxCount));
    case 'existingImages':
      return sum(selected.map(({ images }) => images().length));
    case 'missingImages':
      return sum(slots.filter(isMandatory).map(({ minCount, images }) => minCount - images().length));
    default:
      return 0;
  }
}

/**
 * Removes a photo from its slot. If it was mandatory, an optional photo of the same subject replaces it.
 *
 * @returns whether the photo was found, and the photo before it
 */
export function removeFromSlot(slots: ImageElement[], photo: Photo): { found: boolean; previous?: Photo } {
  const photos = photosOf(slots);
  const previous = photos[photos.indexOf(photo) - 1];
  const at = slots.findIndex(({ images }) => images.indexOf(photo) >= 0);
  if (at < 0) return { found: false };
  const slot = slots[at];
  slot.images.remove(photo);
  const next = slots[at + 1];
  if (isMissing(slot) && next?.subject === slot.subject && next.images().length > next.minCount)
    slot.images.push(next.images.shift() as Photo);
  return { found: true, previous };
}
