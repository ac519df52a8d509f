import { checkScreens, checkSwitches } from './forms/checkList';

export const checkList = () => ({
  setStartActivityStatus: '',
  setEndActivityStatus: '',
  ...checkSwitches(),
  toggleDamageStatus: false,
  ...checkScreens({ editMileage: false, prefillMileage: 'lastMileage', editOperatingHours: false }),
});
