import { observableArray } from 'knockout';
import { type Image, ImageMeta } from '../../model/data/image';
import type { CaptureRule } from '../../settings/imageCapture';

/** A photo that a capture shows. */
export interface Photo extends Image {
  meta: ImageMeta;
  /** The capture rule that knows its subject. */
  rule: string;
}

/** Room for photos of one subject. */
export class ImageElement {
  readonly images = observableArray<Photo>();

  constructor(
    readonly subject: string,
    /** Photos that have to be there. */
    readonly minCount: number,
    readonly maxCount: number,
    /** The capture rule that asks for them. */
    readonly rule: string,
  ) {}
}

export type Acquisition = 'mandatory' | 'optional' | 'no';

/** The display state belongs to the screen: it is stored with no record. */
export function show(image: Image): Photo {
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

/** Puts stored photos where they belong. Those that fit nowhere get a slot of their own, which takes no new ones. */
export function placePhotos(slots: ImageElement[], images: Image[], rule: string): ImageElement[] {
  const overflow = new ImageElement('', 0, 0, rule);
  for (const image of images) {
    const photo = show(image);
    // Photos of the back-end name none.
    photo.rule ||= rule;
    const slot = slots.find((slot) => slot.subject === photo.subject && hasRoom(slot));
    (slot ?? overflow).images.push(photo);
  }
  return overflow.images().length > 0 ? [...slots, overflow] : slots;
}

export const photosOf = (slots: ImageElement[]): Photo[] =>
  ([] as Photo[]).concat(...slots.map(({ images }) => images()));

/** Where the next photo goes; what is mandatory comes first. */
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
 * Takes a photo out of its slot. When it was mandatory, one of the same subject that was taken besides moves up.
 *
 * @returns whether the photo was there, and the one before it
 */
export function takeOut(slots: ImageElement[], photo: Photo): { found: boolean; previous?: Photo } {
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
