/*
 * Runs a chain of steps in which the result of a step picks the link to the next, and an 'every'
 * link takes the results that have no link of their own. Authentication, location and device
 * information are put off until after the first page. The privacy policy, the device ID and the
 * contacts are checked in this order, and a check that gives false leads through an extra page or
 * step. The branches meet at the main menu, where going back sends the app to the background and
 * other results open the menu again.
 */
import { Container } from '../../../core/dependencyInjection';
import { FirstPage } from '../../../core/firstPage';
import { ignoreError } from '../../../core/ignoreError';
import type { WorkflowDefinition } from '../../../core/workflowDefinition';
import { functionSteps, links, viewStep } from '../../../core/workflowTable';
import { runInBackground } from '../../../viewmodel/base/runInBackground';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { readContacts } from './vehicleCheckContacts';

/** Starts work after the first page, so that the driver waits neither for the back-end nor for a permission prompt. */
const afterFirstPage = (work: () => Promise<unknown>): true => {
  // Takes a function instead of a promise, so that the work does not start before its turn. A
  // failure is ignored here, because the step has long returned true and nothing waits for the
  // work.
  Container.get(FirstPage).afterwards(() => work().catch(ignoreError));
  return true;
};

const makeStartUp = (viewmodel: BaseVm) => ({
  // Compares with the exact text that setPrivacyPolicyShown stores. Without a stored value the
  // result is false, and the flow opens the page.
  checkPrivacyPolicyShown: async () => (await viewmodel.loadPersistantData('privacyPolicyShown')) === 'true',

  async setPrivacyPolicyShown(): Promise<boolean> {
    await viewmodel.savePersistantData('privacyPolicyShown', 'true');
    return true;
  },

  checkVehicleCheckContacts: async () => (await readContacts(viewmodel)).length > 0,
});

/** Prepares the device, then shows the main menu until the app ends. */
export const startUp: WorkflowDefinition = {
  extendViewmodel: makeStartUp,
  steps: [
    ...functionSteps<BaseVm & ReturnType<typeof makeStartUp>>({
      authentication: ({ registration }) => afterFirstPage(() => registration.authenticateServer(false)),
      watchGeo: ({ geoLocation }) => afterFirstPage(() => geoLocation.activate()),
      checkPrivacyPolicyShown: (viewmodel) => viewmodel.checkPrivacyPolicyShown(),
      setPrivacyPolicyShown: (viewmodel) => viewmodel.setPrivacyPolicyShown(),
      // An empty or undefined ID becomes false, the result that leads to the deviceId step.
      checkDeviceId: ({ registration }) => !!registration.deviceId(),
      deviceId: ({ registration, device }) => registration.deviceId(device.uniqueDeviceId),
      saveDeviceId: ({ registration }) => {
        // Not awaited, so the start goes on while the request runs, and also if it fails.
        registration.registerDeviceId().catch(ignoreError);
        return true;
      },
      sendDeviceInfo: ({ software }) => afterFirstPage(() => software.requestSetDeviceInfo()),
      checkVehicleCheckContacts: (viewmodel) => viewmodel.checkVehicleCheckContacts(),
      goToBackground: ({ software }) => runInBackground(software.goToBackground()),
    }),
    { id: 'privacyPolicy', type: 'moduleStep', params: { route: 'privacyPolicy' } },
    { id: 'vehicleCheckContacts', type: 'moduleStep', params: { route: 'vehicleCheckContacts' } },
    viewStep('mainpage', 'modules/menu', { settingsName: 'mainpage' }),
  ],
  flow: links(
    ['start', 'every', 'authentication'],
    ['authentication', 'every', 'watchGeo'],
    ['watchGeo', 'every', 'checkPrivacyPolicyShown'],
    ['checkPrivacyPolicyShown', false, 'privacyPolicy'],
    ['checkPrivacyPolicyShown', 'every', 'checkDeviceId'],
    ['privacyPolicy', 'every', 'setPrivacyPolicyShown'],
    ['setPrivacyPolicyShown', 'every', 'checkDeviceId'],
    ['checkDeviceId', false, 'deviceId'],
    ['checkDeviceId', 'every', 'sendDeviceInfo'],
    ['deviceId', 'every', 'saveDeviceId'],
    ['saveDeviceId', 'every', 'sendDeviceInfo'],
    ['sendDeviceInfo', 'every', 'checkVehicleCheckContacts'],
    ['checkVehicleCheckContacts', false, 'vehicleCheckContacts'],
    ['checkVehicleCheckContacts', 'every', 'mainpage'],
    ['vehicleCheckContacts', 'every', 'mainpage'],
    ['mainpage', 'prev', 'goToBackground'],
    ['mainpage', 'every', 'self'],
    ['goToBackground', 'every', 'prev'],
  ),
};
