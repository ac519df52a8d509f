import type { Observable } from 'knockout';

/** What photos use of the view model that they belong to. */
export interface PhotoParent {
  readonly registration: {
    readonly deviceId: Observable<string>;
    readonly driverId: Observable<string>;
    readonly driverName: Observable<string>;
  };
  /** The value of one pair, to be read and written. */
  getKeyValuePairObservable(target: string, key: string, type: string): Observable;
}
