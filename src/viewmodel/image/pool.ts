import { moment } from '../../core/date';
import type { Image } from '../../model/data/image';
import type { ImageVm } from '../imageVm';
import { addDisplayState } from './slots';

/** The pool: photos of work that was cancelled. The driver can choose them instead of taking new ones. */
export const pool = {
  /** Loads the pool, unless it is already loaded. Returns the number of loaded photos. */
  async loadImagesFromPool(): Promise<number> {
    if (this.imagePoolOriginal.length > 0) return 0;
    this.imagePoolOriginal = await this.model.loadImagesFromPool();
    this._offerPool();
    return this.imagePoolOriginal.length;
  },

  /** Offers all photos of the pool that no record has, even if they were chosen in a cancelled capture. */
  _offerPool(): void {
    const free = this.imagePoolOriginal.filter(({ id }) => !this._takenFromPool.has(id));
    this.imagePool(free.map((image) => addDisplayState(image.clone())));
  },

  /**
   * Called when photos are saved to records. From now on, all photos of the pool that are missing in `imagePool` count
   * as used.
   */
  _rememberUsedPhotos(): void {
    const offered = this.imagePool().map(({ id }) => id);
    const taken = this.imagePoolOriginal.filter(({ id }) => !offered.includes(id));
    this._takenFromPool = new Set(taken.map(({ id }) => id));
  },

  /** Removes a photo from the offered ones. */
  removePoolImage(id: string): void {
    const image = this.imagePool().find((image) => image.id === id);
    if (image) this.imagePool.remove(image);
  },

  deleteOldImagesFromPool(): Promise<void> {
    const { maxAgeOfImagePoolData } = this.mdSettings.getSettings('maintenanceTasks');
    return this.model.deleteOldImagesFromPool(moment().subtract(maxAgeOfImagePoolData, 'minutes'));
  },

  deleteAllImagesFromPool(): Promise<void> {
    return this.model.deleteOldImagesFromPool(moment());
  },

  /** Offers a deleted photo again, if it came from the pool. */
  _offerAgain(image: Image): void {
    const isSame = (other: Image) => other.equals(image);
    const original = this.imagePoolOriginal.find(isSame);
    if (!original || this.imagePool().some(isSame)) return;
    this.imagePool.push(addDisplayState(original.clone()));
    this.imagePool.sort((a, b) => a.datetime.valueOf() - b.datetime.valueOf());
  },
} satisfies ThisType<ImageVm>;
