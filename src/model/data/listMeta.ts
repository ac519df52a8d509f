import { type Observable, observable } from 'knockout';

export function toggle(flag: Observable<boolean>): void {
  flag(!flag());
}

/** Display state of an entry in a list that can be folded. */
export class ListMeta {
  active = observable(false);
  extended = observable(true);

  switchExtended(): void {
    toggle(this.extended);
  }
}
