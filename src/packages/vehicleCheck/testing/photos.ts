/*
 * Builds a photo list under the rule for damages and fills it with the wanted number of identical
 * drawings, for pages that show photos.
 */
import { moment } from '../../../core/date';
import { Image } from '../../../model/data/image';
import { startCapture } from '../../../viewmodel/image/testing/startCapture';

/** A drawing of a lorry. */
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="768"><rect width="1024" height="768" fill="#9bb"/>
  <path d="M100 600V200h560v400zM690 600V320h130l100 140v140z" fill="#235"/><circle cx="240" cy="600" r="80"/>
  <circle cx="780" cy="600" r="80"/></svg>`,
)}`;

/** The photos of a damage. One is required, a second one is optional. */
export function makePhotos(taken: number) {
  const { photos } = startCapture();
  photos.initRule('vehicleCheck', 'DAMAGE');
  for (let index = 0; index < taken; index++) {
    const photo = Object.assign(new Image(), { id: `photo${index}`, content: PICTURE });
    // A fixed time keeps the page the same on every run.
    photo.datetime = moment('2027-03-04T15:30:05');
    photos.addImageToImageList(photo, true);
  }
  // The icon depends on whether there is a photo yet: 0 gives the cancel icon, 1 or more the photo
  // icon.
  photos.cameraAbortIcon(taken ? 'mox_icons_photo' : 'mox_icons_cancel');
  return photos;
}
