/*
 * Describes the shared confirm view as an offline notice; unlike its other variants, it supplies
 * no check.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckConfirmView',
  settings: 'vehicleCheck',
  viewParams: {
    resultViewTitle: 'vehicleCheck.offlineNotificationTitle',
    resultViewText: 'vehicleCheck.offlineNotification',
    resultViewAddInfo: 'offlineNotification',
  },
} satisfies Screen;
