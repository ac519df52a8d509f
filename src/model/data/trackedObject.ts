import { type Observable, observable, observableArray } from 'knockout';
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { cloned, copied, copyOf, notCopied } from './copy';
import { cloneKeyValuePairs, type KeyValuePairs, StoredKeyValuePairs } from './keyValuePairs';
import { ListMeta, toggle } from './listMeta';
import { defineObserved, observed, observedChange } from './observed';
import { TypedRecord } from './typedRecord';

/** Time that an object spent in one state. */
export class StateSummary {
  state: unknown = null;
  counter!: number;
  /** Start and end as the back-end sends them. */
  startTime: string | undefined = undefined;
  endTime: string | undefined = undefined;

  constructor() {
    defineObserved(this, 'counter', 0);
  }

  clone(): this {
    return copyOf(this);
  }
}

/**
 * Common members of loading units and other tracked items. The driver sets their status, and the app sends it to the
 * back-end.
 */
export abstract class TrackedObject extends TypedRecord {
  dbId = 0;
  @defineProperty('DateTime') dateTime!: DateTime;
  @observedChange deleted = false;
  @observedChange currentStatus = '';
  @observed currentState = 0;
  @JSONProperty('DateTime') currentStatusValidTime: DateTime | null = null;
  /** The remaining time, as the screen shows it. */
  @observedChange currentStatusValidTimeCountdown = '-';
  stateSummaryTimerList = observableArray<{ state: unknown; timer: Observable<string> }>();
  @JSONProperty([StateSummary]) stateSummaryList: StateSummary[] = [];
  @JSONProperty(StoredKeyValuePairs) @observedChange keyValuePairs: KeyValuePairs = {};
  checkpoint = 'INVENTORY_HUB';
  /** Whether there is a change that the back-end does not know yet. */
  changed = false;
}

/** Rules for copying tracked objects. `deleted` is not copied, so that the copy of a deleted object is not deleted. */
export const trackedObjectRules = {
  deleted: notCopied,
  stateSummaryTimerList: copied,
  stateSummaryList: cloned,
  keyValuePairs: cloneKeyValuePairs,
};

/** Display state of a tracked object. */
export class TrackedObjectMeta extends ListMeta {
  syncStatus = observable(false);
  inProgress = observable(false);

  switchSyncStatus(): void {
    toggle(this.syncStatus);
  }

  switchInProgress(): void {
    toggle(this.inProgress);
  }
}
