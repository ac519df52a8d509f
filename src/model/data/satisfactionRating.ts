import { JSONProperty } from '../../core/json';
import { EditState } from '../utils/appConstants';
import { copyOf } from './copy';
import { type Demand, editStateOf } from './editStates';
import { findImage, Image } from './image';
import { defineObserved } from './observed';

export { EditState } from '../utils/appConstants';

/** One question of a customer survey, with the rating, a remark and photos. */
export class SatisfactionRating {
  /** The code of the question. */
  code = '';
  rating!: number;
  /** Whether a remark and photos are mandatory or optional besides the rating. Many questions have no such flags. */
  flags: { remark?: Demand; image?: Demand; [name: string]: unknown } | null | undefined = {};
  _remark: string | null = null;
  editStateRemark: EditState = EditState.NO;
  _image: Image[] | null = null;
  editStateImage: EditState = EditState.NO;

  constructor() {
    defineObserved(this, 'rating', 0);
  }

  get remark(): string {
    return this._remark ?? '';
  }

  set remark(text: string) {
    if (typeof text !== 'string') return;
    this._remark = text || null;
    this.calcRemarkState();
  }

  @JSONProperty([Image])
  get image(): Image[] {
    return this._image ?? [];
  }

  set image(images: Image[]) {
    if (!Array.isArray(images)) return;
    this._image = images;
    this.calcImageState();
  }

  calcEditState(): void {
    this.calcRemarkState();
    this.calcImageState();
  }

  calcRemarkState(): void {
    this.editStateRemark = editStateOf(this.remark !== '', this.flags?.remark);
  }

  calcImageState(): void {
    // Photos that are taken for a rating have the type "SATISFACTION_RATING".
    const isPresent = ['DAMAGE', 'SATISFACTION_RATING'].some((type) => this.getImageByContentType(type));
    this.editStateImage = editStateOf(isPresent, this.flags?.image);
  }

  getImageByContentType(type: string): Image | null {
    return findImage(this.image, 'contentType', type);
  }

  getImageBySubject(subject: string): Image | null {
    return findImage(this.image, 'subject', subject);
  }

  /** Clones the rating, but shares its photos. */
  clone(): this {
    return copyOf(this);
  }
}
