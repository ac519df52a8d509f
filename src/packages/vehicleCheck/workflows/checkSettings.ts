import type { BaseVm } from '../../../viewmodel/baseVm';

/** Whether a check may be given up. */
export const allowsCancel = (viewmodel: BaseVm): boolean =>
  viewmodel.getSettings('vehicleCheck.allowCancel') !== false;

/** The page where items are marked. */
export const getPrevCheckListView = (viewmodel: BaseVm): string =>
  viewmodel.settings().checkListView === 'onePage'
    ? 'prev:viewVehicleCheckList'
    : 'prev:viewVehicleCheckListParts';
