import { moment } from '../../core/date';
import { replaceGps } from '../../core/exifGps';
import { fitPicture, resizePicture, rotatePicture } from '../../core/pictures';
import { Image } from '../../model/data/image';
import type { ImageVm } from '../imageVm';
import { toGpsTags } from './gpsTags';
import { drawMarkings } from './markings';
import { addDisplayState, type Photo, removeFromSlot } from './slots';
import { describeTimes, fillStamp, stampPicture } from './stamp';
import { describeTask } from './taskStamp';

/** Takes photos, and adds, changes and deletes them. */
export const taking = {
  /** Resolves with the picture, which is an empty text if the driver has taken none. */
  takePicture(): Promise<{ image: string }> {
    return this.moxCamera.takePicture();
  },

  cameraZoomIn(): true {
    this.moxCamera.zoomIn();
    return true;
  },

  cameraZoomOut(): true {
    this.moxCamera.zoomOut();
    return true;
  },

  unbindCamera(): void {
    this.moxCamera.unbind();
  },

  /**
   * Adds a photo with its position and the stamp that the rule requires.
   *
   * @returns false if there is no room for it
   */
  async addPictureToImageList(content: string, makeActive?: boolean): Promise<boolean> {
    const image = new Image();
    image.id = this.model.generateUniqueId();
    image.datetime = moment();
    const position = this.geoModule.currentPosition();
    const located = position ? await replaceGps(content, toGpsTags(position)) : content;
    const stamp = this._writeStamp(image);
    image.content = stamp ? await this.brandImages(located, stamp) : located;
    return this.addImageToImageList(image, makeActive);
  },

  /** Adds a photo to the slot `nextElement`. Returns false if there is no room. */
  addImageToImageList(image: Image, makeActive?: boolean): boolean {
    const slot = this.nextElement();
    if (!slot || this.acquire() === 'no') return false;
    const { subject, rule } = slot;
    const photo = Object.assign(addDisplayState(image), {
      seriesId: this.seriesId(),
      contentType: this.contentType(),
      subject,
      rule,
    });
    slot.images.push(photo);
    if (makeActive) this.activeImage(photo);
    this.calcImageState();
    return true;
  },

  /** @param selectPrevious makes the photo before it the active one */
  deleteImage(image: Image | null, selectPrevious?: boolean): boolean {
    const { found, previous } = removeFromSlot(this.data(), image as Photo);
    if (selectPrevious && previous) this.activeImage(previous);
    else if (this.activeImage() === image) this.activeImage(null);
    if (!found) return false;
    this._offerAgain(image as Image);
    this.calcImageState();
    return true;
  },

  rotatePicture(content: string, degrees?: number, mirror?: boolean): Promise<string> {
    return rotatePicture(content, degrees, mirror);
  },

  /** Resizes a picture. Without width and height, the limits of the camera apply. */
  resizePicture(content: string, width?: number, height?: number): Promise<string> {
    if (width && height) return resizePicture(content, width, height);
    const { maxWidth, maxHeight } = this.cameraSettings();
    const camera = this.mdSettings.getSettings('core.camera');
    return fitPicture(content, maxWidth || camera.maxWidth, maxHeight || camera.maxHeight);
  },

  markImages({ content, markingList }: Image): Promise<string> {
    return drawMarkings(content, markingList);
  },

  brandImages(content: string, stamp: string): Promise<string> {
    return stampPicture(content, stamp, this.brandingFontSize());
  },

  /** Returns the text for a photo that is being added. */
  _writeStamp({ datetime }: Image): string {
    const template = this.brandingTemplate();
    if (!template) return '';
    const { deviceId, driverName, driverId } = this.baseVm.registration;
    const format = this.brandingDateTimeFormat();
    const task = this.brandingData();
    const group = this.calcImageVisible('missingImages') > 0 ? 'man' : 'opt';
    return fillStamp(template, {
      DEVICE_ID: deviceId(),
      DEVICE_TYPE: this.app.type,
      ...describeTimes('PHOTO_DATETIME', datetime, format),
      IMG_NR: this.calcImageVisible('existingImages', group) + 1,
      IMG_CNT: this.calcImageVisible('requiredImages', group),
      EMPLOYEE_NAME: driverName(),
      EMPLOYEE_ID: driverId(),
      ...(task && describeTask(task, format)),
    });
  },
} satisfies ThisType<ImageVm>;
