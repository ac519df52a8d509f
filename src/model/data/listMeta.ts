import { type Observable, observable } from 'knockout';

export function toggle(flag: Observable<boolean>): void {
  flag(!flag());
}

/** Display state of a list entry that can be folded and unfolded. */
export class ListMeta {
  active = observable(false);
  extended = observable(true);

  switchExtended(): void {
    toggle(this.extended);
  }
}
