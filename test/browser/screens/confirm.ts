/*
 * Describes a confirmation dialog that receives text keys through its call parameters.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/confirm',
  callParams: { title: 'imageCapture.title', text: ['imageCapture.deleteImage'] },
} satisfies Screen;
