/*
 * Describes the result view with the text for a finished check.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/resultView',
  viewParams: { resultViewTitle: 'vehicleCheck.title', resultViewText: 'vehicleCheck.done' },
} satisfies Screen;
