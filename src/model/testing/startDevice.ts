import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { Registration } from '../data/registrationRecord';
import type { Model } from '../model';
import { QueueValues } from '../sending/queueValues';
import { TrainingState } from '../trainingState';
import { createWebService } from '../webservice/testing/requestTools';
import { startQueue } from '../webservice/testing/startQueue';
import { modelWith } from './modelWith';

/**
 * Starts a database, the queue and the connection to the back-end, for a registered driver. With the plugin of an
 * earlier call, it is the next start on the same device.
 *
 * @param members further members of the model
 */
export async function startDevice(
  plugin: SQLitePlugin = createSqlitePlugin(),
  members: Partial<Record<keyof Model, unknown>> = {},
) {
  const webService = createWebService();
  const { queue, cache, repository, model: queueModel, waiting } = await startQueue(plugin);
  const record = Object.assign(new Registration(), { deviceId: '4711', branch: '12' });
  record.driver.driverNo = '7';
  const registration = {
    getRegistration: () => record,
    getRegistrationId: () => record.dbId,
    getComObj: () => record.comObj,
    getComObjOrHubComObj: () => record.comObj,
    getBranch: () => record.branch,
    getDeviceId: () => record.deviceId,
    getDriverId: () => record.driver.driverNo,
  };
  const model = modelWith({
    registration,
    trainingState: Object.assign(new TrainingState(), { isTrainingModeEnabled: () => queueModel.isTraining }),
    repository,
    device: { getUniqueDeviceId: () => 'U1' },
    groupageCache: cache,
    queueValues: Container.get(QueueValues),
    webserviceQueue: queue,
    webService,
    ...members,
  });
  return { model, cache, repository, waiting, record, queueModel };
}
