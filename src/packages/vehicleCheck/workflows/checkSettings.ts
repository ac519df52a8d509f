import type { CallParams } from '../../../contracts/baseVm';
import type { BaseVm } from '../../../viewmodel/baseVm';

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
