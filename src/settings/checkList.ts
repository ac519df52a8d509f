import { checkScreens, checkSwitches } from './builders/checkScreens';

export const checkList = () => ({
  setStartActivityStatus: '',
  setEndActivityStatus: '',
  ...checkSwitches(),
  toggleDamageStatus: false,
  ...checkScreens({ editMileage: false, prefillMileage: 'lastMileage', editOperatingHours: false }),
});
