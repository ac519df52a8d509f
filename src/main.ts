import { MoxMain } from './application/moxMain';
import { provideServices } from './application/providedServices';
import { watchStart } from './application/startFailure';
import { enableAutomaticUpdates } from './application/updateWorker';
import { getBaseConfig, mox } from './contracts/mox';
import { registerModule, registerRoutes, registerTemplate, registerTsxTemplate } from './core/userPackage';
import { startViewBinding } from './core/viewBinding';
import { loadLastLanguage } from './model/appearance/languageFiles';
import { startSecrets } from './model/webservice/auth/startSecrets';
import { registerVehicleCheck } from './packages/vehicleCheck/registerVehicleCheck';
import { provideViewModels } from './viewmodel/viewModels';

function followGlobalErrors(main: MoxMain): void {
  window.onerror = (message, source, line, column, error) => {
    // The start page's own scripts also run in web views that are too old for the app. Their errors are ignored.
    if (source !== location.href) main.onGlobalError(message, source, line, column, error);
  };
  window.addEventListener('unhandledrejection', (event) => {
    if (!(event.reason instanceof Error)) return;
    event.preventDefault();
    main.onGlobalPromiseError(event.reason);
  });
}

async function start(): Promise<void> {
  // Removes the secrets from the address before anything can store or log it.
  await startSecrets.takeFromAddress();
  const main = new MoxMain();
  mox.main = main;
  followGlobalErrors(main);
  loadLastLanguage();
  await main.initializeApplication();
}

const { debug, serviceWorker, warnReload } = getBaseConfig().env;
// Comes first, because a new version may fix an error that prevents this one from starting.
if (serviceWorker) enableAutomaticUpdates(warnReload);
mox.reportToConsole = debug;
mox.disableWebserviceCompression = debug;
startViewBinding();
provideServices();
provideViewModels();
// A package can also be a script of its own, which is loaded after this one.
Object.assign(window, { registerModule, registerRoutes, registerTemplate, registerTsxTemplate });
registerVehicleCheck();
setTimeout(() => watchStart(start()));
