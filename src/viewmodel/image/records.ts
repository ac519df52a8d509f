import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { Image } from '../../model/data/image';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { SatisfactionRating } from '../../model/data/satisfactionRating';
import type { BaseTaskStatus } from '../../model/data/status/taskStatus';
import type { ImageVm } from '../imageVm';
import { ruleNameOf } from './ruleName';
import { photosOf, placePhotos } from './slots';

/** A record with photos. */
interface Photographed {
  image: Image[];
}
type Records<Record> = OneOrMore<Record> | undefined;

/** The flags of a status that contain the capture rules, by content type. All other types use the flag "image". */
const flagNames: Record<string, string | undefined> = {
  DOCUMENTCAPTURE: 'docImage',
  GOODS: 'goodsImage',
};

const ruleOf = (contentType: string, status?: BaseTaskStatus): string =>
  contentType === 'PACKING_EXCHANGE'
    ? 'packing'
    : (status?.master.flags?.[flagNames[contentType] ?? 'image']?.rule ?? '');

/**
 * Loads the photos of a record, and saves them to it. If there are several records, the photos of the first one are
 * saved to all of them.
 */
export const records = {
  /** @param rule the name of a rule that replaces the one in the status of the first task */
  getImagesFromItem(items: Records<Task>, contentType: string, rule?: string): true {
    const tasks = listOf(items);
    const status = tasks[0]?.currentStatus;
    this._load(ruleNameOf(rule || ruleOf(contentType, status)), contentType, tasks, status?.image ?? []);
    this.brandingData(tasks[0] ?? null);
    return true;
  },

  /** Whether a capture has begun and the first task has a photo of this type. */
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

  /**
   * Deletes photos from the current statuses, but not from copies of them. The caller has to mark the tasks as changed.
   */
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
    this._rememberSaved();
    pair(this._withCaptured(pair() ?? []));
    return true;
  },

  _imagesOfPair(target: string, key: string) {
    return this.baseVm.getKeyValuePairObservable(target, key, 'imageList');
  },

  /** Starts a capture with the stored photos. */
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
    this._rememberSaved();
    for (const target of targets) target.image = this._withCaptured(target.image);
    return true;
  },

  /**
   * Remembers the ids of the saved photos. If the driver deletes such a photo later in this capture, the next save also
   * deletes it from all records.
   */
  _rememberSaved(): void {
    for (const { id } of photosOf(this.data())) this._shownIds.add(id);
    this._rememberUsedPhotos();
  },

  /**
   * Returns the photos for a record: the photos of the capture, and stored photos that were never shown in the capture.
   * Stored photos are not shown if they have another content type, or if only a second or later record has them. All
   * photos of a record get the same series id.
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
