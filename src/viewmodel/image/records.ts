import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { CheckListStatus } from '../../model/data/checkListStatus';
import type { Image } from '../../model/data/image';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { SatisfactionRating } from '../../model/data/satisfactionRating';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { ImageVm } from '../imageVm';
import { photosOf, placePhotos } from './slots';

/** A record that keeps photos. */
interface Photographed {
  image: Image[];
}
type Records<Record> = OneOrMore<Record> | undefined;

const withoutPath = (rule: string): string => rule.replace(/^imageCapture\/rules\//, '');

/** Photos come from the record that they are for, and go back to it. Several records get the photos of the first. */
export const records = {
  getImagesFromVehicleCheck(statuses: Records<VehicleCheckStatus>, contentType: string): true {
    return this._load('vehicleCheck', contentType, listOf(statuses));
  },

  getImagesFromCheckList(statuses: Records<CheckListStatus>, contentType: string): true {
    return this._load('vehicleCheck', contentType, listOf(statuses));
  },

  getImagesFromSatisfactionRating(
    ratings: Records<SatisfactionRating>,
    contentType = 'SATISFACTION_RATING',
    rule = '',
  ): true {
    return this._load(withoutPath(rule), contentType, listOf(ratings));
  },

  getImagesFromLoadingUnit(units: Records<LoadingUnit>, contentType: string): true {
    const items = listOf(units);
    return this._load(
      'loadingUnit',
      contentType,
      items,
      items[0]?.images.map((image) => image.clone()),
    );
  },

  getImagesFromKeyValuePair(target: string, key: string, contentType: string, rule: string): true {
    const images = this._imagesOfPair(target, key)() ?? [];
    return this._load(
      rule,
      contentType,
      [],
      images.map((image) => image.clone()),
    );
  },

  saveImagesToVehicleCheck(statuses: Records<VehicleCheckStatus>): true {
    return this._save(listOf(statuses));
  },

  saveImagesToCheckList(statuses: Records<CheckListStatus>): true {
    return this._save(listOf(statuses));
  },

  saveImagesToSatisfactionRating(ratings: Records<SatisfactionRating>): true {
    return this._save(listOf(ratings));
  },

  saveImagesToKeyValuePair(target: string, key: string): true {
    const pair = this._imagesOfPair(target, key);
    pair(this._withCaptured(pair() ?? []));
    return true;
  },

  _imagesOfPair(target: string, key: string) {
    return this.baseVm.getKeyValuePairObservable(target, key, 'imageList');
  },

  /** Starts a capture with the photos that are there. */
  _load(
    rule: string,
    contentType: string,
    items: readonly unknown[],
    images: Image[] = (items[0] as Photographed | undefined)?.image ?? [],
  ): true {
    this._startCapture(rule, contentType, items);
    const captured = images.filter((image) => image.contentType === this.contentType());
    this.data(placePhotos(this.data(), captured, rule));
    this.calcImageState();
    return true;
  },

  _save(targets: readonly Photographed[]): true {
    for (const target of targets) target.image = this._withCaptured(target.image);
    return true;
  },

  /** Photos of other content types stay. All photos of a record are one series. */
  _withCaptured(stored: Image[]): Image[] {
    const seriesId = stored[0]?.seriesId || this.seriesId();
    const others = stored.filter((image) => image.contentType !== this.contentType());
    const images = [...others, ...photosOf(this.data())];
    for (const image of images) image.seriesId = seriesId;
    return images;
  },
} satisfies ThisType<ImageVm>;
