/*
 * Describes the signature page at the co-signer's turn, with one damage and both mileage and
 * operating hours editable.
 */
import { observable } from 'knockout';
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';
import { vehicleCheck } from '../../../src/settings/vehicleCheck';

/**
 * Starts from the regular signature settings, so only the keys listed after the spread differ.
 */
const vehicleCheckSignature = {
  ...vehicleCheck.vehicleCheckSignature,
  coSigner: true,
  showCoSignatureField: true,
  editMileage: 'mandatory',
  editOperatingHours: 'optional',
};

/**
 * The adapted signature settings come after the spread; placed before it, they would be
 * overwritten by the regular ones.
 */
export default {
  template: 'modules/vehicleCheckSignature',
  settings: { ...vehicleCheck, vehicleCheckSignature },
  get members() {
    const check = makeCheck(['truck'], [{ area: 'brakes', item: 'leaks' }]);
    check.editOperatingHours(true);
    return {
      vehicleCheck: check,
      showSigner: observable(false),
      showCoSignature: observable(true),
      signatureEnabled: observable(true),
    };
  },
} satisfies Screen;
