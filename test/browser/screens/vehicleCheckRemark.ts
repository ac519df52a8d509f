/*
 * Describes the remark page for a tyre damage whose remark is mandatory.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckRemark',
  get members() {
    const check = makeCheck();
    const area = check.area('tyres');
    check.activeData(area);
    // The first entry of the area serves as the parent, so the area must not be empty.
    check.parentData((area.entries as (typeof area)[])[0]);
    const damage = check.record({ area: 'tyres', item: 'airPressure', position: 'frontLeft' });
    // Object.assign changes the damage itself and returns it, so no copy is made.
    check.currentStatus(Object.assign(damage, { flags: { remark: 'mandatory' } }));
    return { vehicleCheck: check };
  },
} satisfies Screen;
