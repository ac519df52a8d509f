/** A capture of photos that pages can show, without camera and workflow. */
import { observable, observableArray } from 'knockout';
import { moment } from '../../../core/date';
import { Image, ImageMeta } from '../../../model/data/image';

/** A lorry of two wheels. */
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="768"><rect width="1024" height="768" fill="#9bb"/>
  <path d="M100 600V200h560v400zM690 600V320h130l100 140v140z" fill="#235"/><circle cx="240" cy="600" r="80"/>
  <circle cx="780" cy="600" r="80"/></svg>`,
)}`;

/** @param taken the first photo fills the place that has to be filled, the second one the other place */
export function makePhotos(taken: number) {
  const photos = Array.from({ length: taken }, (_, index) => {
    const photo = Object.assign(new Image(), {
      id: `photo${index}`,
      content: PICTURE,
      subject: 'VEHICLE_DAMAGE',
    });
    photo.datetime = moment('2027-03-04T15:30:05');
    const meta = new ImageMeta();
    meta.index(index);
    return Object.assign(photo, { meta, rule: 'vehicleCheck' });
  });
  const place = (minCount: number, images: Image[]) => ({
    rule: 'vehicleCheck',
    subject: 'VEHICLE_DAMAGE',
    minCount,
    maxCount: 1,
    images: observableArray(images),
  });
  const data = [place(1, photos.slice(0, 1)), place(0, photos.slice(1))];
  const counts: Record<string, number> = {
    missingImages: taken ? 0 : 1,
    'existingImages man': Math.min(taken, 1),
    'existingImages opt': Math.max(taken - 1, 0),
    'requiredImages man': 1,
    'requiredImages opt': 1,
    'requiredImages all': 2,
  };
  return {
    data: observableArray(data),
    count: observable(taken),
    acquire: observable(['mandatory', 'optional', 'no'][taken]),
    editState: observable('mandatory'),
    nextElement: observable(data[taken]),
    activeImage: observable(photos[0]),
    allowAbort: observable(true),
    allowDeleteImage: observable(true),
    headerCaption: observable('imageCapture.title'),
    cameraSettings: observable({}),
    cameraAbortIcon: observable(taken ? 'mox_icons_photo' : 'mox_icons_cancel'),
    calcImageVisible: (kind: string, selection?: string) => counts[selection ? `${kind} ${selection}` : kind],
    getSubjectName: () => 'Vehicle damage',
    setActiveImage: () => undefined,
    cameraZoomIn: () => undefined,
    cameraZoomOut: () => undefined,
  };
}
