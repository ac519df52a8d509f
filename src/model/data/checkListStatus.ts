import { CheckStatus } from './checkStatus';
import type { Image } from './image';

export { EditState } from '../utils/appConstants';
export { ReasonCodeElement } from './checkStatus';

/** One recorded status of a check list: a defect, or that something is in order. Clones share the photo list. */
export class CheckListStatus extends CheckStatus {
  dbId = 0;
  vehicleId = 0;
  _image: Image[] | null = null;

  protected photos(): Image[] {
    return this._image ?? [];
  }

  protected storePhotos(photos: Image[]): void {
    this._image = photos;
  }
}
