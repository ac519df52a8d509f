import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Reporting, ReportingLevel } from '../device/reporting';
import { OpenCheck } from '../model/openCheck';

/**
 * The script that fetches new versions. The app does not contain it: if the start configuration enables updates, the
 * script has to be added next to the start page.
 */
const SCRIPT = 'serviceWorker.js';

/** Reloads the page, but not while the driver is checking a vehicle. */
async function reloadPage(): Promise<void> {
  await Container.get(OpenCheck).waitUntilLeft();
  window.leaveWebsite = true;
  window.location.reload();
}

async function startWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  serviceWorker.addEventListener('message', ({ data }) => {
    if (data?.type === 'updateready') reloadPage().catch(ignoreError);
  });
  const registration = await serviceWorker.register(SCRIPT);
  await registration.update();
}

/**
 * Logs why new versions cannot be fetched: the script is missing, the device is offline, or the web view has no service
 * workers. The app goes on as it is.
 */
function logFailure(error: unknown): void {
  const { IMPORTANT } = ReportingLevel;
  const text = 'No new version could be looked for';
  const values = [['error', error]] as const;
  Container.get(Reporting).report(IMPORTANT, 'application', 'application/updateWorker', 'log', text, values);
}

/**
 * Fetches new versions of the app in the background, and reloads the page with them.
 *
 * @param warnReload asks the user before they leave the page
 */
export function enableAutomaticUpdates(warnReload = false): void {
  startWorker().catch(logFailure);
  if (!warnReload) return;
  window.addEventListener('beforeunload', (event) => {
    if (!window.leaveWebsite) event.returnValue = 'Are you sure that you want to leave the website?';
  });
}
