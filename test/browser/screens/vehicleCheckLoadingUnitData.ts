import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/** What it shows comes with a configuration. */
export default {
  template: 'modules/vehicleCheckLoadingUnitData',
  settings: 'vehicleCheck',
  members: {
    vehicleCheck: { vehicleCheckType: observable('DEPARTURE_CHECK') },
    registration: { vehicleNo: observable('') },
  },
} satisfies Screen;
