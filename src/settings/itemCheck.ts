import { checkScreens, checkSwitches } from './forms/checkList';

export const itemCheck = () => ({ ...checkSwitches(), ...checkScreens({}) });
