import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { Container } from '../../../core/dependencyInjection';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { createWebService } from '../../webservice/testing/requestTools';
import { startQueue } from '../../webservice/testing/startQueue';
import type { ChangeMap } from '../items';
import { Registration, type RegistrationModel } from '../registration';

/**
 * The registration on the real engine and queue; the back-end is that of `startTestBackend`. With the plugin of an
 * earlier one it is the app's next start.
 */
export async function startRegistration(
  plugin: SQLitePlugin = createSqlitePlugin(),
  services: Partial<RegistrationModel> = {},
) {
  createWebService();
  const { queue, repository, waiting } = await startQueue(plugin);
  const registration = new Registration();
  // Tasks that wait in the queue look for it there.
  Container.provide(Registration, () => registration);
  await registration.initialize({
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
  });
  const changes: ChangeMap[] = [];
  registration.registrationChangedEvent.add((changed) => changes.push(changed));
  return { registration, repository, queue, plugin, waiting, takeChanges: () => changes.splice(0) };
}
