/*
 * Describes the result view in training mode: the practising flag is set, and the icon style is
 * supplied as text.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/resultView',
  viewParams: { resultViewTitle: 'vehicleCheckContacts.title', resultViewText: 'vehicleCheck.done' },
  members: {
    isPractising: true,
    software: { trainingModeIconStyle: () => "{ 'animation': 'white-red-pulse 2s linear infinite' }" },
  },
} satisfies Screen;
