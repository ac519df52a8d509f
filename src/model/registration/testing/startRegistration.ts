import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { Container } from '../../../core/dependencyInjection';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { createWebService } from '../../webservice/testing/requestTools';
import { startQueue } from '../../webservice/testing/startQueue';
import { Registration, type RegistrationModel } from '../registration';
import type { ChangeMap } from '../registrationItems';

/**
 * Starts the registration with a real database and queue. It uses the back-end of `startTestBackend`. With the plugin
 * of an earlier call, this is the next start of the same app.
 */
export async function startRegistration(
  plugin: SQLitePlugin = createSqlitePlugin(),
  services: Partial<RegistrationModel> = {},
) {
  createWebService();
  const { queue, repository, waiting } = await startQueue(plugin);
  const registration = new Registration();
  // Tasks from the queue get the registration from the container.
  Container.provide(Registration, () => registration);
  await registration.initialize({
    setBluetoothDeviceData: (address: string, name: string, type: string) =>
      repository.saveBluetoothDeviceData(address, name, type),
    updateDepotGeoFencing: async () => undefined,
    updateVehicleGeoFencing: async () => undefined,
    getNextDueDateForDriverLicenseCheck: () => undefined,
    sendDriverEvent: async () => undefined,
    sendSetInstructionStatus: async () => undefined,
    sendInsertComment: async () => undefined,
    ...services,
    getRepository: () => repository,
  });
  const changes: ChangeMap[] = [];
  registration.registrationChangedEvent.add((changed) => changes.push(changed));
  return { registration, repository, queue, plugin, waiting, takeChanges: () => changes.splice(0) };
}
