import { type DateTime, moment } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { cloned, copyOf, notCopied } from './copy';
import { Image } from './image';
import { TypedRecord } from './typedRecord';

/** The branch or the driver who has an item. In data from the back-end, the driver's number is in `driverId`. */
export interface ItemHolder {
  branch?: { no: string };
  driver?: { no: string } | { driverId: string };
}

/** The hand-over of an item. */
export class ItemManagementTransaction extends TypedRecord {
  addInfo: unknown = null;
  destination: ItemHolder | null = null;
  source: ItemHolder | null = null;
  item: { no: string; type: string } | null = null;
  signers: unknown[] | null = null;
  _image: Image[] | null = null;
  @defineProperty('DateTime') timestamp!: DateTime;

  constructor(timestamp: DateTime = moment()) {
    super();
    this.timestamp = timestamp;
  }

  @JSONProperty([Image])
  get image(): Image[] {
    return this._image ?? [];
  }

  set image(images: Image[]) {
    if (Array.isArray(images)) this._image = images;
  }

  /** Clones the hand-over, with the present time. */
  clone(): this {
    return copyOf(this, { image: cloned, timestamp: notCopied });
  }
}
