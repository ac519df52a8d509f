import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Reporting, ReportingLevel } from '../device/reporting';
import { OpenCheck } from '../model/openCheck';

/** Beside the start page. The app brings none: whoever switches it on adds it. */
const SCRIPT = 'serviceWorker.js';

/** Nobody who is checking a vehicle is disturbed. */
async function beginAnew(): Promise<void> {
  await Container.get(OpenCheck).untilLeft();
  window.leaveWebsite = true;
  window.location.reload();
}

async function startWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  serviceWorker.addEventListener('message', ({ data }) => {
    if (data?.type === 'updateready') beginAnew().catch(ignoreError);
  });
  const registration = await serviceWorker.register(SCRIPT);
  await registration.update();
}

/** The app goes on as it is: without the script, without a network, and in web views that know no workers. */
function logFailure(error: unknown): void {
  const { IMPORTANT } = ReportingLevel;
  const text = 'No new version could be looked for';
  const values = [['error', error]] as const;
  Container.get(Reporting).report(IMPORTANT, 'application', 'application/updateWorker', 'log', text, values);
}

/**
 * Fetches new versions of the app in the background, and begins anew with them.
 *
 * @param warnReload whoever leaves the page is asked before
 */
export function followNewVersions(warnReload = false): void {
  startWorker().catch(logFailure);
  if (!warnReload) return;
  window.addEventListener('beforeunload', (event) => {
    if (!window.leaveWebsite) event.returnValue = 'Are you sure that you want to leave the website?';
  });
}
