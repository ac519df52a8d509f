import type { CallParams } from '../../../contracts/baseVm';
import type { BaseVm } from '../../../viewmodel/baseVm';

/** In milliseconds. A driver does not wait longer for an answer that the device can do without. */
export const LONGEST_ANSWER = 3000;

/** Whether a check may be given up. */
export const allowsCancel = (viewmodel: BaseVm): boolean =>
  viewmodel.getSettings('vehicleCheck.allowCancel') !== false;

/** Only others register vehicles here: the one that the driver has typed is his all the same. */
export const takesTypedVehicle = ({ registration, settings }: BaseVm): boolean =>
  registration.registration.keepsVehicle() &&
  registration.getAppType() !== 'SMART' &&
  !settings().useVehicleCheckForUnregisteredVehicle;

/** He finds there the one that he has checked last, unless a registered one is known by its plate. */
export const offersLastVehicle = (viewmodel: BaseVm): boolean => {
  const { registration } = viewmodel.registration;
  // Earlier versions have kept the plates of vehicles that were only checked.
  const isRegistered = !!registration.getVehicleNo() && !!registration.getVehicleRegNo();
  return takesTypedVehicle(viewmodel) && !isRegistered;
};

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
