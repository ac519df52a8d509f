import { checkScreens, checkSwitches } from './builders/checkScreens';

export const itemCheck = () => ({ ...checkSwitches(), ...checkScreens({}) });
