import type { CallParams } from '../../../contracts/baseVm';
import type { BaseVm } from '../../../viewmodel/baseVm';

/** In milliseconds. A driver does not wait longer for an answer that the device can do without. */
export const LONGEST_ANSWER = 3000;

/** Whether a check may be given up. */
export const allowsCancel = (viewmodel: BaseVm): boolean =>
  viewmodel.getSettings('vehicleCheck.allowCancel') !== false;

/** Only others register vehicles here. The driver finds the one that he has checked last all the same. */
export const offersLastVehicle = ({ registration, settings }: BaseVm): boolean =>
  registration.registration.keepsVehicle() &&
  registration.getAppType() !== 'SMART' &&
  !settings().useVehicleCheckForUnregisteredVehicle;

/** The device keeps its own trailer while another vehicle is checked. */
export const keepsOwnTrailer = (viewmodel: BaseVm): boolean =>
  viewmodel.vehicleCheck.useForUnregisteredVehicle() && !offersLastVehicle(viewmodel);

/** The caller wants the check to begin with its menu. */
export const startsWithMenu = ({ startView }: CallParams): boolean =>
  startView === 'viewVehicleCheckMenu' || startView === 'viewVehicleCheckList';

/** The page where items are marked. */
export const getPrevCheckListView = (viewmodel: BaseVm): string =>
  viewmodel.settings().checkListView === 'onePage'
    ? 'prev:viewVehicleCheckList'
    : 'prev:viewVehicleCheckListParts';
