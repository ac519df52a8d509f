/*
 * Describes the result list for a truck and a trailer with three damages, using settings that
 * allow the damage status to be toggled.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';
import { vehicleCheck } from '../../../src/settings/vehicleCheck';

export default {
  template: 'masterData/templates/vehicleCheck/checkResultList',
  settings: { ...vehicleCheck, toggleDamageStatus: true },
  // Only the last damage names its vehicle; the others leave that to makeCheck. Photo, remark and
  // status vary between the entries.
  get members() {
    return {
      vehicleCheck: makeCheck(
        ['truck', 'trailer'],
        [
          { area: 'tyres', item: 'airPressure', position: 'frontLeft', remark: 'flat', photos: 1 },
          { area: 'engine', item: 'other', remark: 'It smells of oil', damageStatus: 'REPAIRED' },
          { vehicle: 'trailer', area: 'lightingDeviceRearMiddle', item: 'licencePlateLight' },
        ],
      ),
    };
  },
} satisfies Screen;
