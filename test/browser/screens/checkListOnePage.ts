/*
 * Describes the check list in its one-page view, with one photographed damage and some sections
 * opened.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';
import { vehicleCheck } from '../../../src/settings/vehicleCheck';

/**
 * The spread copies the settings, so overriding the view here leaves the imported object unchanged
 * for other screens.
 */
export default {
  template: 'masterData/templates/vehicleCheck/checkList',
  settings: { ...vehicleCheck, checkListView: 'onePage' },
  get members() {
    const check = makeCheck(
      ['truck'],
      [{ area: 'lightingDeviceFront', item: 'highBeam', position: 'frontLeft', remark: 'broken', photos: 1 }],
    );
    const area = check.area('lightingDeviceFront');
    // Extends the area and at most its first two entries; nodes without meta are skipped.
    for (const { meta } of [area, ...(area.entries as (typeof area)[]).slice(0, 2)]) meta?.extended(true);
    return { vehicleCheck: check };
  },
} satisfies Screen;
