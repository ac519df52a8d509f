/*
 * Describes a screen that fills the app info template with a fixed version.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/appinfo',
  members: { software: { appVersion: '1.06.01' } },
} satisfies Screen;
