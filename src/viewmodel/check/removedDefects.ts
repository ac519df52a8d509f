import type { CheckStatus } from '../../model/data/checkStatus';
import type { CheckedElement } from '../checkVm';

/** Copies the remark or the photos that a status lacks from another status for the same defect. */
export function copyMissingDetails(status: CheckStatus, { remark, image }: CheckStatus): void {
  status.remark ||= remark;
  if (!status.image.length) status.image = image;
  status.calcEditState();
}

/** Keeps the remarks and photos of removed defects, because the driver may have removed them by mistake. */
export class RemovedDefects {
  /** The removed defects, the latest first. */
  private readonly removed = new WeakMap<CheckedElement, CheckStatus[]>();

  add(element: CheckedElement, status: CheckStatus): void {
    if (status.remark || status.image.length)
      this.removed.set(element, [status, ...(this.removed.get(element) ?? [])]);
  }

  /**
   * Restores the remark and the photos if the driver marks a defect again.
   *
   * @param isSame returns whether a removed defect is the one that is marked again
   */
  restoreDetails(
    element: CheckedElement,
    status: CheckStatus,
    isSame: (removed: CheckStatus) => boolean,
  ): void {
    const removed = this.removed.get(element) ?? [];
    const index = removed.findIndex(isSame);
    if (index >= 0) copyMissingDetails(status, removed.splice(index, 1)[0]);
  }
}
