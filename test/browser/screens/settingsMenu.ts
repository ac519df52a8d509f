/*
 * Describes the shared menu template with the settings menu entries.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/menu',
  settings: 'settingsMenu',
  settingsName: 'settingsMenu',
} satisfies Screen;
