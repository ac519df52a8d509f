import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { Container } from '../../../core/dependencyInjection';
import { WebServiceMapper } from '../../../core/objectMapper';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { startRepository } from '../../repository/testing/startRepository';
import { WebserviceQueue } from '../../sending/webserviceQueue';
import { mappings } from '../../webservice/mapping';
import { createWebService } from '../../webservice/testing/requestTools';
import type { ChangeMap } from '../items';
import { Registration, type RegistrationModel } from '../registration';

let nextId = 0;

/**
 * The registration on the real engine and queue; the back-end is that of `startTestBackend`. With the plugin of an
 * earlier one it is the app's next start.
 */
export async function startRegistration(
  plugin: SQLitePlugin = createSqlitePlugin(),
  services: Partial<RegistrationModel> = {},
) {
  createWebService();
  Container.get(WebServiceMapper).initialize([mappings]);
  const repository = await startRepository(plugin);
  const model = {
    setBluetoothDeviceData: (address: string, name: string, type: string) =>
      repository.saveBluetoothDeviceData(address, name, type),
    updateDepotGeoFencing: async () => undefined,
    updateVehicleGeoFencing: async () => undefined,
    getNextDueDateForDriverLicenseCheck: () => undefined,
    sendInsertDriverEvent: async () => undefined,
    sendSetInstructionStatus: async () => undefined,
    sendInsertComment: async () => undefined,
    ...services,
    getRepository: () => repository,
    generateUniqueId: () => `R${++nextId}`,
    isTrainingModeEnabled: () => false,
    heartbeat: async () => undefined,
    saveFailedWebserviceCall: async () => undefined,
  };
  const queue = new WebserviceQueue();
  queue.initialize(model, await repository.loadWebserviceData());
  Container.provide(WebserviceQueue, () => queue);
  const registration = new Registration();
  // Tasks that wait in the queue look for it there.
  Container.provide(Registration, () => registration);
  await registration.initialize(model);
  const changes: ChangeMap[] = [];
  registration.registrationChangedEvent.add((changed) => changes.push(changed));
  return { registration, repository, queue, plugin, takeChanges: () => changes.splice(0) };
}
