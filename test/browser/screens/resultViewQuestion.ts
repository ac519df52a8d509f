/*
 * Describes the question variant of the result view, using the low battery texts.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/resultViewQuestion',
  viewParams: { resultViewTitle: 'lowBatteryWarning.title', resultViewText: 'lowBatteryWarning.reboot' },
} satisfies Screen;
