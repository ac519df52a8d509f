/*
 * Describes the vehicle data page with a plate entered and two plates remembered.
 */
import { observable, observableArray } from 'knockout';
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleData',
  settings: 'vehicleCheck',
  // The entered plate is in lower case while the remembered ones are in capitals; the trailer has
  // neither an entry nor remembered plates.
  get members() {
    return {
      vehicleCheck: makeCheck(),
      registration: { vehicleRegNo: observable('ab-cd 123'), trailerRegNo: observable('') },
      savedVehicleRegNos: observableArray(['AB-CD 123', 'AB-CD 124']),
      savedTrailerRegNos: observableArray(),
      // Removing a plate leaves the lists unchanged.
      removeVehicleRegNo: () => undefined,
      removeTrailerRegNo: () => undefined,
    };
  },
} satisfies Screen;
