import type { Observable } from 'knockout';
import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import { type CheckPlace, entryAt, itemsOf, metaOf, positionsOf } from './checkTree';
import { worstDamage } from './damage';

/** Returns the state of a damage. If the damage has a position, the state is stored with the reason code. */
export const damageOf = (status: CheckStatus): Observable<string | undefined> =>
  status.reasonCode[0]?.damageStatus ?? status.damageStatus;

/** Whether the damage was known before this check: from the damage report, or from the last check of the device. */
export const isRestored = (status: CheckStatus): boolean => !!status.targetDamageStatus.dateTime;

/** Returns a text that changes whenever the remark or the photos change. */
export const descriptionOf = ({ remark, image }: CheckStatus): string =>
  [remark, ...image.map(({ id }) => id)].join();

/** Whether the driver has found the defect, or has changed its remark, photos or state since it was reported. */
export function isWorkedOn(status: CheckStatus): boolean {
  const now = descriptionOf(status);
  const { damageStatus, description = now } = status.targetDamageStatus;
  return !isRestored(status) || damageOf(status)() !== damageStatus || now !== description;
}

export function updateCheckedState(entry: Status): void {
  const { checked, counter } = metaOf(entry);
  checked(counter() > 0);
}

export function countUp(entry: Status): void {
  const { counter } = metaOf(entry);
  counter(counter() + 1);
  updateCheckedState(entry);
}

export function countDown(entry: Status): void {
  const { counter } = metaOf(entry);
  counter(Math.max(counter() - 1, 0));
  updateCheckedState(entry);
}

const damagesOf = (entries: Status[]) => entries.map((entry) => metaOf(entry).damageStatus());

export const showWorstDamageOfItem = (item: Status): void =>
  void metaOf(item).damageStatus(worstDamage(damagesOf(positionsOf(item))));

/**
 * Shows the worst damage of an area. For each item, the damages of its positions are used, or the item's own damage if
 * no position is damaged.
 */
export const showWorstDamageOfArea = (area: Status): void =>
  void metaOf(area).damageStatus(
    worstDamage(
      itemsOf(area).map((item) => worstDamage(damagesOf(positionsOf(item))) || metaOf(item).damageStatus()),
    ),
  );

export function showWorstDamage({ area, item, position }: CheckPlace): void {
  if (position) showWorstDamageOfItem(item);
  showWorstDamageOfArea(area);
}

function showStatus(entry: Status, status?: CheckStatus): void {
  const meta = metaOf(entry);
  meta.damageStatus(status && damageOf(status)());
  meta.damageClassificationFlags(status?.damageClassificationFlags);
  meta.isFromDamageReport(!!status && isRestored(status));
  meta.remark(!!status?.remark);
  meta.image(!!status?.image.length);
  if (!status) meta.isMandatory(false);
}

/** Shows a new status at its item or position in the check list. */
export function markStatus(place: CheckPlace, status: CheckStatus): void {
  showStatus(entryAt(place), status);
  for (const node of [place.position, place.item, place.area]) if (node) countUp(node);
  showWorstDamage(place);
}

/**
 * Removes the marks of a status.
 *
 * @param other another status at the same place, whose marks are shown instead
 * @param keepsArea if true, the counter of the area stays the same
 */
export function unmarkStatus(place: CheckPlace, other?: CheckStatus, keepsArea = false): void {
  showStatus(entryAt(place), other);
  for (const node of [place.position, place.item, keepsArea ? undefined : place.area])
    if (node) countDown(node);
  showWorstDamage(place);
}
