import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Model as Contract } from '../../contracts/model';
import { Container } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { MdSettings } from '../../masterData/mdSettings';
import { Registration } from '../data/registration';
import { OpenWork } from '../driverWork/openWork';
import { PausedProcessings } from '../driverWork/pausedProcessings';
import { Processings } from '../driverWork/processings';
import { WorkTransmission } from '../driverWork/workTransmission';
import { TruckInfoModule } from '../driving/truckInfoModule';
import type { Model } from '../model';
import { GeoModule } from '../positions/geoModule';
import { Practice } from '../practice';
import { Registration as RegistrationModule } from '../registration/registration';
import { StoredTours } from '../tourData/storedTours';
import { createWebService } from '../webservice/testing/requestTools';
import { startQueue } from '../webservice/testing/startQueue';
import { modelWith } from './modelWith';
import { forgetLastRun } from './nextRun';

/**
 * A run of the app with a database, the queue and the way to the back-end, for a registered driver. With the plugin of
 * an earlier one it is the next run on the same device.
 *
 * @param members of the model besides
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
  Container.provide(RegistrationModule, () => registration as RegistrationModule);
  const practice = { hasPractisedTours: false, isTrainingModeEnabled: () => queueModel.isTraining };
  forgetLastRun();
  Container.provide(Practice, () => practice as Practice);
  const model: Model = modelWith({
    practice,
    storedTours: Container.get(StoredTours),
    openWork: Container.get(OpenWork),
    workTransmission: Container.get(WorkTransmission),
    processings: Container.get(Processings),
    pausedProcessings: Container.get(PausedProcessings),
    _repository: repository,
    _subscribedMessages: new Set(),
    unreadMsgCntChangedEvent: new Signal(),
    device: { getUniqueDeviceId: () => 'U1' },
    groupageCache: cache,
    webserviceQueue: queue,
    webService,
    mdSettings: Container.get(MdSettings),
    geoModule: Container.get(GeoModule),
    truckInfoModule: Container.get(TruckInfoModule),
    registration,
    generateUniqueId: queueModel.generateUniqueId,
    ...members,
  });
  Container.provide(Contract, () => model);
  return { model, cache, repository, waiting, record, queueModel };
}
