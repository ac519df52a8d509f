/*
 * Describes the damage report list for a truck whose only damage is a brake leak with a remark.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'masterData/templates/vehicleCheck/checkDamageReportList',
  settings: 'vehicleCheck',
  // Each read builds its own check.
  get members() {
    return { vehicleCheck: makeCheck(['truck'], [{ area: 'brakes', item: 'leaks', remark: 'rear axle' }]) };
  },
} satisfies Screen;
