/*
 * Describes the geolocation page with a valid position and a running provider. All values are
 * fixed, so the page looks the same in each run.
 */
import { observable } from 'knockout';
import { moment } from '../../../src/core/date';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

const position = {
  isValid: () => true,
  coord: {
    // Calls moment at each read instead of once when the module loads.
    get datetime() {
      return moment('2027-03-04T15:30:05');
    },
    latitude: 48.13743,
    longitude: 11.57549,
    altitude: 519,
    speed: 63,
    heading: 274,
  },
  quality: { accuracyInMeters: 12, hdop: -1, nrOfSatellites: 9 },
};

export default {
  template: 'modules/geoinfo',
  members: {
    geoLocation: {
      position: observable(position),
      providerEnabled: observable('enabled'),
      providerActivity: observable('started'),
      providerTimeToFirstFix: observable(4200),
    },
  },
} satisfies Screen;
