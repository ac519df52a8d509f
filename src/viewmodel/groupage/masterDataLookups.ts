import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { ComObjectEntry } from '../../masterData/mdComObject';
import type { PackingEntry } from '../../masterData/mdPacking';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';

/**
 * Returns a function that finds entries by a value. The text "7" also finds the number 7, because drivers type texts.
 */
const findLoosely = (service: 'mdVehicle' | 'mdDriver' | 'mdSubcontractor' | 'mdUser') =>
  function (this: GroupageVm, key: string, value: unknown): MasterDataEntry[] {
    return this[service].filterByKeyValue(key, value, true);
  };

/** Master data for pages, by the branch of the device or by a value. */
export const masterData = {
  getMasterDataVehicleByKeyValue: findLoosely('mdVehicle'),
  getMasterDataDriverByKeyValue: findLoosely('mdDriver'),
  getMasterDataSubcontractorByKeyValue: findLoosely('mdSubcontractor'),
  getMasterDataUserByKeyValue: findLoosely('mdUser'),

  hasMasterStatus(checkpoint: string, level: TaskLevel, value: string): boolean {
    return this.mdStatus.getStatus(checkpoint, level, value) !== null;
  },

  /** Shows the stored loading units of a place. If there are none, the page keeps showing the previous units. */
  async getLoadingUnitData(...filter: Parameters<Model['getLoadingUnitData']>): Promise<void> {
    const units = (await this.model.getLoadingUnitData(...filter)).loadingUnits();
    if (units.length > 0) this.loadingUnitDataSet([...units]);
  },

  getPackingByBranch(): PackingEntry[] {
    return this.mdPacking.getPackingByBranch(this.baseVm.registration.branch());
  },

  getPackingIconById({ packingId, id }: { packingId?: string; id?: string }): string | undefined {
    return this.mdPacking.getPackingIconById(packingId || id || '');
  },

  /** Returns the addressees of the registered branch, except `comId`. */
  getComObjectsByBranch(comId?: string): ComObjectEntry[] {
    return this.mdComObject.getByBranch(this.baseVm.registration.branch(), comId);
  },
} satisfies ThisType<GroupageVm>;
