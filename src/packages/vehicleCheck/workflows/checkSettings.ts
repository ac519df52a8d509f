import type { CallParams } from '../../../contracts/baseVm';
import type { BaseVm } from '../../../viewmodel/baseVm';

/** In milliseconds. A driver does not wait longer for an answer that the device can do without. */
export const LONGEST_ANSWER = 3000;

/** Whether a check may be given up. */
export const allowsCancel = (viewmodel: BaseVm): boolean =>
  viewmodel.getSettings('vehicleCheck.allowCancel') !== false;

/** The caller wants the check to begin with its menu. */
export const startsWithMenu = ({ startView }: CallParams): boolean =>
  startView === 'viewVehicleCheckMenu' || startView === 'viewVehicleCheckList';

/** The page where items are marked. */
export const getPrevCheckListView = (viewmodel: BaseVm): string =>
  viewmodel.settings().checkListView === 'onePage'
    ? 'prev:viewVehicleCheckList'
    : 'prev:viewVehicleCheckListParts';
