/*
 * Describes the shared menu template with the vehicle check entries.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/menu',
  settings: 'vehicleCheck',
  settingsName: 'vehicleCheckMenu',
} satisfies Screen;
