import { observable } from 'knockout';
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { copiedList, copyOf } from './copy';
import { ListMeta } from './listMeta';
import { defineObserved } from './observed';
import { TypedRecord } from './typedRecord';

/** A circle on the picture, in its pixels, as the back-end sends it. */
export interface ImageMarking {
  X: number;
  Y: number;
  Radius: number;
}

/** One photo or picture that is kept with a record. */
export class Image extends TypedRecord {
  id = '';
  /** Id that all photos of one item share. */
  seriesId = '';
  @defineProperty('DateTime') datetime!: DateTime;
  /** The picture as a data URL. */
  content!: string;
  contentType = 'DAMAGE';
  subject = 'LABEL';
  markingList: ImageMarking[] = [];

  constructor() {
    super();
    defineObserved(this, 'content', '');
  }

  equals(other: Image): boolean {
    return this.id === other.id;
  }

  getType(): string {
    return 'image';
  }

  /** Clones the picture. If it has no time, the clone gets the present time. */
  clone(): this {
    const copy = copyOf(this, { markingList: copiedList });
    copy.datetime = this.datetime;
    return copy;
  }
}

/** Returns the first photo with this content type or subject. */
export const findImage = (images: Image[], key: 'contentType' | 'subject', value: string): Image | null =>
  images.find((image) => image[key] === value) ?? null;

/** Display state of an image in a list. */
export class ImageMeta extends ListMeta {
  /** Running number in the capture list, from 0. */
  index = observable<number | undefined>(undefined);
}
