/*
 * Builds the stored request that begins or ends the registration of items to a device. The
 * settings are read while the request is created, so it describes the choices that held at that
 * moment, not those at the time of sending.
 */
import type { DateTime } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import { type DeviceItems, deviceRegistrationRequest } from '../requests/deviceRegistration';
import { WebService } from '../webservice';
import type { StoredRequest } from './wsqTask';

/** Whether the back-end must not open the processing of the addressee by itself. */
export function deactivatesAutoOpen(): boolean {
  // Both settings must be on. `!!` turns a missing or null one into false, so that the result is a
  // plain boolean.
  const settings = Container.get(MdSettings);
  return (
    !!settings.getSettings('core.groupage.useOrderManagementInterface') &&
    !!settings.getSettings('core.groupage.deactivateAutoOpenProcessing')
  );
}

/** @param isActive false: the request ends the registration of the items */
export function createDeviceRequest(time: DateTime, items: DeviceItems, isActive: boolean): StoredRequest {
  const settings = Container.get(MdSettings);
  // The spread comes first, so the members after it win over any of the same name in the service's
  // context.
  const context = {
    ...Container.get(WebService)._getRequestContext(),
    deactivatesAutoOpen: deactivatesAutoOpen(),
    driverForBranch: settings.getSettings('core.registration.driver.registerDriverForBranch'),
    coDriverForBranch: settings.getSettings('core.registration.coDriver.registerCoDriverForBranch'),
  };
  return { Reqdata: deviceRegistrationRequest(time.toISOString(), items, isActive, context) };
}
