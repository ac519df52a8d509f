/*
 * Describes the geolocation page when the position is invalid, so no coordinates are supplied.
 */
import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/geoinfo',
  members: { geoLocation: { position: observable({ isValid: () => false }) } },
} satisfies Screen;
