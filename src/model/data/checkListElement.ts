import type { ObservableArray } from 'knockout';
import { JSONProperty } from '../../core/json';
import { CheckedObject } from './checkedObject';
import { CheckListStatus } from './checkListStatus';

/** One inspected object of a check list. */
export class CheckListElement extends CheckedObject<CheckListStatus> {
  no = '';
  @JSONProperty([CheckListStatus]) declare status: ObservableArray<CheckListStatus>;
}
