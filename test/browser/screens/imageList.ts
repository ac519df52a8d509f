/*
 * Describes the image list filled by makePhotos(2).
 */
import { makePhotos } from '../../../src/packages/vehicleCheck/testing/photos';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/imageList',
  // Each read asks makePhotos for the images again.
  get members() {
    return { image: makePhotos(2) };
  },
} satisfies Screen;
