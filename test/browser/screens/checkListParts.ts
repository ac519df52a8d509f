/*
 * Describes the parts list of the tyres area, where one item has damages at two positions.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'masterData/templates/vehicleCheck/checkListParts',
  settings: 'vehicleCheck',
  get members() {
    const check = makeCheck(
      ['truck'],
      [
        { area: 'tyres', item: 'airPressure', position: 'frontLeft', remark: 'flat', photos: 1 },
        { area: 'tyres', item: 'airPressure', position: 'middleInnerLeftSide', damageStatus: 'REPAIRED' },
      ],
    );
    const area = check.area('tyres');
    // Index 0 is read without a check, so the area needs at least one entry. Only this entry is
    // extended.
    (area.entries as (typeof area)[])[0].meta?.extended(true);
    // Selects the area whose parts are listed.
    check.activeData(area);
    return { vehicleCheck: check };
  },
} satisfies Screen;
