/*
 * Describes the shared confirm view when it asks about operating hours; the view parameters select
 * title, text and additional content.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckConfirmView',
  settings: 'vehicleCheck',
  viewParams: {
    resultViewTitle: 'vehicleCheck.vehicleData.confirmOperatingHoursTitle',
    resultViewText: 'vehicleCheck.vehicleData.confirmOperatingHoursText',
    resultViewAddInfo: 'operatingHours',
  },
  // Each read creates a check without passing vehicles or damages.
  get members() {
    return { vehicleCheck: makeCheck() };
  },
} satisfies Screen;
