/*
 * Describes the camera permission page with stubbed answers.
 */
import { makePhotos } from '../../../src/packages/vehicleCheck/testing/photos';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/cameraPermission',
  // Each read of this getter calls makePhotos again.
  get members() {
    return { image: makePhotos(0), mayAbort: () => true, hasAppSettings: true };
  },
} satisfies Screen;
