import { observable } from 'knockout';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import { GeoPosition } from '../../../model/data/geoPosition';
import { Image } from '../../../model/data/image';
import { Model } from '../../../model/model';
import { GeoModule } from '../../../model/positions/geoModule';
import type { CaptureRule } from '../../../settings/imageCapture';
import { ImageVm } from '../../imageVm';

interface CaptureOptions {
  rules?: Record<string, Partial<CaptureRule>>;
  /** Missing if the device does not know its position. */
  coordinates?: { latitude: number; longitude: number };
  pool?: Image[];
}

/** Creates the photos of a module, with the capture rules of the app and the given ones. */
export function startCapture({ rules = {}, coordinates, pool = [] }: CaptureOptions = {}) {
  let ids = 0;
  const position = coordinates ? new GeoPosition() : null;
  Object.assign(position?.coord ?? {}, coordinates, { datetime: moment() });
  Container.provide(
    Model,
    () => ({ generateUniqueId: () => `id${++ids}`, loadImagesFromPool: async () => pool }) as Model,
  );
  Container.provide(GeoModule, () => ({ currentPosition: () => position }) as GeoModule);
  Container.get(MdSettings).setTemporarySettings({ imageCapture: { rules } });

  const pair = observable<Image[] | undefined>();
  const parent = {
    registration: {
      deviceId: observable('4711'),
      driverId: observable('D1'),
      driverName: observable('Dana $& Driver'),
    },
    getKeyValuePairObservable: () => pair,
  };
  return { photos: new ImageVm(parent), pair };
}

export const photoOf = (contentType: string, subject: string, values: Partial<Image> = {}): Image =>
  Object.assign(new Image(), { contentType, subject, ...values });

/** Returns the ids of the photos in each slot: "TOTAL: a b, LABEL: c". */
export const slotsOf = (photos: ImageVm): string =>
  photos
    .data()
    .map(({ subject, images }) => [`${subject}:`, ...images().map(({ id }) => id)].join(' '))
    .join(', ');
