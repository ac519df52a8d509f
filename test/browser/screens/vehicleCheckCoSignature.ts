import { observable } from 'knockout';
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';
import { vehicleCheck } from '../../../src/settings/vehicleCheck';

const vehicleCheckSignature = {
  ...vehicleCheck.vehicleCheckSignature,
  coSigner: true,
  showCoSignatureField: true,
  editMileage: 'mandatory',
  editOperatingHours: 'optional',
};

export default {
  template: 'modules/vehicleCheckSignature',
  settings: { ...vehicleCheck, vehicleCheckSignature },
  get members() {
    return {
      vehicleCheck: makeCheck(['truck'], [{ area: 'brakes', item: 'leaks' }]),
      showSigner: observable(false),
      showCoSignature: observable(true),
      signatureEnabled: observable(true),
    };
  },
} satisfies Screen;
