import type { MasterDataEntry } from '../../application/mdArrayManager';
import type { ComObjectEntry } from '../../application/mdComObject';
import type { PackingEntry } from '../../application/mdPacking';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';

/** A number that somebody types is a text. */
const findLoosely = (service: 'mdVehicle' | 'mdDriver' | 'mdSubcontractor' | 'mdUser') =>
  function (this: GroupageVm, key: string, value: unknown): MasterDataEntry[] {
    return this[service].filterByKeyValue(key, value, true);
  };

/** Master data for pages: that of the device's branch, or found by what stands in it. */
export const masterData = {
  getMasterDataVehicleByKeyValue: findLoosely('mdVehicle'),
  getMasterDataDriverByKeyValue: findLoosely('mdDriver'),
  getMasterDataSubcontractorByKeyValue: findLoosely('mdSubcontractor'),
  getMasterDataUserByKeyValue: findLoosely('mdUser'),

  hasMasterStatus(checkpoint: string, level: TaskLevel, value: string): boolean {
    return this.mdStatus.getStatus(checkpoint, level, value) !== null;
  },

  getPackingByBranch(): PackingEntry[] {
    return this.mdPacking.getPackingByBranch(this.baseVm.registration.branch());
  },

  getPackingIconById({ packingId, id }: { packingId?: string; id?: string }): string | undefined {
    return this.mdPacking.getPackingIconById(packingId || id || '');
  },

  /** @param comId leaves this addressee out */
  getComObjectsByBranch(comId?: string): ComObjectEntry[] {
    return this.mdComObject.getByBranch(this.baseVm.registration.branch(), comId);
  },
} satisfies ThisType<GroupageVm>;
