import { observableArray } from 'knockout';
import { CheckStatus } from './checkStatus';
import type { Image } from './image';

export { EditState } from '../utils/appConstants';

/** One recorded status of a vehicle check. A clone has a photo list of its own, with the same photos. */
export class VehicleCheckStatus extends CheckStatus {
  _image = observableArray<Image>();

  protected photos(): Image[] {
    return this._image();
  }

  protected storePhotos(photos: Image[]): void {
    this._image(photos);
  }
}
