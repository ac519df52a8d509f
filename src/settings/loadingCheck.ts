import { step } from './forms/clicks';
import { entry, menu } from './forms/menu';

export const loadingCheck = () => ({
  showLoadingCheckMenu: true,
  loadingCheckMenu: menu("'loadingCheck.title'", [
    entry({ caption: "'loadingCheck.deleteLoadingUnit'", click: step('deleteLoadingUnit') }),
  ]),
});
