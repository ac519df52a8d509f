/*
 * Makes the screens of the vehicle check known to the app. A single call sets the name of the
 * package and then registers the modules, the workflows, the templates and finally the routes.
 * Routes refer to workflows by their registered names, so a name that is changed here has to
 * change there too.
 */
import { Container } from '../../core/dependencyInjection';
import { registerModule, registerRoutes, registerWorkflow, UserPackage } from '../../core/userPackage';
import { routes } from './routes';
import { registerTemplates } from './templates';
import { appinfo } from './workflows/appinfo';
import { contactSupport } from './workflows/contactSupport';
import { imageCapture } from './workflows/imageCapture';
import { resultView } from './workflows/resultView';
import { singlepage } from './workflows/singlepage';
import { startUp } from './workflows/startUp';
import { vehicleCheck } from './workflows/vehicleCheck';
import { vehicleCheckContacts } from './workflows/vehicleCheckContacts';
import { vehicleData } from './workflows/vehicleData';

/** Brings the screens of this edition. */
export function registerVehicleCheck(): void {
  Container.get(UserPackage).userPackage = { infos: { packageName: 'vehicleCheck' } };
  registerModule('appinfoWf', () => appinfo);
  registerModule('contactSupportWf', () => contactSupport);
  registerModule('imageCaptureWf', () => imageCapture);
  registerModule('singlepageWf', () => singlepage);
  registerModule('vehicleCheckContactsWf', () => vehicleCheckContacts);
  registerModule('vehicleDataWf', () => vehicleData);
  registerWorkflow('resultViewWf', resultView);
  registerWorkflow('startUpWf', startUp);
  registerWorkflow('vehicleCheckWf', vehicleCheck);
  registerTemplates();
  // Takes over the first five fields of a route and adds the option for tours as the sixth, so the
  // table of routes need not repeat it.
  for (const [name, description, workflow, settings, callParams] of routes)
    registerRoutes([name, description, workflow, settings, callParams, { withoutTours: true }]);
}
