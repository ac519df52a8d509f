/** Runs in the page: processes photos as the app does after they were taken. */
import * as piexif from 'piexifjs';
import { startCapture } from '../../src/viewmodel/image/testing/startCapture';
import { colorsAt, describe, makePhoto } from './photos';

export { colorsAt, makePhoto };

const stamped = {
  mandatory: [],
  optional: { subject: 'TAKE', count: 9 },
  brandingTemplate: 'Device $DEVICE_ID$, photo $IMG_NR$ of $IMG_CNT$, $EMPLOYEE_NAME$',
  brandingFontSize: 20,
};
const { photos } = startCapture({
  rules: { stamped, plain: { ...stamped, brandingTemplate: '' } },
  coordinates: { latitude: -33.5, longitude: 151.25 },
});

/** Adds a photo. Returns its content after the processing. */
export async function take(photo: string, rule: 'stamped' | 'plain'): Promise<string> {
  photos.initRule(rule);
  await photos.addPictureToImageList(photo, true);
  return photos.activeImage()?.content ?? '';
}

export const rotate = (photo: string) => photos.rotatePicture(photo, 90);

export function mark(photo: string): Promise<string> {
  const image = Object.assign(photos.activeImage()!, { content: photo });
  image.markingList = [{ X: 150, Y: 200, Radius: 40 }];
  return photos.markImages(image);
}

/** Resizes a photo to the size in the settings of the camera. */
export const shrink = (photo: string) => photos.resizePicture(photo);

/** Returns how a picture looks, and the place where it was taken according to its EXIF data. */
export async function inspect(photo: string) {
  const { GPS = {} } = piexif.load(photo);
  const [[degrees], [minutes]] = GPS[piexif.GPSIFD.GPSLatitude] as number[][];
  const { latitude, ...look } = await describe(photo);
  return { ...look, place: `${degrees}° ${minutes}' ${latitude}` };
}
