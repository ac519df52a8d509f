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

  /** @param data records, or the stored form of them */
  override setData(data: MiscItem[]): void {
    const isRead = data[0] instanceof MiscItem;
    super.setData(isRead ? data : data.map((stored) => fromJSONObject(stored, MiscItem)));
  }

  /** The answer always holds all items: without any there are none left. */
  override async processUpdate(answer?: MasterDataAnswer | null): Promise<void> {
    // State and key-value pairs are observables, which only this text keeps.
    if (answer?.content) await this.store(JSON.parse(toJSON(answer.content)), answer.requestTime);
  }

  /** Those of a checkpoint, or all. */
  getMasterMiscItemSet(checkpoint?: string): MiscItem[] {
    return checkpoint ? this.data.filter((item) => item.checkpoint === checkpoint) : this.data;
  }
}
