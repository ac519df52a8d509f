import type { CallParams } from '../../../contracts/baseVm';
import type { BaseVm } from '../../../viewmodel/baseVm';

/** How many milliseconds a step waits for the back-end. After that, the check continues without the answer. */
export const ANSWER_TIMEOUT = 3000;

export const allowsCancel = (viewmodel: BaseVm): boolean =>
  viewmodel.getSettings('vehicleCheck.allowCancel') !== false;

/**
 * Whether a typed vehicle is treated as the driver's own vehicle, although the settings do not let drivers register a
 * vehicle.
 */
export const takesTypedVehicle = ({ registration, settings }: BaseVm): boolean =>
  registration.registration.keepsVehicle() &&
  registration.getAppType() !== 'SMART' &&
  !settings().useVehicleCheckForUnregisteredVehicle;

/**
 * Whether the page offers the vehicle of the last check. This is only done if no vehicle is registered, or if its plate
 * is unknown.
 */
export const offersLastVehicle = (viewmodel: BaseVm): boolean => {
  const { registration } = viewmodel.registration;
  // A plate alone does not mean that the vehicle is registered: earlier versions also stored the plates of vehicles
  // that were only checked.
  const isRegistered = !!registration.getVehicleNo() && !!registration.getVehicleRegNo();
  return takesTypedVehicle(viewmodel) && !isRegistered;
};

/** Whether the device keeps its own trailer while another vehicle is checked. */
export const keepsOwnTrailer = (viewmodel: BaseVm): boolean =>
  viewmodel.vehicleCheck.useForUnregisteredVehicle() && !offersLastVehicle(viewmodel);

/** Whether the check begins with its menu. Callers can ask for that with either of these names. */
export const startsWithMenu = ({ startView }: CallParams): boolean =>
  startView === 'viewVehicleCheckMenu' || startView === 'viewVehicleCheckList';

/** Returns the next step: back to the page on which the driver marks items. */
export const getPrevCheckListView = (viewmodel: BaseVm): string =>
  viewmodel.settings().checkListView === 'onePage'
    ? 'prev:viewVehicleCheckList'
    : 'prev:viewVehicleCheckListParts';
