import type { MasterDataAnswer } from '../contracts/masterDataRequests';
import { Service } from '../core/dependencyInjection';
import { MdContentManager } from './mdContentManager';
import { stepButton } from './stepButton';

type HostComObject = { Label?: string } & Record<string, unknown>;

interface StockLocation {
  ComObject?: HostComObject;
  RelatedComObjects?: HostComObject[] | null;
}

/** The places where goods of this device can be stored. */
@Service()
export class MdStockLocation extends MdContentManager<StockLocation> {
  protected override data: StockLocation = {};

  constructor() {
    super('stockLocation');
  }

  /**
   * Returns a menu of the related places, or false if there are none. Each entry ends the workflow step with its place.
   */
  getRelatedComObjectsAsButtons() {
    const related = this.data.RelatedComObjects;
    if (!related) return false;
    const entries = related.map(({ Label: text = '' }) =>
      stepButton(text, 'saveStockLocation', { text, code: 'COMID', jobEditView: 'scanDialog' }),
    );
    return { caption: 'stockLocation.relatedComObjects', entries };
  }

  getTitle(isScan?: boolean): string {
    return isScan ? 'stockLocation.scanTitle' : 'stockLocation.relatedComObjects';
  }

  /** @param includeOwn if the device's own place has the value, returns only this place */
  getRelatedComObjByKeyValue(key: string, value: unknown, includeOwn = false): HostComObject[] {
    const { ComObject: own, RelatedComObjects: related } = this.data;
    if (includeOwn && own && own[key] === value) return [own];
    return related?.filter((comObject) => comObject[key] === value) ?? [];
  }

  protected requestUpdate(): Promise<MasterDataAnswer | null> {
    return this.model.requestStockLocationMasterData();
  }
}
