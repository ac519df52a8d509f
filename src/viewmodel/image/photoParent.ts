import type { Observable } from 'knockout';
import type { Image } from '../../model/data/image';

/** An observable for photos that a workflow stores as one of its values. */
interface StoredImages {
  (): Image[] | undefined;
  (images: Image[]): unknown;
}

/** The members of the module's view model that photos use. */
export interface PhotoParent {
  readonly registration: {
    readonly deviceId: Observable<string>;
    readonly driverId: Observable<string>;
    readonly driverName: Observable<string>;
  };
  getKeyValuePairObservable(target: string, key: string, type: 'imageList'): StoredImages;
}
