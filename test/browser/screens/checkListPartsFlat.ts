/*
 * Describes the same parts template as checkListParts, but for the equipment area, whose damage
 * has no position.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'masterData/templates/vehicleCheck/checkListParts',
  settings: 'vehicleCheck',
  get members() {
    const check = makeCheck(['truck'], [{ area: 'equipment', item: 'firstAidBox', remark: 'missing' }]);
    // Selects the area before the check is handed over.
    check.activeData(check.area('equipment'));
    return { vehicleCheck: check };
  },
} satisfies Screen;
