/*
 * Describes the short departure control, with the vehicle confirmed, the cargo not, and the next
 * step blocked.
 */
import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckSmall',
  members: {
    allowControlNext: observable(false),
    departureControlVehicleFlag: observable(true),
    departureControlCargoFlag: observable(false),
    // The handlers do nothing, so they leave the flags as set above.
    checkDepartureControlVehicleFlag: () => undefined,
    checkDepartureControlCargoFlag: () => undefined,
  },
} satisfies Screen;
