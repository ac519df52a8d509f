import { type Observable, observable } from 'knockout';
import { lazy } from '../../model/data/lazy';

/** The display state of an entry in the module's data. Each entry has its own, as the member `meta`. */
export class Meta {
  @lazy(() => observable(true)) readonly extended!: Observable<boolean>;
  @lazy(() => observable(false)) readonly active!: Observable<boolean>;
  @lazy(() => observable(false)) readonly checked!: Observable<boolean>;
  /** Whether the entry was added on the device, within the open processing. */
  @lazy(() => observable(false)) readonly newlyCreated!: Observable<boolean>;
  @lazy(() => observable(false)) readonly changed!: Observable<boolean>;
  @lazy(() => observable(true)) readonly visible!: Observable<boolean>;
  @lazy(() => observable(0)) readonly index!: Observable<number>;

  switchExtended(): void {
    this.extended(!this.extended());
  }
}
