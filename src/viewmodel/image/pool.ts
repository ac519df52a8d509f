import { moment } from '../../core/date';
import type { Image } from '../../model/data/image';
import type { ImageVm } from '../imageVm';
import { show } from './slots';

/** Photos of work that was broken off. They can be chosen again instead of being taken anew. */
export const pool = {
  /** Gives the number of photos that are new on the list. */
  async loadImagesFromPool(): Promise<number> {
    if (this.imagePoolOriginal.length > 0) return 0;
    this.imagePoolOriginal = await this.model.loadImagesFromPool();
    this._offerPool();
    return this.imagePoolOriginal.length;
  },

  /** All that no record has got. What was chosen for a capture that was given up is among them. */
  _offerPool(): void {
    const free = this.imagePoolOriginal.filter(({ id }) => !this._takenFromPool.has(id));
    this.imagePool(free.map((image) => show(image.clone())));
  },

  /** What is no longer on the list belongs to records now. */
  _keepPool(): void {
    const offered = this.imagePool().map(({ id }) => id);
    const taken = this.imagePoolOriginal.filter(({ id }) => !offered.includes(id));
    this._takenFromPool = new Set(taken.map(({ id }) => id));
  },

  /** Takes a photo off the list. */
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

  /** A photo of the pool that is not used after all. */
  _offerAgain(image: Image): void {
    const isSame = (other: Image) => other.equals(image);
    const original = this.imagePoolOriginal.find(isSame);
    if (!original || this.imagePool().some(isSame)) return;
    this.imagePool.push(show(original.clone()));
    this.imagePool.sort((a, b) => a.datetime.valueOf() - b.datetime.valueOf());
  },
} satisfies ThisType<ImageVm>;
