import type { CallParams } from '../../contracts/baseVm';
import { type RouteTuple, registerModule, registerRoutes, registerWorkflow } from '../../core/userPackage';
import { registerSharedTemplates } from './templates';
import { appinfo } from './workflows/appinfo';
import { contactSupport } from './workflows/contactSupport';
import { imageCapture } from './workflows/imageCapture';
import { resultView } from './workflows/resultView';
import { singlepage } from './workflows/singlepage';

const page = (
  route: string,
  callParams: CallParams,
  { description = route, settings = route } = {},
): RouteTuple => [route, description, 'singlepageWf', settings, callParams];

const menu = (route: string) => page(route, { view: 'modules/menu', viewSettings: route });

/** The routes that every app of the family has. */
export const sharedRoutes: RouteTuple[] = [
  ['resultView', 'resultView', 'resultViewWf', 'resultView'],
  menu('infoMenu'),
  menu('settingsMenu'),
  page('geoinfo', { view: 'modules/geoinfo' }, { description: 'geoInfo' }),
  ['appinfo', 'appinfo', 'appinfoWf', 'appinfo'],
  page('licenseInfo', { view: 'modules/licenseInfo' }),
  menu('language'),
  page('theme', { view: 'modules/theme' }),
  page('confirm', { view: 'modules/confirm' }),
  page('privacyPolicy', { view: 'modules/privacyPolicy' }, { settings: 'privacyPolicyMenu' }),
  ['contactSupport', 'contactSupport', 'contactSupportWf', 'contactSupport'],
];

/** Registers routes that open without waiting for tours. */
export function registerRoutesWithoutTours(routes: readonly RouteTuple[]): void {
  for (const [name, description, workflow, settings, callParams] of routes)
    registerRoutes([name, description, workflow, settings, callParams, { withoutTours: true }]);
}

/** Registers the screens that every package needs. */
export function registerSharedScreens(): void {
  registerSharedTemplates();
  registerModule('appinfoWf', () => appinfo);
  registerModule('contactSupportWf', () => contactSupport);
  registerModule('imageCaptureWf', () => imageCapture);
  registerModule('singlepageWf', () => singlepage);
  registerWorkflow('resultViewWf', resultView);
  registerRoutesWithoutTours(sharedRoutes);
}
