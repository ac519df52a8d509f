import { localMasterData } from './application/localMasterData';
import { MdSettings } from './application/mdSettings';
import { MdStorage } from './application/mdStorage';
import type { MasterDataTable, SettingsRequests } from './contracts/model';
import { getBaseConfig, mox } from './contracts/mox';
import { Container } from './core/dependencyInjection';
import { ObjectFactory } from './core/objectFactory';
import { RepositoryMapper, WebServiceMapper } from './core/objectMapper';
import { ObjectSerializer } from './core/objectSerializer';
import { registerModule, registerRoutes, registerTemplate, registerTsxTemplate } from './core/userPackage';
import { startViewBinding } from './core/viewBinding';
import { Device } from './device/device';
import { startDeviceServices } from './device/deviceServices';
import { Mdm } from './device/mdm';
import { Reporting } from './device/reporting';
import * as sqlite from './device/sqlite';
import { Application } from './model/application';
import { data } from './model/data/data';
import { mappings } from './model/repository/mapping';
import { Repository } from './model/repository/repository';
import { mappings as webServiceMappings } from './model/webservice/mapping';
import { webserviceSerializerData } from './model/webservice/serializer';
import { registerDemo, startDemo } from './packages/demo/demo';

const element = (id: string) => document.getElementById(id)!;

function showError(error: unknown): void {
  const message = document.createElement('p');
  message.className = 'mox-red mox-font-xl';
  message.textContent = `The app could not start: ${error instanceof Error ? error.message : error}`;
  element('mox-app-load-error').appendChild(message);
  element('mox-app-load-success').style.display = 'none';
}

/** Configurations come from files alone: nobody asks the back-end for one yet. */
async function startSettings(): Promise<void> {
  const device = Container.get(Device);
  const model: MasterDataTable & SettingsRequests = {
    ...localMasterData,
    requestSettingsActivated: async () => undefined,
    requestCheckSettingsServerData: async () => null,
    requestSettingsServerData: async () => null,
  };
  await Container.get(MdStorage).initialize(model, device);
  await Container.get(MdSettings).initialize(model, device, Container.get(Mdm));
}

async function start(): Promise<void> {
  startViewBinding();
  const { env } = getBaseConfig();
  const { platform } = mox;
  mox.reportToConsole = env.debug;
  mox.disableWebserviceCompression = env.debug;
  Container.get(Application).initialize(env);

  const reporting = Container.get(Reporting);
  reporting.initialize(platform.reporting);
  await startDeviceServices(platform);
  sqlite.initialize(platform.sqlite);
  Container.get(ObjectFactory).initialize([data]);
  Container.get(RepositoryMapper).initialize([mappings]);
  Container.get(WebServiceMapper).initialize([webServiceMappings]);
  Container.get(ObjectSerializer).initialize([webserviceSerializerData]);
  await Container.get(Repository).initialize();
  await startSettings();
  reporting.report(reporting.LEVEL_NORMAL, 'application', 'main', 'start', 'app started', [
    'version',
    env.version,
  ]);
}

// A package can also be a script of its own, after this one.
Object.assign(window, { registerModule, registerRoutes, registerTemplate, registerTsxTemplate });
registerDemo();
start().then(startDemo).catch(showError);
