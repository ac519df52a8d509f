/*
 * Describes the step-by-step menu with the loading check settings.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/stepClickMenu',
  settings: 'loadingCheck',
  settingsName: 'loadingCheckMenu',
} satisfies Screen;
