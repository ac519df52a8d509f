import type { Observable } from 'knockout';
import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import { type CheckPlace, entryAt, itemsOf, metaOf, positionsOf } from './checkTree';
import { worstDamage } from './damage';

/** What became of the damage: of a position it stands with the reason. */
export const damageOf = (status: CheckStatus): Observable<string | undefined> =>
  status.reasonCode[0]?.damageStatus ?? status.damageStatus;

/** The status comes from an earlier check. */
export const isRestored = (status: CheckStatus): boolean => !!status.targetDamageStatus.dateTime;

/** Another one when the remark or the photos have changed. */
export const descriptionOf = ({ remark, image }: CheckStatus): string =>
  [remark, ...image.map(({ id }) => id)].join();

/** The driver has found the defect or described it anew, or something has become of it since it was reported. */
export function isWorkedOn(status: CheckStatus): boolean {
  const now = descriptionOf(status);
  const { damageStatus, description = now } = status.targetDamageStatus;
  return !isRestored(status) || damageOf(status)() !== damageStatus || now !== description;
}

export function followCounter(entry: Status): void {
  const { checked, counter } = metaOf(entry);
  checked(counter() > 0);
}

export function countUp(entry: Status): void {
  const { counter } = metaOf(entry);
  counter(counter() + 1);
  followCounter(entry);
}

export function countDown(entry: Status): void {
  const { counter } = metaOf(entry);
  counter(Math.max(counter() - 1, 0));
  followCounter(entry);
}

const damagesOf = (entries: Status[]) => entries.map((entry) => metaOf(entry).damageStatus());

export const sumUpItem = (item: Status): void =>
  void metaOf(item).damageStatus(worstDamage(damagesOf(positionsOf(item))));

/** An item counts with its positions, or by itself when none of them is damaged. */
export const sumUpArea = (area: Status): void =>
  void metaOf(area).damageStatus(
    worstDamage(
      itemsOf(area).map((item) => worstDamage(damagesOf(positionsOf(item))) || metaOf(item).damageStatus()),
    ),
  );

export function sumUp({ area, item, position }: CheckPlace): void {
  if (position) sumUpItem(item);
  sumUpArea(area);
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

/** Marks the place of a status that has joined the check. */
export function markStatus(place: CheckPlace, status: CheckStatus): void {
  showStatus(entryAt(place), status);
  for (const node of [place.position, place.item, place.area]) if (node) countUp(node);
  sumUp(place);
}

/**
 * Takes the marks of a status back.
 *
 * @param other what is left at the same place
 * @param keepsArea the area goes on counting it
 */
export function unmarkStatus(place: CheckPlace, other?: CheckStatus, keepsArea = false): void {
  showStatus(entryAt(place), other);
  for (const node of [place.position, place.item, keepsArea ? undefined : place.area])
    if (node) countDown(node);
  sumUp(place);
}
