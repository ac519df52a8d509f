import { type Observable, observable } from 'knockout';
import { late } from '../../model/data/late';

/** How an entry of the module's data is shown. Every entry has one as its `meta`. */
export class Meta {
  @late(() => observable(true)) readonly extended!: Observable<boolean>;
  @late(() => observable(false)) readonly active!: Observable<boolean>;
  @late(() => observable(false)) readonly checked!: Observable<boolean>;
  /** It was made on the device, within the open processing. */
  @late(() => observable(false)) readonly newlyCreated!: Observable<boolean>;
  @late(() => observable(false)) readonly changed!: Observable<boolean>;
  @late(() => observable(true)) readonly visible!: Observable<boolean>;
  @late(() => observable(0)) readonly index!: Observable<number>;

  switchExtended(): void {
    this.extended(!this.extended());
  }
}
