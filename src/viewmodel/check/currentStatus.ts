import type { Observable } from 'knockout';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { CheckedElement } from '../checkVm';

/**
 * The status that the driver is working on. If they edit its remark or photos in the check list, it is removed from the
 * check, and put back afterwards.
 */
export class CurrentStatus {
  /** The element from which the status was removed. Undefined if the status is in the check. */
  private editedElement?: CheckedElement;

  /** @param status the current status, as pages and settings read it */
  constructor(private readonly status: Observable<CheckStatus | undefined>) {}

  isInCheck(): boolean {
    return !this.editedElement;
  }

  /** Makes another status current. The former one is first put back into the check. */
  change(status?: CheckStatus): void {
    this.putBack();
    this.status(status);
  }

  /** Puts the status back into the check. Afterwards, there is no current one. */
  clear(): void {
    this.change(undefined);
  }

  /** Removes the status from the check while the driver edits it. */
  removeFrom(element?: CheckedElement): void {
    this.editedElement = element;
    element?.status.remove(this.status());
  }

  /** Puts the status back into the check if it was removed for editing. It stays the current one. */
  putBack(): void {
    const status = this.status();
    if (status) this.editedElement?.status.push(status);
    this.editedElement = undefined;
  }

  /** Does the same as `clear`, but without putting the status back, because it no longer belongs to the check. */
  discard(): void {
    this.status(undefined);
    this.editedElement = undefined;
  }

  /** Returns the elements as if the edited status had been put back already. The check itself does not change. */
  completeElements(elements: readonly CheckedElement[]): CheckedElement[] {
    return elements.map((element) => {
      if (element !== this.editedElement) return element;
      const whole = element.clone();
      whole.status.push(this.status());
      return whole;
    });
  }
}
