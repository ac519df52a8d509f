/*
 * Describes the description page for the brakes area.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckDescription',
  get members() {
    const check = makeCheck();
    // The area must come from the same check that is returned.
    check.activeData(check.area('brakes'));
    return { vehicleCheck: check };
  },
} satisfies Screen;
