/*
 * Describes the shared confirm view when it asks about registering a vehicle; the view parameters
 * distinguish it from the operating hours variant.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckConfirmView',
  settings: 'vehicleCheck',
  viewParams: {
    resultViewTitle: 'vehicleCheck.registerVehicleTitle',
    resultViewText: 'vehicleCheck.registerVehicleText',
    resultViewAddInfo: 'confirmRegisterVehicle',
  },
  // Each read calls makeCheck again.
  get members() {
    return { vehicleCheck: makeCheck() };
  },
} satisfies Screen;
