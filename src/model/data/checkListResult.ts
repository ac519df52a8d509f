import { type ObservableArray, observableArray } from 'knockout';
import { JSONProperty } from '../../core/json';
import { findByName, findOrAdd, removeByName } from './checkedObject';
import { CheckListElement } from './checkListElement';
import { CheckListStatus } from './checkListStatus';
import { CheckResult, CoupledLoadingUnit, checkResultRules } from './checkResult';
import { cloned, copyOf } from './copy';

class CheckListLoadingUnit extends CoupledLoadingUnit<CheckListStatus> {
  @JSONProperty([CheckListStatus]) declare status: CheckListStatus[];
}

/** One check by a check list: of the vehicle, of a loading unit or of the device itself. */
export class CheckListResult extends CheckResult<CheckListStatus> {
  dbId = 0;
  sendState = 0;
  sendTries = 0;
  /** The inspected objects, in the order in which they were added. */
  @JSONProperty([CheckListElement]) elementList = observableArray<CheckListElement>();
  @JSONProperty([CheckListLoadingUnit]) declare loadingUnitList: ObservableArray<CheckListLoadingUnit>;
  /** Id given by the back-end. */
  serverId = 0;

  getNewStatus(): CheckListStatus {
    return new CheckListStatus();
  }

  createNewCheckListElement(name: string): CheckListElement {
    return findOrAdd(this.elementList, name, CheckListElement);
  }

  getCheckListElement(name: string): CheckListElement | undefined {
    return findByName(this.elementList, name);
  }

  removeCheckListElement(name: string): void {
    removeByName(this.elementList, name);
  }

  clone(): this {
    return copyOf(this, { ...checkResultRules, elementList: cloned });
  }
}
