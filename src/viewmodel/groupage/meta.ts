import { type Observable, observable } from 'knockout';
import { late } from '../../model/data/late';

/** The display state of an entry in the module's data. Each entry has its own, as the member `meta`. */
export class Meta {
  @late(() => observable(true)) readonly extended!: Observable<boolean>;
  @late(() => observable(false)) readonly active!: Observable<boolean>;
  @late(() => observable(false)) readonly checked!: Observable<boolean>;
  /** Whether the entry was added on the device, within the open processing. */
  @late(() => observable(false)) readonly newlyCreated!: Observable<boolean>;
  @late(() => observable(false)) readonly changed!: Observable<boolean>;
  @late(() => observable(true)) readonly visible!: Observable<boolean>;
  @late(() => observable(0)) readonly index!: Observable<number>;

  switchExtended(): void {
    this.extended(!this.extended());
  }
}
