/*
 * Switches on the menu for the loading check and gives it one entry, which triggers the step
 * 'deleteLoadingUnit'.
 */
import { step } from './builders/clicks';
import { entry, menu } from './builders/menu';

export const loadingCheck = () => ({
  showLoadingCheckMenu: true,
  loadingCheckMenu: menu("'loadingCheck.title'", [
    entry({ caption: "'loadingCheck.deleteLoadingUnit'", click: step('deleteLoadingUnit') }),
  ]),
});
