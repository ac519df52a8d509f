/*
 * Sets up the vehicle check edition when its exported function is called: first the description of
 * the package, then shared screens and page templates, then the workflows, and at last the routes.
 * The third entry of a route is the name of a workflow, so it has to match the name given to
 * registerModule or registerWorkflow exactly.
 */
import { Container } from '../../core/dependencyInjection';
import { type RouteTuple, registerModule, registerWorkflow, UserPackage } from '../../core/userPackage';
import { registerRoutesWithoutTours, registerSharedScreens } from '../shared/sharedScreens';
import { registerTemplates } from './templates';
import { startUp } from './workflows/startUp';
import { vehicleCheckContacts } from './workflows/vehicleCheckContacts';
import { vehicleCheck } from './workflows/vehicleCheckWorkflow';
import { vehicleData } from './workflows/vehicleDataWorkflow';

/**
 * The settings can name all of these routes. "registerVehicle", "signature", "vehicleCheckSmall" and "textInput" have
 * no workflow in this edition.
 */
export const routes: RouteTuple[] = [
  ['startup', 'startup', 'startUpWf', 'startup'],
  ['registerVehicle', 'registerVehicle', 'registerVehicleWf', 'registerVehicle'],
  ['signature', 'signature', 'signatureWf', 'signature'],
  ['vehicleCheck', 'vehicleCheck', 'vehicleCheckWf', 'vehicleCheck'],
  ['vehicleCheckSmall', 'vehicleCheckSmall', 'vehicleCheckSmallWf', 'vehicleCheckSmall'],
  ['vehicleCheckContacts', 'vehicleCheckContacts', 'vehicleCheckContactsWf', 'vehicleCheckContacts'],
  ['textInput', 'textInput', 'textInputWf', 'textInput'],
];

/** Registers the screens of this edition. */
export function registerVehicleCheck(): void {
  Container.get(UserPackage).userPackage = { infos: { packageName: 'vehicleCheck' } };
  registerSharedScreens();
  registerTemplates();
  // The workflow is handed over by a function that returns it, whereas registerWorkflow below
  // takes the workflow itself.
  registerModule('vehicleCheckContactsWf', () => vehicleCheckContacts);
  // No entry of the route list above names this workflow.
  registerModule('vehicleDataWf', () => vehicleData);
  registerWorkflow('startUpWf', startUp);
  registerWorkflow('vehicleCheckWf', vehicleCheck);
  registerRoutesWithoutTours(routes);
}
