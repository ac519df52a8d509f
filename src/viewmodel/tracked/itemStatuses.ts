import { deepEquals } from '../../core/deepEquals';
import { writtenValue } from '../../core/defineProps';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { type Reporting, ReportingLevel } from '../../device/reporting';
import type { TrackedObject, TrackedObjectMeta } from '../../model/data/trackedObject';

type Shown = TrackedObject & { meta?: TrackedObjectMeta };

/** Returns the written value of a member, because a time that was never written would be read as the present time. */
const read = <T extends TrackedObject>(record: T, name: keyof T) =>
  name === 'dateTime' ? writtenValue(record as TrackedObject, 'dateTime') : record[name];

/** Copies the values of the back-end to a record. Returns whether any of them is new. */
export function copyServerValues<T extends Shown>(local: T, server: T, names: readonly (keyof T)[]): boolean {
  const changed = names.filter((name) => {
    const [own, other] = [read(local, name), read(server, name)];
    return (own || other) && !deepEquals(own, other);
  });
  for (const name of changed) local[name] = read(server, name) as T[typeof name];
  if (changed.includes('currentStatus')) local.meta?.switchSyncStatus();
  return changed.length > 0;
}

export function countStatuses(items: readonly TrackedObject[], values?: OneOrMore<string> | null): number {
  const wanted = listOf(values ?? []);
  return items.filter(({ currentStatus }) => wanted.includes(currentStatus)).length;
}

/** Marks items as no longer in progress, because the driver's entries were put into the queue. */
export function endProgress<T extends Shown>(
  items: readonly T[],
  reporting: Reporting,
  functionName: string,
  describe: (item: T) => string,
): void {
  for (const item of items) {
    if (!item.meta?.inProgress()) continue;
    item.meta.switchInProgress();
    const text = `reset ${describe(item)}`;
    reporting.report(ReportingLevel.NORMAL, ['application'], 'viewmodel/packingVm', functionName, text);
  }
}
