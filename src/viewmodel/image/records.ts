import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { Task } from '../../model/data/groupage/tasks';
import type { Image } from '../../model/data/image';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { SatisfactionRating } from '../../model/data/satisfactionRating';
import type { BaseTaskStatus } from '../../model/data/status/taskStatus';
import type { ImageVm } from '../imageVm';
import { ruleNameOf } from './ruleName';
import { photosOf, placePhotos } from './slots';

/** A record that keeps photos. */
interface Photographed {
  image: Image[];
}
type Records<Record> = OneOrMore<Record> | undefined;

/** The flags of a status that name capture rules; all other photos go by the flag "image". */
const flagNames: Record<string, string | undefined> = {
  DOCUMENTCAPTURE: 'docImage',
  GOODS: 'goodsImage',
};

const ruleOf = (contentType: string, status?: BaseTaskStatus): string =>
  contentType === 'PACKING_EXCHANGE'
    ? 'packing'
    : (status?.master.flags?.[flagNames[contentType] ?? 'image']?.rule ?? '');

/** Photos come from the record that they are for, and go back to it. Several records get the photos of the first. */
export const records = {
  /** @param rule counts instead of the one that the status of the first task names */
  getImagesFromItem(items: Records<Task>, contentType: string, rule?: string): true {
    const tasks = listOf(items);
    const status = tasks[0]?.currentStatus;
    this._load(ruleNameOf(rule || ruleOf(contentType, status)), contentType, tasks, status?.image ?? []);
    this.brandingData(tasks[0] ?? null);
    return true;
  },

  /** There is a capture, and the first task has such a photo. */
  existsImageTypeForItem(items: Records<Task>, contentType: string): boolean {
    const [task] = listOf(items);
    return this.data().length > 0 && !!task?.currentStatus.getImageByContentType(contentType);
  },

  getImagesFromVehicleCheck(statuses: Records<CheckStatus>, contentType: string): true {
    return this._load('vehicleCheck', contentType, listOf(statuses));
  },

  getImagesFromCheckList(statuses: Records<CheckStatus>, contentType: string): true {
    return this._load('vehicleCheck', contentType, listOf(statuses));
  },

  getImagesFromSatisfactionRating(
    ratings: Records<SatisfactionRating>,
    contentType = 'SATISFACTION_RATING',
    rule = '',
  ): true {
    this.brandingData(null);
    return this._load(ruleNameOf(rule), contentType, listOf(ratings));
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

  saveImagesToItem(items: Records<Task>): true {
    const tasks = listOf(items);
    this._save(tasks.map(({ currentStatus }) => currentStatus));
    for (const task of tasks) task.changed = true;
    return true;
  },

  /** Who calls it marks the tasks as changed. Copies of their statuses keep the photos. */
  deleteImageByContentType(items: Records<Task>, contentType: string): void {
    for (const { currentStatus } of listOf(items))
      if (currentStatus.getImageByContentType(contentType))
        currentStatus.image = currentStatus.image.filter((image) => image.contentType !== contentType);
  },

  saveImagesToVehicleCheck(statuses: Records<CheckStatus>): true {
    return this._save(listOf(statuses));
  },

  saveImagesToCheckList(statuses: Records<CheckStatus>): true {
    return this._save(listOf(statuses));
  },

  saveImagesToSatisfactionRating(ratings: Records<SatisfactionRating>): true {
    return this._save(listOf(ratings));
  },

  saveImagesToKeyValuePair(target: string, key: string): true {
    const pair = this._imagesOfPair(target, key);
    this._settle();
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
    for (const { id } of captured) this._shownIds.add(id);
    this.data(placePhotos(this.data(), captured, rule));
    this.calcImageState();
    return true;
  },

  _save(targets: readonly Photographed[]): true {
    this._settle();
    for (const target of targets) target.image = this._withCaptured(target.image);
    return true;
  },

  /** The photos are stored: what becomes of them later in this capture counts for all records that have them. */
  _settle(): void {
    for (const { id } of photosOf(this.data())) this._shownIds.add(id);
    this._keepPool();
  },

  /**
   * What the capture never showed stays: photos of other content types, and those that only a further record has. All
   * photos of a record are one series.
   */
  _withCaptured(stored: Image[]): Image[] {
    const seriesId = stored[0]?.seriesId || this.seriesId();
    const others = stored.filter(
      ({ contentType, id }) => contentType !== this.contentType() || !this._shownIds.has(id),
    );
    const images = [...others, ...photosOf(this.data())];
    for (const image of images) image.seriesId = seriesId;
    return images;
  },
} satisfies ThisType<ImageVm>;
