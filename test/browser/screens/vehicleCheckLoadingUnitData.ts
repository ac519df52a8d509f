import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/** This page is empty, because its content is defined by a configuration. */
export default {
  template: 'modules/vehicleCheckLoadingUnitData',
  settings: 'vehicleCheck',
  members: {
    vehicleCheck: { vehicleCheckType: observable('DEPARTURE_CHECK') },
    registration: { vehicleNo: observable('') },
  },
} satisfies Screen;
