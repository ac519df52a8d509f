import { copyInto, deepCopied } from './copy';
import { TrackedObject, TrackedObjectMeta, trackedObjectRules } from './trackedObject';

export { StateSummary as ItemStateSummaryListElement } from './trackedObject';

/** A key, device or other item that is handed between branches and drivers. */
export class MiscItem extends TrackedObject {
  ident = '';
  label = '';
  itemType = '';
  branch = '';
  active = true;
  state = 0;
  addressGroups: { id: string | null; name: string; label: string }[] = [];
  sortId: unknown = null;
  flags: unknown = null;
  /** Display state; missing while no screen shows the item. */
  meta?: MiscItemMeta;

  // biome-ignore lint/suspicious/noExplicitAny: settings read values of every type by this name
  getKeyValuePairByKey(key: string): any {
    return this.keyValuePairs?.[key]?.value;
  }

  /** Copies everything except `deleted`. */
  copyFrom(other: MiscItem): void {
    copyInto<MiscItem, keyof MiscItem>(this, other, { ...trackedObjectRules, addressGroups: deepCopied });
  }

  clone(): MiscItem {
    const copy = new MiscItem();
    copy.copyFrom(this);
    return copy;
  }
}

/** Display state of an item. */
export class MiscItemMeta extends TrackedObjectMeta {}
