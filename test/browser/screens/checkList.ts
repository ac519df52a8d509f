/*
 * Describes the check list for a truck and a trailer with two damages.
 */
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'masterData/templates/vehicleCheck/checkList',
  settings: 'vehicleCheck',
  get members() {
    // Only the second damage sets a status; the first leaves it to makeCheck.
    const damages = [
      { area: 'tyres', item: 'airPressure', position: 'frontLeft' },
      { area: 'engine', item: 'other', damageStatus: 'REPAIRED' },
    ];
    return { vehicleCheck: makeCheck(['truck', 'trailer'], damages) };
  },
} satisfies Screen;
