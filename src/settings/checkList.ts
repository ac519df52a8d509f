import { checkScreens, checkSwitches } from './builders/checkList';

export const checkList = () => ({
  setStartActivityStatus: '',
  setEndActivityStatus: '',
  ...checkSwitches(),
  toggleDamageStatus: false,
  ...checkScreens({ editMileage: false, prefillMileage: 'lastMileage', editOperatingHours: false }),
});
