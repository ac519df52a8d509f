import type { CallParams } from '../../contracts/baseVm';
import type { RouteTuple } from '../../core/userPackage';

const page = (
  route: string,
  callParams: CallParams,
  { description = route, settings = route } = {},
): RouteTuple => [route, description, 'singlepageWf', settings, callParams];

const menu = (route: string) => page(route, { view: 'modules/menu', viewSettings: route });

/**
 * The names by which menus, workflows and the rest of the app open screens. Settings can name all of them;
 * "registerVehicle", "signature", "vehicleCheckSmall" and "textInput" wait for workflows that this edition does not have.
 */
export const routes: RouteTuple[] = [
  ['startup', 'startup', 'startUpWf', 'startup'],
  ['resultView', 'resultView', 'resultViewWf', 'resultView'],
  menu('infoMenu'),
  menu('settingsMenu'),
  page('geoinfo', { view: 'modules/geoinfo' }, { description: 'geoInfo' }),
  ['appinfo', 'appinfo', 'appinfoWf', 'appinfo'],
  page('licenseInfo', { view: 'modules/licenseInfo' }),
  menu('language'),
  page('theme', { view: 'modules/theme' }),
  ['registerVehicle', 'registerVehicle', 'registerVehicleWf', 'registerVehicle'],
  ['signature', 'signature', 'signatureWf', 'signature'],
  ['vehicleCheck', 'vehicleCheck', 'vehicleCheckWf', 'vehicleCheck'],
  ['vehicleCheckSmall', 'vehicleCheckSmall', 'vehicleCheckSmallWf', 'vehicleCheckSmall'],
  ['vehicleCheckContacts', 'vehicleCheckContacts', 'vehicleCheckContactsWf', 'vehicleCheckContacts'],
  page('confirm', { view: 'modules/confirm' }),
  ['textInput', 'textInput', 'textInputWf', 'textInput'],
  page('privacyPolicy', { view: 'modules/privacyPolicy' }, { settings: 'privacyPolicyMenu' }),
  ['contactSupport', 'contactSupport', 'contactSupportWf', 'contactSupport'],
];
