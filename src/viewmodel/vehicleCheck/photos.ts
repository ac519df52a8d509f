import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** The photos of one damage. */
export const photos = {
  getImages(entry?: Status | CheckStatus, fromResultList?: boolean): true {
    this._startEditing(entry, fromResultList);
    this.baseVm.image.getImagesFromVehicleCheck(this.currentStatus(), 'DAMAGE');
    return true;
  },

  saveImages(fromResultList?: boolean): void {
    const status = this.currentStatus();
    if (status) this.baseVm.image.saveImagesToVehicleCheck(status);
    if (fromResultList) this.switchImage(this._currentEntry());
    this._current.putBack();
    this._saveUnfinished();
  },
} satisfies ThisType<VehicleCheckVm>;
