import { checkScreens, checkSwitches } from './builders/checkList';

export const itemCheck = () => ({ ...checkSwitches(), ...checkScreens({}) });
