/*
 * Describes the remark page as reached from the result lists.
 */
import { observable } from 'knockout';
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckRemarkResultLists',
  get members() {
    const check = makeCheck();
    // The damage is recorded in the returned check and also passed separately as the saved status.
    const status = check.record({ area: 'tyres', item: 'airPressure', position: 'frontLeft' });
    return { vehicleCheck: check, savedActiveStatusFromResultView: observable(status) };
  },
} satisfies Screen;
