/*
 * Describes the signature page at the first signer's turn, with the regular settings.
 */
import { observable } from 'knockout';
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckSignature',
  settings: 'vehicleCheck',
  // Each read creates new observables, so changes to them do not carry over to the next read.
  get members() {
    return {
      vehicleCheck: makeCheck(),
      showSigner: observable(true),
      showCoSignature: observable(false),
      signatureEnabled: observable(true),
    };
  },
} satisfies Screen;
