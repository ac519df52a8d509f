import { type Observable, observable, observableArray } from 'knockout';
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { cloned, copied, copyOf, kept } from './copy';
import { cloneKeyValuePairs, type KeyValuePairs, StoredKeyValuePairs } from './keyValuePairs';
import { ListMeta, toggle } from './listMeta';
import { defineObserved, observed, observedChange } from './observed';
import { TypedRecord } from './typedRecord';

/** Time that an object spent in one state. */
export class StateSummary {
  state: unknown = null;
  counter!: number;
  /** As the back-end gives them. */
  startTime: string | undefined = undefined;
  endTime: string | undefined = undefined;

  constructor() {
    defineObserved(this, 'counter', 0);
  }

  clone(): this {
    return copyOf(this);
  }
}

/** What loading units and other tracked items have in common: a status that the driver sets and the back-end knows. */
export abstract class TrackedObject extends TypedRecord {
  dbId = 0;
  @defineProperty('DateTime') dateTime!: DateTime;
  @observedChange deleted = false;
  @observedChange currentStatus = '';
  @observed currentState = 0;
  @JSONProperty('DateTime') currentStatusValidTime: DateTime | null = null;
  /** The remaining time as shown. */
  @observedChange currentStatusValidTimeCountdown = '-';
  stateSummaryTimerList = observableArray<{ state: unknown; timer: Observable<string> }>();
  @JSONProperty([StateSummary]) stateSummaryList: StateSummary[] = [];
  @JSONProperty(StoredKeyValuePairs) @observedChange keyValuePairs: KeyValuePairs = {};
  checkpoint = 'INVENTORY_HUB';
  /** There is a change that the back-end does not know yet. */
  changed = false;
}

/** A copy is never deleted, whatever its source is. */
export const trackedObjectRules = {
  deleted: kept,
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
