import { toJSON } from 'knockout';
import type { MasterDataAnswer } from '../contracts/masterDataRequests';
import { Service } from '../core/dependencyInjection';
import { fromJSONObject } from '../core/json';
import { MiscItem } from '../model/data/miscItem';
import { MdArrayManager } from './mdArrayManager';

/** Keys, devices and other items that are handed over at a stop. */
@Service()
export class MdMiscItem extends MdArrayManager<MiscItem> {
  constructor() {
    super('miscItems', { request: (model, parameters) => model.requestMiscItemMasterData(parameters) });
  }

  /** @param data records, or their stored form */
  override setData(data: MiscItem[]): void {
    const isRead = data[0] instanceof MiscItem;
    super.setData(isRead ? data : data.map((stored) => fromJSONObject(stored, MiscItem)));
  }

  /** Stores an answer even if it is empty, because it always contains all items. */
  override async processUpdate(answer?: MasterDataAnswer | null): Promise<void> {
    // State and key-value pairs are observables, which `JSON.stringify` would leave out.
    if (answer?.content) await this.store(JSON.parse(toJSON(answer.content)), answer.requestTime);
  }

  /** Returns the items of a checkpoint, or all items. */
  getMasterMiscItemSet(checkpoint?: string): MiscItem[] {
    return checkpoint ? this.data.filter((item) => item.checkpoint === checkpoint) : this.data;
  }
}
