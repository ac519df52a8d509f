import type { Observable } from 'knockout';
import type { Image } from '../../model/data/image';

/** Photos that are one of the values of a workflow. */
interface StoredImages {
  (): Image[] | undefined;
  (images: Image[]): unknown;
}

/** What photos use of the view model that they belong to. */
export interface PhotoParent {
  readonly registration: {
    readonly deviceId: Observable<string>;
    readonly driverId: Observable<string>;
    readonly driverName: Observable<string>;
  };
  getKeyValuePairObservable(target: string, key: string, type: 'imageList'): StoredImages;
}
